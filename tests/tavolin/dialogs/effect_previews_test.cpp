#include "dialog_fixture.h"

#include "tavolin/colour/current_colours.h"
#include "tavolin/colour/document_colours.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/effect_preview.h"
#include "tavolin/effects/surface/image_warp.h"
#include "tavolin/effects/surface/lighting_dialog.h"
#include "tavolin/effects/surface/quick_warp.h"
#include "tavolin/effects/tonal/adjust_colours.h"
#include "tavolin/effects/vintrel/vintrel_dialog.h"
#include "tavolin/masks/mask_colour.h"
#include "tavolin/selection/colour_select.h"
#include "tests/tavolin/colour/exchanged_profile.h"
#include "tests/tavolin/document/document_fixture.h"

namespace
{

struct EffectPreviews : DocumentTest {
    // A third into the preview of the dialog that is opened, which is then cancelled.
    uint32_t Seen(void (*open)(), int16_t preview)
    {
        uint32_t seen = 0;
        shipped.screen.WhenWaiting([&, looked = false]() mutable {
            if (std::exchange(looked, true))
                return false;
            const Point origin = window_global_origin(FrontWindow());
            Rect place = {};
            GetDialogItem(FrontWindow(), preview, nullptr, nullptr, &place);
            seen = shipped.screen.Pixel(origin.h + (2 * place.left + place.right) / 3,
                                        origin.v + (2 * place.top + place.bottom) / 3);
            shipped.screen.TypeKey(VK_ESCAPE);
            return true;
        });
        open();
        return seen;
    }

    ShippedDialogs shipped;
    ShownPixels view{*document};
};

TEST_F(EffectPreviews, ShowTheColoursThatTheCanvasShows)
{
    constexpr uint32_t red = 0xC00000;
    fill(*document, {0, 0, 400, 600}, red);
    ASSERT_TRUE(colours_of(*document).OpenProfileFromMemory(exchanged_profile())); // red becomes blue
    const struct {
        const char* name;
        void (*open)();
        int16_t preview;
    } dialogs[] = {{"a part of the picture", adjust_colors_command, 3},
                   {"a small picture", image_warp_command, 3},
                   {"a stretched one", quick_warp_command, 3},
                   {"a lit one", [] { apply_lighting_dialog(); }, 3},
                   {"that of a program", [] { vintrel_dialog(VintrelTargets::Find); }, 25}};
    for (const auto& [name, open, preview] : dialogs) {
        const uint32_t seen = Seen(open, preview);
        EXPECT_GT(seen & 0xFF, 0x20u) << name;
        EXPECT_LT(seen >> 16, 0x20u) << name;
    }
}

TEST_F(EffectPreviews, ShowWhatColourSelectFindsBelowALayer)
{
    fill(*document, document->Whole(), current_colors().main.rgb);
    add_layer(document->Whole(), 0x0040C040);
    const uint32_t seen = Seen([] { select_colour_range_command(*current_document()); }, 3);
    EXPECT_EQ(seen & 0xFFFFFF, mask_display_color() & 0xFFFFFF);
}

// A layer is as large as the picture, and most of this one lies beyond it.
TEST_F(EffectPreviews, BeginWhereTheirLayerIsSeen)
{
    set_view_mapping(document->view_state.mapping, {0, 0}, {0, 0}, 0x10000, {});
    layer* const moved = add_layer(document->Whole());
    const Rect area = moved_rect(document->Whole(), -moved->origin_h, -moved->origin_v);
    const int16_t origin = moved->origin_h;
    const struct {
        int16_t way, window;
    } cases[] = {{0, ShownPixels::width}, {450, ShownPixels::width}, {450, 300}}; // the last window doesn't show it
    for (const auto& [way, window] : cases) {
        document->view_state.visible_rect = {0, 0, ShownPixels::height, window};
        moved->origin_h = int16_t(origin + way);
        ASSERT_TRUE(preview_begin({nullptr, {0, 0, 80, 100}, document.get(), moved, area, false}));
        const Rect shown = moved_rect(preview_compute().area, moved->origin_h, moved->origin_v);
        EXPECT_EQ(shown, way ? (Rect{160, 475, 240, 575}) : (Rect{160, 250, 240, 350}));
        preview_end();
    }
}

} // namespace
