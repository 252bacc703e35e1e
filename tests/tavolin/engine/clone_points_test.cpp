#include "tavolin/engine/clone_points.h"
#include "tavolin/materials/clone_source.h"

#include "tests/tavolin/document/document_fixture.h"

#include "tavolin/brushes/applied_brush.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/painting/brush_engine_host.h"
#include "tavolin/scripts/script_commands.h"

namespace
{

struct ClonePoints : DocumentTest {
    ClonePoints()
    {
        init_brush_engine();
        clone_points() = {};
        current_variant().clone_type = CloneType::NoOffsetClone0;
        clone_points().clone_source = document.get();
    }
    ~ClonePoints() override { clone_points() = {}; }
};

TEST_F(ClonePoints, TheFirstOneChoosesTheOffsetClone)
{
    add_clone_point({7, 9});
    EXPECT_EQ(current_variant().clone_type, CloneType::NormalClone1);
    EXPECT_EQ(clone_points().source_h[0], 9);
    EXPECT_EQ(clone_points().source_index, 1);
}

TEST_F(ClonePoints, LaterSourceClicksWaitForADestination)
{
    add_clone_point({7, 9});
    add_clone_point({17, 19});
    EXPECT_EQ(clone_points().destinations_pending, 1);
    set_next_clone_destination({100, 200});
    EXPECT_EQ(clone_points().destinations_pending, 0);
    EXPECT_EQ(clone_points().destination_h[0], 200);
}

TEST_F(ClonePoints, AnotherNumberOfPointsStartsAtTheSourcesCorners)
{
    set_clone_type(uint8_t(CloneType::PerspectiveClone4), false, false);
    EXPECT_EQ(clone_points().point_count, 4);
    EXPECT_EQ(clone_points().source_h[2], 599);
    EXPECT_EQ(clone_points().destination_v[2], 399);
    set_clone_type(200, false, false);
    EXPECT_EQ(current_variant().clone_type, CloneType::NoOffsetClone0);
    EXPECT_EQ(clone_points().point_count, 0);
}

TEST_F(ClonePoints, AChosenBrushWaitsForAllPointsOfItsCloneType)
{
    current_variant().clone_type = CloneType::PerspectiveClone4;
    apply_chosen_variant(true);
    EXPECT_EQ(clone_points().point_count, 4);
    EXPECT_EQ(clone_points().destinations_pending, 4);
    EXPECT_EQ(clone_points().source_index, 0);
}

TEST_F(ClonePoints, DestinationsStartAgainAfterTheLast)
{
    set_clone_type(uint8_t(CloneType::RotateScaleShearClone3), false, false);
    for (int16_t i = 0; i < 4; ++i)
        set_next_clone_destination({i, int16_t(10 + i)});
    EXPECT_EQ(clone_points().destination_h[0], 13);
    EXPECT_EQ(clone_points().destination_h[1], 11);
    EXPECT_EQ(clone_points().destination_h[2], 12);
}

TEST_F(ClonePoints, ScriptsNameTheSourceThatWasClicked)
{
    const Owned<canvas> clicked(new_document(50, 50, "", white, false));
    document->file_name = "before";
    clicked->file_name = "clicked";
    const auto script = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    script->live = true;
    set_clone_source_at_click({clicked.get(), {7, 9}});
    script->live = false;

    constexpr uint16_t set_clone_source = 76;
    const auto recorded = session_reopen(*script);
    ScriptRecordHeader header;
    std::string name;
    while (session_get_header(*recorded, header) == ScriptRead::Done && header.opcode != set_clone_source)
        session_skip_record(*recorded, header);
    EXPECT_TRUE(session_get_text(*recorded, name));
    EXPECT_EQ(name, "clicked");
}

TEST_F(ClonePoints, AClosedPictureIsNoSourceAnyMore)
{
    document.reset();
    EXPECT_EQ(clone_points().clone_source, nullptr);
}

} // namespace
