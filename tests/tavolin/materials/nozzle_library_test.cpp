#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/materials/contents.h"
#include "tests/tavolin/scripts/script_texts.h"

#include "platform/toolbox/paths.h"
#include "riplib/picture_database.h"
#include "tavolin/materials/library_items.h"
#include "tavolin/materials/material_libraries.h"
#include "tavolin/materials/nozzle.h"
#include "tavolin/materials/nozzle_script.h"

namespace
{

constexpr StructuredCloneParams two_cells = {.width = 20, .height = 20, .rank_counts = {2, 1, 1}, .rank_dimensions = 1};

struct NozzleLibrary : Contents {
    void SetUp() override
    {
        Contents::SetUp();
        session_init();
        fs::create_directories(Shipped("Nozzles"));
        const std::wstring path = to_wide(Shipped("Nozzles") / "Nozzles.nozzles");
        ASSERT_TRUE(AttrLibrary::Create(path, AttrLibrary::nozzle_type));
        const Owned<layer> leaves(new_layer(20, 40, 0x00336699));
        leaves->bounds = {0, 0, 20, 40};
        ASSERT_TRUE(save_library_item(*AttrLibrary::Open(path), *leaves, "Leaves", &two_cells));
        ASSERT_TRUE(use_default_material_library(MaterialKind::Nozzles));
    }
    void TearDown() override
    {
        close_material_libraries();
        Contents::TearDown();
    }
};

} // namespace

TEST_F(NozzleLibrary, ScriptsSprayFromTheFirstCell)
{
    ASSERT_TRUE(select_nozzle_by_name("Leaves"));
    const auto recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    recorded->live = true;
    *current_nozzle().rank_counters[0] = 1; // where the painter's strokes ended
    record_nozzle_change();
    EXPECT_EQ(*current_nozzle().rank_counters[0], 0);
    recorded->live = false;
    *current_nozzle().rank_counters[0] = 1;
    ASSERT_TRUE(play_script_now(session_reopen(*recorded), PlaybackMode::Script));
    EXPECT_EQ(*current_nozzle().rank_counters[0], 0);
}

TEST_F(NozzleLibrary, ScriptsBringANozzleThatNobodySaved)
{
    ASSERT_TRUE(use_nozzle(new_layer(20, 40, 0x00112233), two_cells));
    const auto recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    recorded->live = true;
    record_nozzle_change();
    recorded->live = false;
    ASSERT_TRUE(select_nozzle_by_name("Leaves"));
    ASSERT_TRUE(play_script_now(session_reopen(*recorded), PlaybackMode::Script));
    EXPECT_EQ(current_nozzle().nozzle->pixels->GetPixel(5, 5), 0x00112233u);
    EXPECT_EQ(current_nozzle().columns, 2);
}
