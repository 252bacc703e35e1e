#include "tavolin/interface/layer_list.h"

#include "nxcore/strings/wide_string.h"
#include "platform/drawing/control_parts.h"
#include "platform/screen/region.h"
#include "platform/toolbox/events.h"
#include "tavolin/app/localization/string_lists.h"
#include "tavolin/commands/command_scope.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_attributes.h"
#include "tavolin/document/layer_rows.h"
#include "tavolin/document/layer_script.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers_panel.h"
#include "tavolin/document/thumbnail_cache.h"
#include "tavolin/interface/icons.h"
#include "tavolin/interface/list_menu.h"
#include "tavolin/interface/objects.h"
#include "tavolin/interface/thumb_list_settings.h"
#include "tavolin/painting/water_color_layer.h"
#include "tavolin/selection/channels.h"
#include "tavolin/selection/layer_changes.h"
#include "tavolin/selection/layer_content.h"
#include "tavolin/selection/layer_mask.h"
#include "tavolin/shapes/shape_attributes.h"
#include "tavolin/views/current_tool.h"
#include "tavolin/views/document_overlays.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

namespace
{

constexpr int eye_width = 24, lock_width = 20, gap = 6, row_margin = 3, indentation = 16;
constexpr int16_t list_texts = 400, canvas_name = 123;

int scaled(int pixels)
{
    return theme::scaled(pixels);
}

int thumbnail_size()
{
    return scaled(layer_thumbnail_size());
}

int row_height()
{
    return std::max(thumbnail_size(), scaled(18)) + 2 * scaled(row_margin);
}

// The document stands below its layers as a row of its own.
std::vector<LayerRow> all_rows(canvas& document)
{
    std::vector<LayerRow> rows = listed_layers(document);
    rows.push_back({&document, nullptr, 1});
    return rows;
}

int row_at(const canvas& document, int v, const RECT& place)
{
    return document.first_visible_layer_row + (v - place.top) / row_height();
}

int selected_rows(canvas& document)
{
    const std::vector<LayerRow> rows = listed_layers(document);
    return int(std::ranges::count_if(rows, [](const LayerRow& row) { return row.item->selected; }));
}

bool is_chosen(const canvas& document, const cruiser& item)
{
    return item.is_canvas ? !document.current_layer : item.selected;
}

std::wstring name_of(const cruiser& item)
{
    if (!item.is_canvas)
        return item.name.GetWide();
    std::wstring name;
    get_ind_string_w(name, list_texts, canvas_name);
    return name;
}

void draw_thumbnail(Graphics& graphics, const NativeBitmap* picture, const RECT& place, bool framed)
{
    const int width = place.right - place.left, height = place.bottom - place.top;
    if (picture)
        graphics.DrawBitmap(*picture, float(place.left + (width - picture->Width()) / 2),
                            float(place.top + (height - picture->Height()) / 2));
    if (framed) // what paint goes to
        graphics.FrameRect({place.left - 2, place.top - 2, place.right + 2, place.bottom + 2}, theme::text, scaled(1));
}

// Plain layers have none. Paint that flows drips.
const char* kind_icon(const canvas& document, const LayerRow& row)
{
    constexpr uint32_t ticks_per_drop = 10;
    constexpr const char* dripping[] = {"WetLayer1", "WetLayer2", "WetLayer3", "WetLayer4"};
    cruiser& item = *row.item;
    switch (item.type) {
    case CruiserType::Image:
        if (item.is_canvas)
            return nullptr;
        if (item.flags & cruiser_flag::clone_source)
            return "CloneSource";
        if (is_reference_layer(static_cast<layer&>(item)))
            return "ReferenceLayer";
        return row.holder && !row.holder->is_canvas && row.holder->type == CruiserType::Image ? "FloatingLayer"
                                                                                              : nullptr;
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

// Command with a press loads the selection from a layer; the other keys say how.
std::optional<SelectionMode> selection_mode_of(uint16_t modifiers)
{
    if (!(modifiers & cmdKey))
        return {};
    const bool adds = modifiers & shiftKey, subtracts = modifiers & optionKey;
    return adds && subtracts ? SelectionMode::Intersect
           : adds            ? SelectionMode::Add
           : subtracts       ? SelectionMode::Subtract
                             : SelectionMode::Replace;
}

bool can_be_locked(const cruiser& item)
{
    return !item.is_canvas && (item.selected || item.flags & cruiser_flag::locked);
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

} // namespace

CFloThumbList::Cells CFloThumbList::CellsOf(const LayerRow& row, const RECT& place)
{
    const int size = thumbnail_size(), top = place.top + (place.bottom - place.top - size) / 2;
    Cells cells;
    cells.row = place;
    cells.eye = {place.left, place.top, place.left + scaled(eye_width), place.bottom};
    const int left = cells.eye.right + scaled(gap) + (row.depth - 1) * scaled(indentation);
    cells.thumbnail = {left, top, left + size, top + size};
    cells.mask = row.item->layer_mask ? moved(cells.thumbnail, size + scaled(gap), 0) : RECT{};
    const int middle = (place.top + place.bottom) / 2;
    cells.lock = {place.right - scaled(lock_width), middle, place.right - scaled(2), place.bottom};
    cells.kind = {cells.lock.left, place.top, cells.lock.right, middle};
    if (!can_be_locked(*row.item) && !row.item->is_canvas)
        cells.kind.bottom = cells.lock.top = place.bottom;
    return cells;
}

void CFloThumbList::KeepInRange(canvas& document, int rows, const RECT& place)
{
    const int seen = RowsIn(place), last = std::max(0, rows - seen);
    int first = document.first_visible_layer_row;
    if (std::exchange(last_current, document.current_layer) != document.current_layer) {
        const int row = document.current_layer ? listed_row_index(document, document.current_layer) : rows - 1;
        first = std::clamp(first, row - seen + 1, std::max(row, 0));
    }
    document.first_visible_layer_row = int16_t(std::clamp(first, 0, last));
}

void CFloThumbList::Draw(Graphics& graphics, const RECT& place)
{
    graphics.FillRect(place, theme::field);
    canvas* const document = current_document();
    if (document) {
        const std::vector<LayerRow> rows = all_rows(*document);
        KeepInRange(*document, int(rows.size()), place);
        RECT row = {place.left, place.top, place.right, place.top + row_height()};
        for (size_t i = size_t(document->first_visible_layer_row); i < rows.size() && row.top < place.bottom; ++i) {
            DrawRow(graphics, *document, rows[i], row);
            row = moved(row, 0, row_height());
        }
        DrawDropLine(graphics, *document, place);
    }
    graphics.FrameRect(place, theme::border);
}

void CFloThumbList::DrawRow(Graphics& graphics, canvas& document, const LayerRow& row, const RECT& place) const
{
    const cruiser& item = *row.item;
    const Cells cells = CellsOf(row, place);
    const bool chosen = is_chosen(document, item);
    const IconLook look = chosen ? IconLook::OnAccent : IconLook::Plain;
    if (chosen)
        graphics.FillRect({cells.eye.right, place.top, place.right, place.bottom}, theme::accent);
    graphics.FillRect({place.left, place.bottom - 1, place.right, place.bottom}, theme::soft_border);
    draw_icon(graphics, item.IsHidden() ? "Hidden" : "Visible",
              {cells.eye.left + scaled(4), cells.eye.top, cells.eye.right - scaled(2), cells.eye.bottom});

    const auto size = int16_t(thumbnail_size());
    const bool mask_is_target = current_item_is_layer_mask(&item, &document);
    int text_left = cells.thumbnail.right + scaled(gap);
    if (item.type == CruiserType::Group)
        draw_icon(graphics, item.open ? "GroupOpen" : "GroupClosed", cells.thumbnail, look);
    else if (layer_thumbnail_size() > 0)
        draw_thumbnail(graphics, get_layer_thumbnail(document, item, size), cells.thumbnail,
                       item.layer_mask && !mask_is_target);
    else
        text_left = cells.thumbnail.left;
    if (item.layer_mask) {
        draw_thumbnail(graphics, get_layer_mask_thumbnail(document, *item.layer_mask, size), cells.mask,
                       mask_is_target);
        if (!item.layer_mask->mask_enabled)
            draw_cross(graphics, cells.mask);
        text_left = cells.mask.right + scaled(gap);
    }
    const char* const kind = kind_icon(document, row);
    if (kind)
        draw_icon(graphics, kind, cells.kind, look);
    const bool shows_lock = item.is_canvas || can_be_locked(item);
    if (shows_lock)
        draw_icon(graphics, item.is_canvas || item.flags & cruiser_flag::locked ? "Locked" : "Unlocked", cells.lock,
                  look);
    const int text_right = shows_lock || kind ? cells.lock.left : place.right - scaled(gap);
    graphics.SetFont({{}, float(scaled(theme::text_size))});
    graphics.DrawString(
        name_of(item),
        {float(text_left), float(place.top), float(text_right - text_left), float(place.bottom - place.top)},
        chosen ? theme::accent_text : theme::text, {Align::Near, Align::Centre, false, true, false});
}

void CFloThumbList::DrawDropLine(Graphics& graphics, const canvas& document, const RECT& list) const
{
    if (drop_row < 0)
        return;
    const int v = list.top + (drop_row - document.first_visible_layer_row) * row_height(), half = scaled(1);
    graphics.FillRect({list.left, v - half, list.right, v + half}, theme::accent);
}

void CFloThumbList::Scroll(int rows, const RECT&)
{
    if (canvas* const document = current_document()) // drawing keeps it in range
        document->first_visible_layer_row = int16_t(document->first_visible_layer_row + rows);
    RedrawObjects(layer_list_object, true); // the scroll bar, too
}

int CFloThumbList::RowsIn(const RECT& place)
{
    return std::max(1, int(place.bottom - place.top) / row_height());
}

void CFloThumbList::Click(const EventRecord& event, const RECT& place, const std::function<void()>& redraw)
{
    canvas* const document = current_document();
    if (!document || !document->GetView())
        return;
    std::vector<LayerRow> rows = all_rows(*document);
    const int pressed = row_at(*document, event.where.v, place);
    const bool is_current = pressed < int(rows.size()) && rows[size_t(pressed)].item == document->current_layer;
    const bool on_eye = event.where.h < place.left + scaled(eye_width);
    if ((!is_current || event.modifiers & (shiftKey | cmdKey)) && !on_eye) {
        if (!CommandScope::Settle())
            return;
        rows = all_rows(*document);
    }
    if (pressed >= int(rows.size())) {
        if (!(event.modifiers & shiftKey))
            clear_current_layer(document, true);
        return;
    }
    const LayerRow& row = rows[size_t(pressed)];
    const int top = place.top + (pressed - document->first_visible_layer_row) * row_height();
    const Cells cells = CellsOf(row, {place.left, top, place.right, top + row_height()});
    if (const auto mode = selection_mode_of(event.modifiers);
        mode && !on_eye && select_layer_content(document, row.item, *mode))
        return;
    if (on_eye) {
        DragEyes(*document, rows, pressed, place);
        return;
    }
    const bool acted = PressCell(*document, row, event, cells);
    redraw();
    const bool is_second = IsSecondClick(event, *row.item);
    if (acted)
        return;
    if (is_second) {
        if (row.item->type == CruiserType::Shape)
            shape_attributes_command();
        else if (row.item->type != CruiserType::Text) // has its tool
            edit_layer_attributes(*document, *row.item);
        return;
    }
    if (!row.item->is_canvas && !(event.modifiers & shiftKey) && current_tool_kind() != ToolKind::Transform)
        DragLayer(*document, row, event.where, place, redraw);
}

bool CFloThumbList::IsSecondClick(const EventRecord& event, const cruiser& item)
{
    constexpr int near = 3;
    const EventRecord before = std::exchange(last_click, event);
    const cruiser* const item_before = std::exchange(last_item, &item);
    return item_before == &item && !item.is_canvas && event.when - before.when < GetDblTime() &&
           std::abs(event.where.h - before.where.h) < near && std::abs(event.where.v - before.where.v) < near;
}

// A press on an eye, drawn over others, gives them all the state that the first one gets.
void CFloThumbList::DragEyes(canvas& document, const std::vector<LayerRow>& rows, int pressed, const RECT& place)
{
    const bool shown = rows[size_t(pressed)].item->IsHidden();
    Point mouse;
    GetMouse(&mouse);
    int first = pressed, last = pressed;
    const auto show_rows = [&] {
        for (int i = first; i <= last; ++i)
            if (cruiser& item = *rows[size_t(i)].item; item.IsHidden() == shown) {
                show_layer(document, item, shown);
                record_layer_list_attributes(document, item);
            }
        RedrawObjects(layer_list_object, true);
    };
    show_rows();
    while (follow_mouse(mouse)) {
        const int v = std::clamp(int(mouse.v), int(place.top), int(place.bottom) - 1);
        const int at = std::clamp(row_at(document, v, place), 0, int(rows.size()) - 1);
        if (at >= first && at <= last)
            continue;
        first = std::min(first, at);
        last = std::max(last, at);
        show_rows();
    }
}

bool CFloThumbList::PressCell(canvas& document, const LayerRow& row, const EventRecord& event, const Cells& cells)
{
    cruiser& item = *row.item;
    const POINT point = {event.where.h, event.where.v};
    if (item.is_canvas) {
        unselect_all_layers(&document);
        clear_current_layer(&document, true);
    } else if (can_be_locked(item) && contains(cells.lock, point)) {
        lock_layer(document, item, !(item.flags & cruiser_flag::locked));
        record_layer_list_attributes(document, item);
        update_layer_controls(false);
        return true;
    } else if (item.type == CruiserType::Group && contains(cells.thumbnail, point)) {
        open_group(document, item, !item.open);
        record_layer_list_attributes(document, item);
        SelectRow(document, item, false); // what was selected may have lost its row
        return true;
    } else {
        SelectRow(document, item, event.modifiers & shiftKey);
        if (item.layer_mask && (contains(cells.mask, point) || contains(cells.thumbnail, point))) {
            const bool wants_mask = contains(cells.mask, point);
            if (channel_item* const target =
                    find_channel_item(wants_mask ? ChannelKind::LayerMask : ChannelKind::Composite, 1))
                select_channel_item(&document, target);
        }
    }
    return false;
}

void CFloThumbList::SelectRow(canvas& document, cruiser& item, bool extends)
{
    if (!extends && document.current_layer == &item && selected_rows(document) == 1)
        return;
    if (!extends && item.selected) { // alone, from now on
        unselect_all_layers(&document);
        item.selected = true;
    }
    select_layer(&document, &item, true, extends, true);
    record_layer_choice(document, document.current_layer);
    const cruiser* const current = document.current_layer;
    if (current && current->type == CruiserType::Text && current_tool_kind() == ToolKind::LayerAdjuster &&
        !layer_indicators_shown())
        toggle_layer_indicators(); // where there is something to take hold of
}

std::wstring CFloThumbList::HelpTextAt(Point point, const RECT& place) const
{
    canvas* const document = current_document();
    const std::vector<LayerRow> rows = document ? all_rows(*document) : std::vector<LayerRow>();
    const size_t row = document ? size_t(row_at(*document, point.v, place)) : 0;
    return row < rows.size() ? name_of(*rows[row].item) : std::wstring();
}

int16_t CFloThumbList::CursorAt(Point point, const RECT& place) const
{
    constexpr int16_t replaces = 407, adds = 408, subtracts = 409, intersects = 410;
    const std::optional<SelectionMode> mode = selection_mode_of(current_key_modifiers());
    if (!mode || !current_document() || point.h < place.left + scaled(eye_width))
        return cursor_arrow;
    switch (*mode) {
    case SelectionMode::Add:
        return adds;
    case SelectionMode::Subtract:
        return subtracts;
    case SelectionMode::Intersect:
        return intersects;
    default:
        return replaces;
    }
}

bool CFloThumbList::OpenMenu(Point point, const RECT& place, const std::function<void()>& redraw)
{
    constexpr const char* layer_menu[] = {"MenuLayers|Layer_Attributes",
                                          nullptr,
                                          "MenuLayers|Duplicate_Layer",
                                          "MenuLayers|Delete_Layer",
                                          "MenuLayers|Convert_To_Default_Layer",
                                          "MenuLayers|Revert_to_Original",
                                          nullptr,
                                          "MenuSelect|Select_Layer_Content"};
    constexpr const char* mask_menu[] = {"MenuLayers|Enable_Layer_Mask", "MenuLayers|Delete_Layer_Mask",
                                         "MenuLayers|Apply_Layer_Mask"};
    canvas* const document = current_document();
    if (!document || !CommandScope::Settle())
        return false;
    const std::vector<LayerRow> rows = listed_layers(*document);
    const int pressed = row_at(*document, point.v, place);
    if (pressed >= int(rows.size()))
        return false;
    const LayerRow& row = rows[size_t(pressed)];
    const int top = place.top + (pressed - document->first_visible_layer_row) * row_height();
    const Cells cells = CellsOf(row, {place.left, top, place.right, top + row_height()});
    if (!row.item->selected) // the commands are about those that are
        SelectRow(*document, *row.item, false);
    redraw();
    const bool on_mask = row.item->layer_mask && contains(cells.mask, {point.h, point.v});
    run_list_menu(on_mask ? std::span<const char* const>(mask_menu) : layer_menu, point);
    return true;
}

void CFloThumbList::DragLayer(canvas& document, const LayerRow& dragged, Point pressed, const RECT& place,
                              const std::function<void()>& redraw)
{
    const int least_distance = scaled(4);
    Point mouse = pressed;
    while (follow_mouse(mouse)) {
        if (drop_row < 0 && std::abs(mouse.v - pressed.v) < least_distance)
            continue;
        const std::vector<LayerRow> rows = listed_layers(document);
        if (mouse.v < place.top || mouse.v >= place.bottom)
            Scroll(mouse.v < place.top ? -1 : 1, place);
        const int v = std::clamp(int(mouse.v), int(place.top), int(place.bottom));
        drop_row = std::clamp(row_at(document, v + row_height() / 2, place), 0, int(rows.size()));
        redraw();
    }
    const int row = std::exchange(drop_row, -1);
    if (row < 0)
        return;
    const std::vector<LayerRow> rows = listed_layers(document);
    move_layer_above(document, *dragged.item, row < int(rows.size()) ? rows[size_t(row)].item : nullptr);
    redraw();
}
