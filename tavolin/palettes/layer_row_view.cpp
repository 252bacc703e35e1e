#include "tavolin/palettes/layer_row_view.h"

#include "platform/drawing/control_parts.h"
#include "platform/screen/region.h"
#include "platform/toolbox/events.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/compositing/thumbnails.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/interface/icons.h"
#include "tavolin/interface/thumb_list_settings.h"
#include "tavolin/layers/wet/water_color_layer.h"

#include <algorithm>

namespace
{

constexpr int eye_width = 24, lock_width = 20, gap = 6, row_margin = 3, indentation = 16, least_picture = 18;

int scaled(int pixels)
{
    return theme::scaled(pixels);
}

NativeFont row_font()
{
    return {{}, float(scaled(theme::text_size))};
}

bool shows_thumbnails()
{
    return layer_thumbnail_size() > 0;
}

// Of a thumbnail, or of the icon in its place.
int picture_size()
{
    return std::max(scaled(layer_thumbnail_size()), scaled(least_picture));
}

bool is_chosen(const canvas& document, const cruiser& item)
{
    return item.is_canvas ? !document.current_layer : item.selected;
}

const char* image_icon(const layer& item)
{
    if (item.flags & cruiser_flag::clone_source)
        return "CloneSource";
    if (is_reference_layer(item))
        return "ReferenceLayer";
    if (floats_on(item))
        return "FloatingLayer";
    constexpr int16_t dye = 1;
    return shows_thumbnails() ? nullptr : item.composite_method == dye ? "DyeLayer" : "ImageLayer";
}

// Plain layers have one only in place of a thumbnail. Paint that flows drips.
const char* kind_icon(const canvas& document, const LayerRow& row)
{
    constexpr uint32_t ticks_per_drop = 10;
    constexpr const char* dripping[] = {"WetLayer1", "WetLayer2", "WetLayer3", "WetLayer4"};
    cruiser& item = *row.item;
    switch (item.type) {
    case CruiserType::Image:
        return item.is_canvas ? nullptr : image_icon(static_cast<const layer&>(item));
    case CruiserType::Group:
        return nullptr;
    case CruiserType::Shape:
        return "ShapeLayer";
    case CruiserType::PlugIn:
        return "PluginLayer";
    case CruiserType::WaterColor: {
        const water_color_layer* const flowing = document.current_layer == &item ? as_water_color(&item) : nullptr;
        return flowing && !flowing->wet.is_dry ? dripping[TickCount() / ticks_per_drop % std::size(dripping)]
                                               : "WaterColorLayer";
    }
    case CruiserType::LiquidInk:
        return "LiquidInkLayer";
    case CruiserType::Text:
        return "Text";
    }
    return nullptr;
}

bool is_locked(const cruiser& item)
{
    return item.is_canvas || item.flags & cruiser_flag::locked; // the document keeps its place
}

void draw_thumbnail(Graphics& graphics, const NativeBitmap* thumbnail, const RECT& place)
{
    const int width = place.right - place.left, height = place.bottom - place.top;
    if (thumbnail)
        graphics.DrawBitmap(*thumbnail, float(place.left + (width - thumbnail->Width()) / 2),
                            float(place.top + (height - thumbnail->Height()) / 2));
}

void frame_paint_target(Graphics& graphics, const RECT& place)
{
    graphics.FrameRect({place.left - 2, place.top - 2, place.right + 2, place.bottom + 2}, theme::text, scaled(1));
}

void draw_cross(Graphics& graphics, const RECT& place)
{
    constexpr uint32_t red = 0xFFD04040;
    const Stroke stroke = {red, 2 * float(theme::scale()), true, {}};
    const auto left = float(place.left), top = float(place.top), right = float(place.right),
               bottom = float(place.bottom);
    graphics.Line(left, top, right, bottom, stroke);
    graphics.Line(left, bottom, right, top, stroke);
}

void draw_mask(Graphics& graphics, canvas& document, const layer_mask_channel& mask, const RECT& place, IconLook look)
{
    if (shows_thumbnails())
        draw_thumbnail(graphics, get_layer_mask_thumbnail(document, mask, int16_t(place.right - place.left)), place);
    else
        draw_icon(graphics, "LayerMask", place, look);
    if (!mask.mask_enabled)
        draw_cross(graphics, place);
}

} // namespace

int layer_row_height()
{
    return picture_size() + 2 * scaled(row_margin);
}

bool lies_on_layer_eyes(int h, const RECT& list)
{
    return h < list.left + scaled(eye_width);
}

LayerRowCells layer_row_cells(const canvas& document, const LayerRow& row, const RECT& place)
{
    const cruiser& item = *row.item;
    const int middle = (place.top + place.bottom) / 2, right = place.right - scaled(2);
    const auto square_at = [&](int left, int size) -> RECT {
        return {left, middle - size / 2, left + size, middle - size / 2 + size};
    };
    LayerRowCells cells = {};
    cells.eye = {place.left, place.top, place.left + scaled(eye_width), place.bottom};
    cells.picture = square_at(cells.eye.right + scaled(gap) + (row.depth - 1) * scaled(indentation), picture_size());

    const bool has_kind = shows_thumbnails() && kind_icon(document, row), has_lock = shows_lock(item);
    cells.lock = {place.right - scaled(lock_width), has_kind ? middle : place.top, right, place.bottom};
    cells.kind = {cells.lock.left, place.top, right, has_lock ? middle : place.bottom};

    int name_left = cells.picture.right + scaled(gap);
    if (item.layer_mask) { // a large one would reach below the lock
        const int room = cells.lock.left - scaled(gap) - name_left;
        cells.mask = square_at(name_left, std::clamp(room, scaled(least_picture), picture_size()));
        name_left = cells.mask.right + scaled(gap);
    }
    cells.name = {name_left, place.top, has_lock || has_kind ? cells.lock.left : place.right - scaled(gap),
                  place.bottom};
    return cells;
}

void draw_layer_row(Graphics& graphics, canvas& document, const LayerRow& row, const RECT& place)
{
    const cruiser& item = *row.item;
    const LayerRowCells cells = layer_row_cells(document, row, place);
    const bool chosen = is_chosen(document, item);
    const IconLook look = chosen ? IconLook::OnAccent : IconLook::Plain;
    if (chosen)
        graphics.FillRect({cells.eye.right, place.top, place.right, place.bottom}, theme::accent);
    graphics.FillRect({place.left, place.bottom - 1, place.right, place.bottom}, theme::soft_border);
    draw_icon(graphics, item.IsHidden() ? "Hidden" : "Visible",
              {cells.eye.left + scaled(4), cells.eye.top, cells.eye.right - scaled(2), cells.eye.bottom});

    const char* const kind = kind_icon(document, row);
    if (item.type == CruiserType::Group)
        draw_icon(graphics, item.open ? "GroupOpen" : "GroupClosed", cells.picture, look);
    else if (shows_thumbnails())
        draw_thumbnail(graphics, get_layer_thumbnail(document, item, int16_t(picture_size())), cells.picture);
    if (kind)
        draw_icon(graphics, kind, shows_thumbnails() ? cells.kind : cells.picture, look);
    if (item.layer_mask) {
        draw_mask(graphics, document, *item.layer_mask, cells.mask, look);
        frame_paint_target(graphics, current_item_is_layer_mask(&item, &document) ? cells.mask : cells.picture);
    }
    if (shows_lock(item))
        draw_icon(graphics, is_locked(item) ? "Locked" : "Unlocked", cells.lock, look);
    if (cells.name.right - cells.name.left < scaled(least_picture))
        return;
    graphics.SetFont(row_font());
    graphics.DrawString(layer_row_name(item),
                        {float(cells.name.left), float(place.top), float(cells.name.right - cells.name.left),
                         float(place.bottom - place.top)},
                        chosen ? theme::accent_text : theme::text, {Align::Near, Align::Centre, false, true, false});
}

std::wstring layer_row_name(const cruiser& item)
{
    constexpr int16_t list_texts = 400, canvas_name = 123;
    if (!item.is_canvas)
        return item.name.GetWide();
    std::wstring name;
    get_ind_string_w(name, list_texts, canvas_name);
    return name;
}

std::wstring cut_layer_row_name(const canvas& document, const LayerRow& row, const RECT& place)
{
    const RECT room = layer_row_cells(document, row, place).name;
    const std::wstring name = layer_row_name(*row.item);
    return measure_text(name, row_font()).cx > room.right - room.left ? name : std::wstring();
}

bool shows_lock(const cruiser& item)
{
    return is_locked(item) || item.selected;
}
