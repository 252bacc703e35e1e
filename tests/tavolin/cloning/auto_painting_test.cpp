#include "tavolin/cloning/auto_painting.h"

#include "platform/toolbox/paths.h"
#include "platform/toolbox/resources.h"
#include "riplib/picture_database.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/toolbox/resource_records.h"
#include "tavolin/brushes/applied_brush.h"
#include "tavolin/cloning/painting_styles.h"
#include "tavolin/cloning/smart_strokes.h"
#include "tavolin/document/documents.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/engine/stroke_state.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/painting/recorded_stroke.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/undo/undo_commands.h"
#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/materials/contents.h"
#include "tests/tavolin/painting/painter.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace
{

constexpr uint32_t sky = 0x80A0E0, ground = 0x206020;

struct AutoPainting : Painter {
    AutoPainting()
    {
        const std::vector<uint32_t> row(600, ground);
        for (int v = 150; v < 300; ++v)
            source->pixels->pb_put(v, 0, 600, row.data());
        clone_points().clone_source = source;
    }
    ~AutoPainting() override
    {
        clone_points() = {};
        recorded_stroke() = {};
        release_cruiser(source);
    }

    // The part of the document that looks like the source.
    double Likeness() const
    {
        const std::vector<uint32_t> painted = Pixels(*document), wanted = Pixels(*source);
        const auto is_near = [](uint32_t a, uint32_t b) {
            return std::abs(int(a >> 16 & 0xFF) - int(b >> 16 & 0xFF)) < 40 &&
                   std::abs(int(a & 0xFF) - int(b & 0xFF)) < 40;
        };
        int alike = 0;
        for (size_t i = 0; i < painted.size(); ++i)
            alike += is_near(painted[i], wanted[i]);
        return double(alike) / double(painted.size());
    }

    static AutoPaintingSettings Smart()
    {
        AutoPaintingSettings settings;
        settings.mode = AutoStrokeMode::Smart;
        settings.passes.resize(3);
        return settings;
    }

    canvas* const source = new_document(300, 600, L"", sky, false);
};

TEST_F(AutoPainting, PaintsThePictureAnewAsOneStep)
{
    const std::vector<uint32_t> blank = Pixels(*document);
    set_auto_painting_settings(Smart());
    const float radius = current_variant().radius;
    paint_automatically();
    EXPECT_GT(Likeness(), 0.7);
    EXPECT_EQ(current_variant().radius, radius);
    EXPECT_FALSE(current_variant().clone_sample);
    EXPECT_EQ(document->history.undo.size(), 1u);
    undo_last(false);
    EXPECT_EQ(Pixels(*document), blank);
}

// It belongs to the painter's next stroke.
TEST_F(AutoPainting, StaysInPlaceAfterAClickInTheSource)
{
    BrushVariant brush = PlainBrush();
    brush.clone_type = CloneType::NormalClone1;
    current_variant() = brush;
    apply_chosen_variant(false);
    reset_clone_point_state();
    add_clone_point({290, 590});
    clone_points().destinations_pending = 1;
    const ClonePointState clicked = clone_points();
    set_auto_painting_settings(Smart());
    paint_automatically();
    EXPECT_GT(Likeness(), 0.7);
    EXPECT_EQ(clone_points(), clicked);
}

TEST_F(AutoPainting, CopiesTheSource)
{
    const ShownPixels view(*document);
    AutoPaintingSettings settings;
    settings.mode = AutoStrokeMode::SourceCopy;
    set_auto_painting_settings(settings);
    paint_automatically();
    EXPECT_EQ(Likeness(), 1);
}

TEST_F(AutoPainting, IsPlayedWithTheCopyOfTheSource)
{
    session_init();
    const ShownPixels view(*document);
    const Owned<canvas> small(new_document(100, 200, L"", sky, false));
    AutoPaintingSettings settings;
    settings.mode = AutoStrokeMode::SourceCopy;
    set_auto_painting_settings(settings);
    for (canvas* const from : {source, small.get()}) {
        clone_points().clone_source = from;
        const auto recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
        recorded->live = true;
        paint_automatically();
        recorded->live = false;
        session_finish(*recorded);
        const std::vector<uint32_t> painted = Pixels(*document);
        undo_last(false);
        ASSERT_NE(Pixels(*document), painted);
        tracing_paper_on() = true; // as a clone has it when it is made
        play_script_now(session_reopen(*recorded), PlaybackMode::Script);
        EXPECT_EQ(Pixels(*document), painted);
        EXPECT_FALSE(tracing_paper_on()) << "it would hide what is painted";
        undo_last(false);
    }
}

TEST_F(AutoPainting, FollowsThePlaceThatThePainterClonesFrom)
{
    current_variant().clone_type = CloneType::NormalClone1;
    clone_points().point_count = 1;
    clone_points().offset_v = clone_points().base_offset_v = 100; // the ground begins at row 50 here
    const std::optional<LuminanceMap> map = map_clone_source(*document, 0);
    ASSERT_TRUE(map);
    EXPECT_NE(map->Row(40)[300], map->Row(60)[300]);
    EXPECT_EQ(map->Row(140)[300], map->Row(160)[300]);
}

TEST_F(AutoPainting, ScattersARecordedStroke)
{
    recorded_stroke().list.Append(At(0, 0));
    recorded_stroke().list.Append(At(40, 0));
    recorded_stroke().list.Center();
    AutoPaintingSettings settings;
    settings.mode = AutoStrokeMode::Custom;
    settings.shape = 0;
    settings.number_of_strokes = 0x10000 / 20;
    set_auto_painting_settings(settings);
    stroke_state().abort_requested = true; // Escape ended the stroke before
    paint_automatically();
    EXPECT_GT(Likeness(), 0.5);
    EXPECT_EQ(document->history.undo.size(), 1u);
}

TEST_F(Contents, PaintingStylesTellTheirStrokeByItsPlace)
{
    CreateResFileW(to_wide(Shipped("Strokes.rsr")));
    DauberyContents& strokes = GetContentsManager().Record(ContentName::SupportResourceFile);
    ASSERT_EQ(strokes.Open(), 0);
    for (const char* const name : {"Line", "Arc"}) {
        int16_t id = -1;
        ASSERT_TRUE(write_resource_bytes(strokes.GetRefNum(), std::vector<uint8_t>(2), 'STRK', id, name, false));
    }
    struct {
        const char* name;
        int16_t place;
        const char* painted;
    } const cases[] = {{"", 2, "Arc"}, {"Line", 2, "Line"}, {"Gone", 1, "Line"}, {"", 0, ""}, {"", 9, ""}};
    for (const auto& [name, place, painted] : cases) {
        AutoPaintingSettings settings;
        settings.stroke_name = name;
        settings.shape = place;
        EXPECT_EQ(painted_stroke_name(settings), painted) << name << " " << place;
    }
}

TEST(PaintingStyles, DoNotDependOnTheSizeOfTheBrushInHand)
{
    ASSERT_GT(painting_styles().size(), 2u);
    for (const PaintingStyle& style : painting_styles())
        for (const SmartStrokePass& pass : style.settings.passes)
            EXPECT_GE(pass.brush_size, 0) << style.name;
}

TEST(SmartStroke, FollowsTheEdgeThatIsNearest)
{
    LuminanceMap map(200, 200);
    for (int v = 0; v < 200; ++v)
        std::fill(map.Row(v) + 100, map.Row(v) + 200, uint8_t(255));
    const SmartStrokeShape shape(default_smart_strokes().front(), 20, map);
    const std::vector<BrushSavePnt> points = trace_smart_stroke(map, shape, 90, 100);
    ASSERT_GT(points.size(), 1u);
    const double across = std::abs(points.back().x - points.front().x) / 65536.0;
    const double along = std::abs(points.back().y - points.front().y) / 65536.0;
    EXPECT_GT(along, 20);
    EXPECT_LT(across, along / 4);
}

TEST(SmartStroke, IsLeftOutFarFromDetails)
{
    const LuminanceMap flat(200, 200);
    SmartStrokePass pass = default_smart_strokes().front();
    pass.details_threshold = 0x8000;
    EXPECT_TRUE(trace_smart_stroke(flat, SmartStrokeShape(pass, 20, flat), 90, 100).empty());
}

} // namespace
