#include "tavolin/palettes/layer_list.h"

#include "platform/drawing/control_parts.h"
#include "platform/screen/region.h"
#include "platform/toolbox/events.h"
#include "platform/windows/window.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/layer.h"
#include "tavolin/interface/list_menu.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/layers/layer_attributes.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_rows.h"
#include "tavolin/layers/layer_script.h"
#include "tavolin/masks/channel_commands.h"
#include "tavolin/palettes/layer_row_view.h"
#include "tavolin/plugins/host/plugin_commands.h"
#include "tavolin/selection/content_selection.h"
#include "tavolin/shapes/point_selection.h"
#include "tavolin/shapes/shape_attributes.h"
#include "tavolin/upcalls/command_scope.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/scripted_work.h"
#include "tavolin/views/document_overlays.h"

#include <algorithm>
#include <optional>

namespace
{

// The document stands below its layers as a row of its own.
std::vector<LayerRow> all_rows(canvas& document)
{
    std::vector<LayerRow> rows = listed_layers(document);
    rows.push_back({&document, 1});
    return rows;
}

int row_at(const canvas& document, int v, const RECT& place)
{
    return document.first_visible_layer_row + (v - place.top) / layer_row_height();
}

int selected_rows(canvas& document)
{
    const std::vector<LayerRow> rows = listed_layers(document);
    return int(std::ranges::count_if(rows, [](const LayerRow& row) { return row.item->selected; }));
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

RECT place_of_row(const canvas& document, int index, const RECT& list)
{
    const int top = list.top + (index - document.first_visible_layer_row) * layer_row_height();
    return {list.left, top, list.right, top + layer_row_height()};
}

} // namespace

void CFloThumbList::KeepInRange(canvas& document, int rows, const RECT& place)
{
    const int seen = RowsIn(place), last = std::max(0, rows - seen);
    int first = document.first_visible_layer_row;
    if (std::exchange(m_last_current[&document], document.current_layer) != document.current_layer && !m_is_pressed) {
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
        for (int i = document->first_visible_layer_row; i < int(rows.size()); ++i) {
            const RECT row = place_of_row(*document, i, place);
            if (row.top >= place.bottom)
                break;
            draw_layer_row(graphics, *document, rows[size_t(i)], row);
        }
        DrawDropLine(graphics, *document, place);
    }
    graphics.FrameRect(place, theme::border);
}

void CFloThumbList::DrawDropLine(Graphics& graphics, const canvas& document, const RECT& list) const
{
    if (m_drop_row < 0)
        return;
    const int v = list.top + (m_drop_row - document.first_visible_layer_row) * layer_row_height(),
              half = theme::scaled(1);
    graphics.FillRect({list.left, v - half, list.right, v + half}, theme::accent);
}

void CFloThumbList::Scroll(int rows, const RECT&)
{
    if (canvas* const document = current_document()) // drawing keeps it in range
        document->first_visible_layer_row = int16_t(document->first_visible_layer_row + rows);
    RedrawObjects(objects::layer_list, true); // the scroll bar, too
}

int CFloThumbList::RowsIn(const RECT& place)
{
    return std::max(1, int(place.bottom - place.top) / layer_row_height());
}

void CFloThumbList::Click(const EventRecord& event, const RECT& place, const std::function<void()>& redraw)
{
    canvas* const document = current_document();
    if (!document || !document->GetView())
        return;
    std::vector<LayerRow> rows = all_rows(*document);
    const int pressed = row_at(*document, event.where.v, place);
    const bool is_current = pressed < int(rows.size()) && rows[size_t(pressed)].item == document->current_layer;
    const bool on_eye = lies_on_layer_eyes(event.where.h, place);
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
    const LayerRowCells cells = layer_row_cells(*document, row, place_of_row(*document, pressed, place));
    if (const auto mode = selection_mode_of(event.modifiers);
        mode && !on_eye && select_layer_content(document, row.item, *mode))
        return;
    if (on_eye) {
        DragEyes(*document, rows, event, place);
        return;
    }
    m_is_pressed = true;
    if (event.message != kTipBounced) // else it goes on with what the first touch did
        m_acted = PressCell(*document, row, event, cells);
    redraw();
    m_is_pressed = false;
    const bool extends = event.modifiers & shiftKey;
    const bool is_second = !extends && IsSecondClick(event, *row.item);
    if (m_acted)
        return;
    if (is_second) {
        if (row.item->type == CruiserType::Shape)
            shape_attributes_command();
        else if (row.item->type == CruiserType::PlugIn)
            layer_options_command();
        else if (row.item->type != CruiserType::Text) // has its tool
            edit_layer_attributes(*document, *row.item);
        return;
    }
    if (!row.item->is_canvas && !extends && current_tool_kind() != ToolKind::Transform)
        DragLayer(*document, row, event.where, place, redraw);
}

bool CFloThumbList::IsSecondClick(const EventRecord& event, const cruiser& item)
{
    const EventRecord before = std::exchange(m_last_click, event);
    const cruiser* const item_before = std::exchange(m_last_item, &item);
    return item_before == &item && !item.is_canvas && is_double_click(before, event);
}

// A press on an eye, drawn over others, gives them all the state that the first one gets.
void CFloThumbList::DragEyes(canvas& document, const std::vector<LayerRow>& rows, const EventRecord& event,
                             const RECT& place)
{
    const int pressed = row_at(document, event.where.v, place);
    const bool shown = rows[size_t(pressed)].item->IsHidden() != (event.message == kTipBounced);
    Point mouse;
    GetMouse(&mouse);
    int first = pressed, last = pressed;
    const auto show_rows = [&] {
        for (int i = first; i <= last; ++i)
            if (cruiser& item = *rows[size_t(i)].item; item.IsHidden() == shown) {
                show_layer(document, item, shown);
                record_layer_list_attributes(document, item);
            }
        RedrawObjects(objects::layer_list, true);
    };
    show_rows();
    while (follow_mouse(mouse)) {
        const int v = std::clamp(int(mouse.v), int(place.top), int(place.bottom) - 1);
        const int at = std::clamp(row_at(document, v, place), 0, int(rows.size()) - 1);
        if ((at >= first && at <= last) || (first == last && still_clicks(0, mouse.v - event.where.v)))
            continue;
        first = std::min(first, at);
        last = std::max(last, at);
        show_rows();
    }
}

bool CFloThumbList::PressCell(canvas& document, const LayerRow& row, const EventRecord& event,
                              const LayerRowCells& cells)
{
    cruiser& item = *row.item;
    const POINT point = {event.where.h, event.where.v};
    if (item.is_canvas && event.modifiers & shiftKey)
        return true; // adds nothing, and takes nothing away
    if (item.is_canvas) {
        unselect_all_layers(&document);
        clear_current_layer(&document, true);
    } else if (shows_lock(item) && contains(cells.lock, point)) {
        lock_layer(document, item, !(item.flags & cruiser_flag::locked));
        record_layer_list_attributes(document, item);
        return true;
    } else if (item.type == CruiserType::Group && contains(cells.picture, point)) {
        open_group(document, item, !item.open);
        record_layer_list_attributes(document, item);
        SelectRow(document, item, false); // what was selected may have lost its row
        return true;
    } else {
        SelectRow(document, item, event.modifiers & shiftKey);
    }
    if (item.layer_mask && contains(cells.mask, point))
        paint_channel_item(document, find_channel_item(document, ChannelKind::LayerMask, 1));
    else if (contains(cells.picture, point))
        paint_channel_item(document, find_channel_item(document, ChannelKind::Composite, 1));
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
    choose_layer(&document, &item, extends);
    select_points_with_layer(document, item);
    record_chosen_layers(document);
    const cruiser* const current = document.current_layer;
    if (current && current->type == CruiserType::Text && current_tool_kind() == ToolKind::LayerAdjuster &&
        !layer_indicators_shown())
        toggle_layer_indicators(); // where there is something to take hold of
}

std::wstring CFloThumbList::HelpTextAt(Point point, const RECT& place) const
{
    canvas* const document = current_document();
    const std::vector<LayerRow> rows = document ? all_rows(*document) : std::vector<LayerRow>();
    const int row = document ? row_at(*document, point.v, place) : 0;
    if (row >= int(rows.size()))
        return {};
    return cut_layer_row_name(*document, rows[size_t(row)], place_of_row(*document, row, place));
}

int16_t CFloThumbList::CursorAt(Point point, const RECT& place) const
{
    constexpr int16_t replaces = 407, adds = 408, subtracts = 409, intersects = 410;
    const std::optional<SelectionMode> mode = selection_mode_of(current_modifiers());
    if (!mode || !current_document() || lies_on_layer_eyes(point.h, place))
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
    constexpr const char* mask_menu[] = {"MenuLayers|Load_Layer_Mask", nullptr, "MenuLayers|Enable_Layer_Mask",
                                         "MenuLayers|Delete_Layer_Mask", "MenuLayers|Apply_Layer_Mask"};
    canvas* const document = current_document();
    if (!document || !CommandScope::Settle())
        return false;
    const std::vector<LayerRow> rows = listed_layers(*document);
    const int pressed = row_at(*document, point.v, place);
    if (pressed >= int(rows.size()))
        return false;
    const LayerRow& row = rows[size_t(pressed)];
    const LayerRowCells cells = layer_row_cells(*document, row, place_of_row(*document, pressed, place));
    m_is_pressed = true;
    if (!row.item->selected) // the commands are about those that are
        SelectRow(*document, *row.item, false);
    redraw();
    m_is_pressed = false;
    const bool on_mask = row.item->layer_mask && contains(cells.mask, {point.h, point.v});
    run_list_menu(on_mask ? std::span<const char* const>(mask_menu) : layer_menu, point);
    return true;
}

void CFloThumbList::DragLayer(canvas& document, const LayerRow& dragged, Point pressed, const RECT& place,
                              const std::function<void()>& redraw)
{
    constexpr uint32_t ticks_a_row = 6; // while the mouse stands beyond the list
    Point mouse = pressed;
    const auto is_outside = [&] { return mouse.v < place.top || mouse.v >= place.bottom; };
    while (follow_mouse(mouse, is_outside() ? TickCount() + ticks_a_row : UINT32_MAX)) {
        if (m_drop_row < 0 && still_clicks(0, mouse.v - pressed.v))
            continue;
        const std::vector<LayerRow> rows = listed_layers(document);
        if (is_outside())
            Scroll(mouse.v < place.top ? -1 : 1, place);
        const int v = std::clamp(int(mouse.v), int(place.top), int(place.bottom));
        const int own = listed_row_index(document, dragged.item), half = layer_row_height() / 2;
        m_drop_row = row_at(document, v, place) == own // it stays, also as the last one of its group
                         ? own
                         : std::clamp(row_at(document, v + half, place), 0, int(rows.size()));
        redraw();
    }
    const int row = std::exchange(m_drop_row, -1);
    if (row < 0)
        return;
    const std::vector<LayerRow> rows = listed_layers(document);
    move_layer_above(document, *dragged.item, row < int(rows.size()) ? rows[size_t(row)].item : nullptr);
    redraw();
}
