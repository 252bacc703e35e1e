#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/rects.h"
#include "tavolin/fills/paint_bucket.h"
#include "tavolin/scripts/recording_headers.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/selection/magic_wand.h"
#include "tavolin/selection/selection_commands.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/undo/undo_commands.h"
#include "tests/tavolin/views/document_window_fixture.h"

namespace
{

constexpr Rect upper_left_quarter = {0, 0, 150, 300}; // of the document

// What is recorded here plays in another size, or on layers that begin elsewhere.
struct PlayedElsewhere : DocumentOnScreen {
    PlayedElsewhere()
    {
        session_init();
        Record();
    }

    void Record()
    {
        recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
        recorded->live = true;
    }

    void TakeEverythingBack()
    {
        recorded->live = false;
        session_finish(*recorded);
        while (!document->history.undo.empty())
            undo_last(false);
    }

    void Play() { play_script_now(session_reopen(*recorded), PlaybackMode::Script); }

    // As if it had been recorded in a picture of half the size, with all of it selected.
    void RecordInHalfSize()
    {
        Record();
        record_reference_rectangle(upper_left_quarter);
        record_deselection();
    }
    void PlayTwiceAsLarge()
    {
        TakeEverythingBack();
        make_rectangle_selection(document, document->Whole(), SelectionMode::Replace);
        Play();
    }

    static Rect PaintOf(const layer& painted) // in the document
    {
        return moved_rect(content_area(painted).value_or(Rect{}), painted.origin_h, painted.origin_v);
    }

    std::unique_ptr<ScriptSession> recorded;
};

// Moving a layer and opening its file change where its pixels begin.
TEST_F(PlayedElsewhere, PaintStaysWhereItWasOnLayersThatBeginElsewhere)
{
    layer* const painted = AddLayer();
    const auto begin_at = [painted](int16_t h, int16_t v) {
        painted->origin_h = h;
        painted->origin_v = v;
    };
    const std::function<void()> works[] = {[] {
                                               Stroke({At(100, 60), At(140, 90)});
                                           },
                                           [this] {
                                               fill_from_point(document, {70, 110}, Rect{60, 100, 90, 140});
                                           }};
    for (const auto& work : works) {
        begin_at(-30, -20);
        Record();
        work();
        const Rect place = PaintOf(*painted);
        ASSERT_FALSE(is_empty_rect(place));
        TakeEverythingBack();
        begin_at(0, 0);
        Play();
        EXPECT_EQ(PaintOf(*painted), place);

        undo_last(false);
        begin_at(-30, -20);
        RecordInHalfSize();
        work();
        PlayTwiceAsLarge();
        const Rect larger = PaintOf(*painted);
        for (int16_t Rect::*const side : {&Rect::top, &Rect::left, &Rect::bottom, &Rect::right})
            EXPECT_NEAR(larger.*side, 2 * place.*side, 11) << "the brush keeps its size";
        TakeEverythingBack();
    }
}

TEST_F(PlayedElsewhere, TheWandFindsWhatItFoundBefore)
{
    layer* const painted = AddLayer();
    const auto paint_at = [painted](Point corner, const Rect& area) {
        fill_picture_rect(painted, painted->Whole(), 0xFFFFFFFF, true, false);
        painted->origin_h = corner.h;
        painted->origin_v = corner.v;
        fill_picture_rect(painted, moved_rect(area, -corner.h, -corner.v), 0x00FF0000, true, false);
    };
    const Rect red = {60, 100, 90, 140}, found = {60, 100, 80, 140};
    const auto select = [this] {
        set_wand_options({.tolerance = 0, .smooth_edges = false});
        magic_wand_begin(document, {70, 110});
        magic_wand_limit(document, Rect{50, 90, 80, 150});
        magic_wand_select(document, SelectionMode::Replace);
        reset_magic_wand();
    };
    paint_at({-20, -30}, red);
    Record();
    select();
    ASSERT_EQ(document->mask_bounds, found);
    TakeEverythingBack();
    paint_at({0, 0}, red);
    Play();
    EXPECT_EQ(document->mask_bounds, found);

    paint_at({-20, -30}, red);
    RecordInHalfSize();
    select();
    paint_at({-20, -30}, {120, 200, 180, 280});
    PlayTwiceAsLarge();
    EXPECT_EQ(document->mask_bounds, Rect(120, 200, 160, 280));
}

} // namespace
