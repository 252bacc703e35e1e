#include "tavolin/effects/effect_run.h"

#include "tests/tavolin/document/document_fixture.h"

#include "platform/drawing/graphics.h"
#include "riplib/picture_database.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/mask_values.h"
#include "tavolin/effects/effect_target.h"
#include "tavolin/effects/fade.h"
#include "tavolin/effects/tonal/negative.h"
#include "tavolin/effects/tonal/tone_histogram.h"
#include "tavolin/effects/tonal/tone_tables.h"
#include "tavolin/masks/channel_commands.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/ui_conditions.h"

#include <cstdlib>
#include <numeric>

namespace
{

struct Effects : DocumentTest {
    uint32_t ColourAt(int v, int h) const { return document->pixels->GetPixel(v, h) & 0xFFFFFF; }

    static constexpr uint32_t colour = 0x102030, opposite = 0xEFDFCF;
    ShownPixels view{*document};
};

} // namespace

TEST_F(Effects, ChangeWhatIsSelectedAndCanBeUndone)
{
    fill(*document, {0, 0, 400, 600}, colour);
    select_shape(document.get(), Path().Ellipse({20, 20, 300, 300}), SelectionMode::Replace);
    run_negative();
    EXPECT_EQ(ColourAt(170, 170), opposite);
    EXPECT_EQ(ColourAt(10, 10), colour);
    EXPECT_EQ(document->pixels->GetPixel(10, 10) >> 24, 255u) << "the selection stays";
    undo_last(false);
    EXPECT_EQ(ColourAt(170, 170), colour);
    redo_last();
    EXPECT_EQ(ColourAt(170, 170), opposite);
}

TEST_F(Effects, ChangeTheCurrentLayerAndNothingBelow)
{
    fill(*document, {0, 0, 400, 600}, colour);
    layer* const above = add_layer({50, 60, 350, 460}, 0x40000000 | colour);
    set_current_layer(document.get(), above);
    run_negative();
    EXPECT_EQ(above->pixels->GetPixel(100 - above->origin_v, 100 - above->origin_h), 0x40000000 | opposite);
    EXPECT_EQ(ColourAt(100, 100), colour);
}

TEST_F(Effects, OfTonesShowInTheViewWhatBecomesOfTheSelection)
{
    fill(*document, {0, 0, 400, 600}, colour);
    layer* const above = add_layer({50, 60, 350, 460}, 0x40000000 | colour);
    select_shape(document.get(), Path().Ellipse({20, 20, 300, 300}), SelectionMode::Replace);
    ToneTable opposites;
    std::iota(opposites.rbegin(), opposites.rend(), uint8_t(0));
    for (layer* const target : {static_cast<layer*>(nullptr), above})
        for (const Fixed zoom : {0x10000, 0x8000}) {
            set_current_layer(document.get(), target);
            view.Show(zoom);
            std::vector<uint32_t> previewed;
            {
                TonePreview preview(*document);
                preview.Show(ToneTables(opposites));
                previewed = view.pixels;
            }
            run_negative();
            view.Show(zoom);
            int most = 0;
            for (size_t i = 0; i < previewed.size(); ++i)
                most = std::max(most, std::abs(int(previewed[i] & 0xFF) - int(view.pixels[i] & 0xFF)));
            EXPECT_LE(most, 2) << (target ? "layer" : "canvas") << " at " << zoom;
            undo_last(false);
        }
}

TEST_F(Effects, CountNoTonesWhereALayerIsClear)
{
    layer* const above = add_layer({50, 60, 350, 460}, 0xFF000000);
    fill(*above, {50, 60, 150, 160}, 0x40808080);
    set_current_layer(document.get(), above);
    const auto tones = measure_tones(*EffectTarget::Find());
    ASSERT_TRUE(tones);
    EXPECT_EQ(tones->luminance[0x80], 100 * 100);
    EXPECT_EQ(tones->luminance[0], 0);
}

TEST_F(Effects, ChangeTheValuesOfAChannelThatIsEdited)
{
    fill(*document, {0, 0, 400, 600}, colour);
    channel_item* const item = add_alpha_channel(*document, {}, 269);
    ASSERT_TRUE(item);
    select_channel_item(document.get(), item);
    const MaskValues mask(*document);
    std::vector<uint8_t> values(600, 10);
    mask.Write(7, 0, 600, values.data());
    run_negative();
    mask.Read(7, 0, 600, values.data());
    EXPECT_EQ(values[599], 245);
    EXPECT_EQ(ColourAt(7, 7), colour);
    undo_last(false);
    mask.Read(7, 0, 600, values.data());
    EXPECT_EQ(values[599], 10);
}

TEST_F(Effects, LeaveNothingBehindWhenTheyAreStopped)
{
    fill(*document, {0, 0, 400, 600}, colour);
    run_negative();
    const undo_stack_entry* const before = newest_undo_entry(document.get());
    const auto stop_halfway = [](EffectSurface& surface) {
        change_pixels(surface, [](uint32_t) { return 0x00FF00u; });
        return false;
    };
    EXPECT_FALSE(run_effect({24, 172}, stop_halfway));
    EXPECT_EQ(ColourAt(170, 170), opposite);
    EXPECT_EQ(newest_undo_entry(document.get()), before);
}

TEST_F(Effects, MakeNoStepWhenAllStaysAsItWas)
{
    fill(*document, {0, 0, 400, 600}, colour);
    const size_t steps = document->history.undo.size();
    const auto lay = [](uint32_t laid) {
        return [laid](EffectSurface& surface) {
            return make_rows(surface, [laid](const EffectRow& row) { std::ranges::fill(row.pixels, laid); });
        };
    };
    EXPECT_FALSE(run_effect({1, 1}, lay(colour)));
    EXPECT_EQ(document->history.undo.size(), steps);
    EXPECT_TRUE(run_effect({1, 1}, lay(opposite)));
    EXPECT_EQ(document->history.undo.size(), steps + 1);
}

TEST_F(Effects, FadeNothingWhereAStrokeMissedThePicture)
{
    ASSERT_TRUE(prepare_undo_rect(document.get(), {500, 700, 600, 800}, 1)); // beside it
    finish_undo_step();
    EXPECT_EQ(query_ui_condition(kCanFade), 0);
    fade_last_change(50);
}

// What was undone holds the paint before it was faded.
TEST_F(Effects, LeaveNothingToRedoOnceTheLastOneIsFaded)
{
    fill(*document, {0, 0, 400, 600}, colour);
    run_negative();
    run_negative();
    undo_last(false);
    fade_last_change(50);
    const uint32_t faded = ColourAt(100, 100);
    redo_last();
    EXPECT_EQ(ColourAt(100, 100), faded);
}

TEST_F(Effects, FadeTowardsWhatWasThereBefore)
{
    fill(*document, {0, 0, 400, 600}, colour);
    EXPECT_FALSE(can_fade());
    layer* const above = add_layer({50, 60, 350, 460}, 0x40000000 | opposite);
    for (picture* const target : {static_cast<picture*>(document.get()), static_cast<picture*>(above)}) {
        set_current_layer(document.get(), target == above ? above : nullptr);
        const auto at = [&] { return target->pixels->GetPixel(100 - target->origin_v, 100 - target->origin_h); };
        const uint32_t before = at();
        run_negative();
        const uint32_t after = at();
        ASSERT_EQ(query_ui_condition(kCanFade), 1);
        fade_last_change(0);
        EXPECT_EQ(at(), after);
        fade_last_change(50);
        EXPECT_NEAR(int(at() & 0xFF), 0x80, 1);
        fade_last_change(100);
        EXPECT_EQ(at(), before);
        redo_last();
        undo_last(false);
        EXPECT_EQ(at(), before);
        redo_last();
        fade_last_change(100);
    }
}
