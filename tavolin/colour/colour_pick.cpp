#include "tavolin/colour/colour_pick.h"

#include "bristlon/engine/engine.h"
#include "bristlon/store/well.h"
#include "platform/windows/input.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/colour/printable_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/compositing/composited_pixels.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/upcalls/document_mouse_event.h"

namespace
{

constexpr int16_t dropper_cursor = 204;

struct ColourPick {
    bool tracked = false;
    bool several = false; // the brush loads them, the painter's colours stay
    bool from_mask = false;
    Point last = {}; // in the window
};
ColourPick pick;

// Of the mask or channel that is being painted, else of the selection.
uint8_t mask_value_at(canvas& document, int x, int y)
{
    const channel_item* const item = document.current_channel_item;
    uint8_t value = 0;
    if (item && item->kind == ChannelKind::LayerMask && item->layer && item->layer->layer_mask) {
        const Rect pixel = {int16_t(y), int16_t(x), int16_t(y + 1), int16_t(x + 1)};
        read_layer_mask_block(*item->layer->layer_mask, pixel, &value);
    } else if (item && item->layer) { // its transparency or a channel, as large as the layer
        const auto& owner = static_cast<const picture&>(*item->layer);
        const int row = y - owner.origin_v, column = x - owner.origin_h;
        if (row < 0 || column < 0 || row >= owner.height || column >= owner.width)
            return 0;
        if (item->channel)
            channel_get_mask_packed(item->channel, row, column, 1, &value);
        else
            value = uint8_t(picture_get_pixel(&owner, column, row) >> 24);
    } else if (item && item->channel) {
        channel_get_mask_packed(item->channel, y, x, 1, &value);
    } else {
        value = uint8_t(picture_get_wet_pixel(&document, x, y) >> 24);
    }
    return value;
}

void take_colour(const DocMouseEvent& event)
{
    canvas& document = *event.picture;
    const int x = std::clamp(event.picturePoint.x, 0, document.width - 1);
    const int y = std::clamp(event.picturePoint.y, 0, document.height - 1);
    uint32_t rgb =
        pick.from_mask ? mask_value_at(document, x, y) * 0x010101u : get_composited_pixel(&document, x, y) & 0xFFFFFF;
    set_selected_color_rgb(rgb);
    // With Option, function keys also hand it to one side of the brush, whichever colour is selected.
    if (!(event.modifiers & optionKey))
        return;
    cmyk_preview_color(&rgb);
    if (GetAsyncKeyState(VK_F1) < 0)
        set_brush_state_cur_color(rgb);
    else if (GetAsyncKeyState(VK_F2) < 0)
        set_brush_state_bkg_color(rgb);
    brush_color_change();
}

} // namespace

void pick_color_at_click(const DocMouseEvent& event, bool several)
{
    several = several && use_pixel_well() && !feature_enabled("Single-Color-Picker");
    pick = {true, several, event.ToolModifiers() == shiftKey || target_is_mask(event.picture), event.WindowPoint()};
    if (several) {
        multi_color_loading_setup(event.PicturePoint(), event.picture);
        return;
    }
    set_cursor(dropper_cursor, true);
    current_colors().tracking = true;
    take_colour(event);
}

void pick_color_move(const DocMouseEvent& event)
{
    if (!pick.tracked || pick.several || event.WindowPoint() == pick.last)
        return;
    pick.last = event.WindowPoint();
    take_colour(event);
}

void pick_color_end()
{
    if (!std::exchange(pick.tracked, false) || pick.several)
        return;
    current_colors().tracking = false;
    tell_color_listeners(); // the colour stays
}

bool color_pick_is_tracked()
{
    return pick.tracked;
}
