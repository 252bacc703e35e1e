#include "tavolin/effects/effect_preview.h"

#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/regions.h"
#include "riplib/picture_database.h"
#include "tavolin/base/dialogs/dialog_placing.h"
#include "tavolin/base/dialogs/mouse_waits.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/port_colours.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/colour/document_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/rects.h"

#include <algorithm>
#include <memory>
#include <new>
#include <vector>

namespace
{

constexpr uint32_t white = 0xFFFFFF, clear = 0xFFFFFFFF;
constexpr uint32_t empty_grey = 0x808080;
constexpr uint32_t flat_height = 0x8000;
constexpr int16_t picking_cursor = 204;
constexpr int16_t hand_cursor = 205;

struct EffectPreviewState : EffectPreview {
    int scroll_h = 0, scroll_v = 0; // of the preview within the area
    std::vector<uint32_t> work;     // rows of the target, then what the effect makes of them
    std::vector<uint32_t> shown;    // in the document's colours, which are picked from it
};
std::unique_ptr<EffectPreviewState> preview;

int width_of(const Rect& rect)
{
    return rect.right - rect.left;
}

int height_of(const Rect& rect)
{
    return rect.bottom - rect.top;
}

// The area is as large as the picture, and moves along with a layer. What the window shows of it, or else all that lies
// in the picture.
Rect area_in_view(const EffectPreview& wanted)
{
    if (!wanted.document || !wanted.document->GetView())
        return wanted.area;
    const canvas& document = *wanted.document;
    for (const Rect& shown : {document.WindowToPictureRect(document.view_state.visible_rect), document.Whole()}) {
        Rect seen = common_rect(shown, document.Whole());
        if (wanted.target != wanted.document)
            seen = moved_rect(seen, -wanted.target->origin_h, -wanted.target->origin_v);
        seen = common_rect(seen, wanted.area);
        if (!is_empty_rect(seen))
            return seen;
    }
    return wanted.area;
}

// Keeps the preview within the area.
Rect preview_source_rect()
{
    EffectPreviewState& state = *preview;
    const int width = width_of(state.place), height = height_of(state.place);
    state.scroll_h = std::clamp(state.scroll_h, 0, std::max(0, width_of(state.area) - width));
    state.scroll_v = std::clamp(state.scroll_v, 0, std::max(0, height_of(state.area) - height));
    const int left = state.area.left + state.scroll_h, top = state.area.top + state.scroll_v;
    return {int16_t(top), int16_t(left), int16_t(std::min(top + height, int(state.area.bottom))),
            int16_t(std::min(left + width, int(state.area.right)))};
}

bool works_on_mask()
{
    return !preview->composited && target_is_mask(preview->document);
}

void read_mask_row(const mask_channel& channel, int v, int h, int count, uint32_t* row)
{
    std::vector<uint8_t> values;
    values.resize(size_t(count));
    database_ref_get(channel.database)->pb_get_mask_packed(v, h, count, values.data(), false);
    std::ranges::transform(values, row, [](uint8_t value) { return value * 0x010101u; });
}

void read_row(int v, int h, int count, uint32_t* row)
{
    const EffectPreviewState& state = *preview;
    if (state.read)
        state.read(v, h, {row, size_t(count)});
    else if (state.composited)
        composite_row_clamped(state.document, v, h, count, row);
    else if (const channel_item* const item = state.document->current_channel_item; works_on_mask() && item->channel)
        read_mask_row(*item->channel, v, h, count, row);
    else
        read_layer_row(state.target, v, h, count, row);
}

// The pixels that there are in the whole preview, when an area lies in its corner.
Rect shown_part(const Rect& area)
{
    const EffectPreviewState& state = *preview;
    const Rect shown = {area.top, area.left, to_short(area.top + height_of(state.place)),
                        to_short(area.left + width_of(state.place))};
    return common_rect(shown, state.target->Whole());
}

void read_area(const Rect& area, std::vector<uint32_t>& pixels)
{
    reset_impasto_row_cache();
    const EffectPreviewState& state = *preview;
    const bool is_picture = !state.read && !state.composited && !works_on_mask(); // which goes on around the area
    std::ranges::fill(pixels, is_picture && state.target != state.document ? clear : white);
    const Rect part = is_picture ? shown_part(area) : area;
    const int width = width_of(state.place);
    for (int v = part.top; v < part.bottom; ++v)
        read_row(v, part.left, width_of(part), &pixels[size_t((v - area.top) * width + (part.left - area.left))]);
}

// In rows as wide as the preview; empty: the relief stays as it is.
std::vector<uint32_t> read_heights(const Rect& area)
{
    const EffectPreviewState& state = *preview;
    if (!state.read_heights)
        return {};
    const int width = width_of(state.place);
    std::vector<uint32_t> heights(size_t(width) * size_t(height_of(state.place)), flat_height);
    const Rect part = shown_part(area);
    for (int v = part.top; v < part.bottom; ++v)
        state.read_heights(
            v, part.left, {&heights[size_t((v - area.top) * width + (part.left - area.left))], size_t(width_of(part))});
    return heights;
}

bool is_inside(const EventRecord& event)
{
    if (!preview)
        return false;
    const CurrentPort port(preview->dialog);
    Point place = event.where;
    GlobalToLocal(&place);
    return MacPtInRect(place, &preview->place);
}

} // namespace

bool preview_begin(const EffectPreview& wanted)
{
    auto state = std::make_unique<EffectPreviewState>();
    static_cast<EffectPreview&>(*state) = wanted;
    const Rect seen = area_in_view(wanted);
    state->scroll_h = seen.left - wanted.area.left + width_of(seen) / 2 - width_of(wanted.place) / 2;
    state->scroll_v = seen.top - wanted.area.top + height_of(seen) / 2 - height_of(wanted.place) / 2;
    try {
        const size_t size = wanted.document ? size_t(width_of(wanted.place)) * size_t(height_of(wanted.place)) : 0;
        state->work.resize(size);
        state->shown.resize(size, white);
    } catch (const std::bad_alloc&) {
        return false;
    }
    preview = std::move(state);
    preview_takes_colours() = false;
    return true;
}

PreviewPixels preview_compute()
{
    if (!preview || !preview->document)
        return {};
    const Rect area = preview_source_rect();
    read_area(area, preview->work);
    return {preview->work.data(), width_of(preview->place), height_of(preview->place), area};
}

void preview_show()
{
    if (!preview || !preview->document)
        return;
    EffectPreviewState& state = *preview;
    const int width = width_of(state.place), height = height_of(state.place);
    if (state.read || state.composited || works_on_mask()) {
        state.shown = state.work;
    } else {
        Rect area = preview_source_rect();
        const std::vector<uint32_t> heights = read_heights(area);
        area.bottom = int16_t(area.top + height);
        area.right = int16_t(area.left + width);
        if (state.target != state.document)
            MacOffsetRect(&area, state.target->origin_h, state.target->origin_v);
        composite_preview_rect(state.document, state.shown.data(), height, width, area,
                               {.target = state.target,
                                .pixels = state.work.data(),
                                .heights = heights.empty() ? nullptr : heights.data()});
    }
    preview_draw();
}

void preview_draw()
{
    if (!preview)
        return;
    EffectPreviewState& state = *preview;
    const CurrentPort port(state.dialog);
    if (state.shown.empty()) {
        rgb_fore_color(empty_grey);
        PaintRect(&state.place);
        rgb_fore_color(0);
        return;
    }
    std::vector<uint32_t> pixels = state.shown;
    translate_for_screen(*state.document, pixels);
    PixMap map = {};
    map.baseAddr = reinterpret_cast<Ptr>(pixels.data());
    map.rowBytes = width_of(state.place) * 4;
    map.bounds = state.place;
    map.pixelSize = 32;
    CopyBits(&map, *state.dialog->portPixMap, &state.place, &state.place, srcCopy, nullptr);
}

void preview_invalidate()
{
    if (preview)
        inval_window_rect(preview->dialog, preview->place);
}

bool preview_pixel_at(Point place, uint32_t& pixel)
{
    if (!preview || preview->shown.empty() || !MacPtInRect(place, &preview->place))
        return false;
    const int row = place.v - preview->place.top, column = place.h - preview->place.left;
    pixel = preview->shown[size_t(row) * size_t(width_of(preview->place)) + size_t(column)];
    return true;
}

// The picture follows the mouse as it is; the effect computes once it stands still.
void preview_track_drag(const EventRecord& press)
{
    if (!is_inside(press) || !preview->document)
        return;
    const CurrentPort port(preview->dialog);
    set_cursor(hand_cursor);
    Point place = press.where;
    GlobalToLocal(&place);
    for (Point before = place; wait_click_or_drag(place) == MouseWait::Moved; before = place) {
        preview->scroll_h -= place.h - before.h;
        preview->scroll_v -= place.v - before.v;
        preview_compute();
        preview_show();
    }
    set_cursor(cursor_arrow);
    preview_invalidate();
}

void preview_set_cursor(const EventRecord& event)
{
    const bool picks = preview_takes_colours() && (event.modifiers & cmdKey);
    set_cursor(!is_inside(event) ? cursor_arrow : picks ? picking_cursor : hand_cursor);
}

bool& preview_takes_colours()
{
    static bool takes = false;
    return takes;
}

void preview_end()
{
    preview.reset();
}
