#include "platform/toolbox/lists.h"
#include "platform/drawing/control_parts.h"
#include "platform/toolbox/control_tracking.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/port_graphics.h"
#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/regions.h"
#include "platform/toolbox/text.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <cwctype>
#include <map>
#include <vector>

struct ListCell {
    std::vector<uint8_t> data;
    bool selected = false;
};

struct ListCells {
    std::vector<std::vector<ListCell>> rows;
};

namespace
{
std::map<int16_t, ListProc>& definitions()
{
    static std::map<int16_t, ListProc> procedures;
    return procedures;
}

int columns(const ListRec& list)
{
    return list.dataBounds.right - list.dataBounds.left;
}

int rows(const ListRec& list)
{
    return list.dataBounds.bottom - list.dataBounds.top;
}

std::vector<ListHandle>& all_lists()
{
    static std::vector<ListHandle> lists;
    return lists;
}

ListCell* cell_at(const ListRec& list, Point cell)
{
    const int row = cell.v - list.dataBounds.top, column = cell.h - list.dataBounds.left;
    const bool exists = row >= 0 && row < rows(list) && column >= 0 && column < columns(list);
    return exists ? &list.cells->rows[size_t(row)][size_t(column)] : nullptr;
}

Rect cell_rect(const ListRec& list, Point cell)
{
    const int top = list.rView.top + (cell.v - list.visible.top) * list.cellSize.v;
    const int left = list.rView.left + (cell.h - list.visible.left) * list.cellSize.h;
    return toolbox_rect({left, top, left + list.cellSize.h, top + list.cellSize.v});
}

// The cell below a point, whether there is one or not.
Point cell_below(const ListRec& list, Point point)
{
    const auto along = [](int at, int size) { return at >= 0 ? at / size : -1 - (-1 - at) / size; };
    return {int16_t(list.visible.top + along(point.v - list.rView.top, list.cellSize.v)),
            int16_t(list.visible.left + along(point.h - list.rView.left, list.cellSize.h))};
}

int visible_rows(const ListRec& list)
{
    return std::max(1, (list.rView.bottom - list.rView.top) / list.cellSize.v);
}

void set_visible(ListRec& list, int top, int left)
{
    const int last = std::max<int>(list.dataBounds.bottom - visible_rows(list), list.dataBounds.top);
    list.visible.top = int16_t(std::clamp<int>(top, list.dataBounds.top, last));
    list.visible.left =
        int16_t(std::clamp<int>(left, list.dataBounds.left, std::max<int>(list.dataBounds.right - 1, 0)));
    list.visible.bottom = int16_t(list.visible.top + visible_rows(list));
    const int across = std::max(1, (list.rView.right - list.rView.left) / list.cellSize.h);
    list.visible.right = int16_t(list.visible.left + across);
}

// Drawing

// The list's port is current and its view is the clip, until the end of a block.
class ListPort
{
public:
    explicit ListPort(const ListRec& list) : m_current(list.port), m_kept(NewRgn())
    {
        GetClip(m_kept);
        const RgnHandle view = NewRgn();
        RectRgn(view, &list.rView);
        SectRgn(m_kept, view, view);
        SetClip(view);
        DisposeRgn(view);
    }
    ~ListPort()
    {
        SetClip(m_kept);
        DisposeRgn(m_kept);
    }

private:
    CurrentPort m_current;
    RgnHandle m_kept;
};

void draw_text_cell(const ListRec& list, const ListCell& cell, const Rect& rect)
{
    PortGraphics graphics(*list.port);
    graphics.FillRect(native_rect(rect), theme::field);
    const std::wstring text = bytes_to_wide({reinterpret_cast<const char*>(cell.data.data()), cell.data.size()});
    const bool lit = cell.selected && !(cell.data.empty() && list.selFlags & lNoNilHilite);
    if (lit && !list.lActive)
        graphics.FillRect(native_rect(rect), theme::button_pressed);
    draw_item(graphics, native_rect(rect), text, {}, lit && list.lActive, false);
}

void call_definition(ListHandle handle, int16_t message, const ListCell& cell, const Rect& rect)
{
    const auto found = definitions().find((*handle)->definition);
    if (found != definitions().end() && found->second)
        found->second(message, cell.selected, &rect, cell.data.data(), int16_t(cell.data.size()), handle);
    else
        draw_text_cell(**handle, cell, rect);
}

bool on_view(const ListRec& list, Point cell)
{
    return !is_empty(intersection(native_rect(cell_rect(list, cell)), native_rect(list.rView)));
}

void draw_all(ListHandle handle)
{
    ListRec& list = **handle;
    if (!list.drawIt)
        return;
    const ListPort port(list);
    PortGraphics(*list.port).FillRect(native_rect(list.rView), theme::field);
    for (int16_t row = list.visible.top; row <= list.visible.bottom; ++row)
        for (int16_t column = list.visible.left; column <= list.visible.right; ++column)
            if (const ListCell* cell = cell_at(list, {row, column}); cell && on_view(list, {row, column}))
                call_definition(handle, lDrawMsg, *cell, cell_rect(list, {row, column}));
}

void fit_scroll_bar(ListRec& list)
{
    if (!list.vScroll)
        return;
    ControlRecord& bar = **list.vScroll;
    bar.contrlMin = list.dataBounds.top;
    bar.contrlMax = int16_t(std::max<int>(list.dataBounds.bottom - visible_rows(list), list.dataBounds.top));
    bar.contrlPage = int16_t(visible_rows(list));
    bar.contrlValue = list.visible.top;
    if (list.drawIt)
        Draw1Control(list.vScroll);
}

void scroll_to(ListHandle handle, int top, int left)
{
    ListRec& list = **handle;
    const Rect before = list.visible;
    set_visible(list, top, left);
    if (list.visible == before)
        return;
    draw_all(handle);
    fit_scroll_bar(list);
}

void set_selected(ListHandle handle, Point place, bool select)
{
    ListRec& list = **handle;
    ListCell* cell = cell_at(list, place);
    if (!cell || cell->selected == select)
        return;
    cell->selected = select;
    const bool shown = !(cell->data.empty() && list.selFlags & lNoNilHilite);
    if (!list.drawIt || !shown || !on_view(list, place))
        return;
    const ListPort port(list);
    call_definition(handle, lHiliteMsg, *cell, cell_rect(list, place));
}

void select_only(ListHandle handle, Point from, Point to)
{
    const ListRec& list = **handle;
    for (int16_t row = list.dataBounds.top; row < list.dataBounds.bottom; ++row)
        for (int16_t column = list.dataBounds.left; column < list.dataBounds.right; ++column)
            set_selected(handle, {row, column},
                         row >= std::min(from.v, to.v) && row <= std::max(from.v, to.v) &&
                             column >= std::min(from.h, to.h) && column <= std::max(from.h, to.h));
}

void changed_shape(ListHandle handle)
{
    ListRec& list = **handle;
    set_visible(list, list.visible.top, list.visible.left);
    draw_all(handle);
    fit_scroll_bar(list);
}
} // namespace

void SetListDefinition(int16_t id, ListProc draw)
{
    if (draw)
        definitions()[id] = draw;
    else
        definitions().erase(id);
}

// Making and filling

ListHandle LNew(WindowPtr window, const Rect* view, const Rect* cells, Point cell_size, int16_t definition,
                bool scroll_bar)
{
    const auto handle = reinterpret_cast<ListHandle>(NewHandleClear(sizeof(ListRec)));
    if (!handle)
        return nullptr;
    ListRec& list = **handle;
    list.rView = *view;
    list.port = window;
    list.cellSize = {int16_t(cell_size.v > 0 ? cell_size.v : theme::scaled(theme::menu_item_height - 4)),
                     int16_t(cell_size.h > 0 ? cell_size.h : std::max(view->right - view->left, 1))};
    list.definition = definition;
    list.lActive = list.drawIt = true;
    list.lastClick = {-1, -1};
    list.cells = new ListCells;
    list.dataBounds = {cells->top, cells->left, cells->top, cells->right};
    if (scroll_bar) {
        const Rect bar = {view->top, view->right, view->bottom,
                          int16_t(view->right + theme::scaled(theme::scroll_bar_width))};
        list.vScroll = NewControl(window, &bar, nullptr, true, 0, 0, 0, scrollBarProc, 0);
    }
    all_lists().push_back(handle);
    set_visible(list, cells->top, cells->left);
    LAddRow(int16_t(cells->bottom - cells->top), cells->top, handle);
    return handle;
}

void LDispose(ListHandle list)
{
    if (!list)
        return;
    std::erase(all_lists(), list);
    DisposeControl((*list)->vScroll);
    delete (*list)->cells;
    DisposeHandle(plain_handle(list));
}

void LSetDrawingMode(bool draw, ListHandle list)
{
    if (std::exchange((*list)->drawIt, draw) != draw && draw)
        fit_scroll_bar(**list);
}

int16_t LAddRow(int16_t count, int16_t at, ListHandle handle)
{
    ListRec& list = **handle;
    const int row = std::clamp(at - list.dataBounds.top, 0, rows(list));
    if (count > 0) {
        const std::vector<ListCell> empty(size_t(std::max(columns(list), 0)));
        list.cells->rows.insert(list.cells->rows.begin() + row, size_t(count), empty);
        list.dataBounds.bottom = int16_t(list.dataBounds.bottom + count);
        changed_shape(handle);
    }
    return int16_t(list.dataBounds.top + row);
}

void LDelRow(int16_t count, int16_t at, ListHandle handle)
{
    ListRec& list = **handle;
    const int first = count == 0 ? 0 : std::clamp(at - list.dataBounds.top, 0, rows(list));
    const int last = count == 0 ? rows(list) : std::clamp(first + count, first, rows(list));
    list.cells->rows.erase(list.cells->rows.begin() + first, list.cells->rows.begin() + last);
    list.dataBounds.bottom = int16_t(list.dataBounds.bottom - (last - first));
    changed_shape(handle);
}

void LSetCell(const void* data, int16_t size, Point place, ListHandle list)
{
    ListCell* cell = cell_at(**list, place);
    if (!cell || size < 0)
        return;
    const auto* bytes = static_cast<const uint8_t*>(data);
    cell->data.assign(bytes, bytes + size);
    LDraw(place, list);
}

void LGetCell(void* data, int16_t* size, Point place, ListHandle list)
{
    const ListCell* cell = cell_at(**list, place);
    *size = cell ? int16_t(std::min<size_t>(cell->data.size(), size_t(std::max<int16_t>(*size, 0)))) : int16_t(0);
    if (*size > 0)
        std::memcpy(data, cell->data.data(), size_t(*size));
}

void LCellRect(Rect* rect, Point cell, ListHandle list)
{
    *rect = toolbox_rect(intersection(native_rect(cell_rect(**list, cell)), native_rect((*list)->rView)));
}

// Selection

void LSetSelect(bool select, Point cell, ListHandle list)
{
    if (select && (*list)->selFlags & lOnlyOne)
        select_only(list, cell, cell);
    else
        set_selected(list, cell, select);
}

bool LNextCell(bool next_column, bool next_row, Point* cell, ListHandle list)
{
    const Rect& bounds = (*list)->dataBounds;
    Point next = *cell;
    if (next_column)
        ++next.h;
    else if (next_row)
        ++next.v;
    if (next_column && next.h >= bounds.right && next_row)
        next = {int16_t(next.v + 1), bounds.left};
    if (!cell_at(**list, next))
        return false;
    *cell = next;
    return true;
}

bool LGetSelect(bool search_on, Point* cell, ListHandle list)
{
    Point place = *cell;
    const ListCell* found = cell_at(**list, place);
    if (!search_on)
        return found && found->selected;
    while (found && !found->selected)
        found = LNextCell(true, true, &place, list) ? cell_at(**list, place) : nullptr;
    if (found)
        *cell = place;
    return found;
}

namespace
{
void bring_on_view(ListHandle list, Point cell)
{
    const Rect& visible = (*list)->visible;
    const int height = visible.bottom - visible.top, width = visible.right - visible.left;
    const int top = cell.v < visible.top ? cell.v : cell.v >= visible.bottom ? cell.v - height + 1 : visible.top;
    const int left = cell.h < visible.left ? cell.h : cell.h >= visible.right ? cell.h - width + 1 : visible.left;
    scroll_to(list, top, left);
}
} // namespace

void LAutoScroll(ListHandle list)
{
    Point cell = {(*list)->dataBounds.top, (*list)->dataBounds.left};
    if (LGetSelect(true, &cell, list))
        bring_on_view(list, cell);
}

void LScroll(int16_t columns, int16_t rows, ListHandle list)
{
    scroll_to(list, (*list)->visible.top + rows, (*list)->visible.left + columns);
}

bool wheel_list_below(WindowPtr window, Point place, int steps_up)
{
    const auto found = std::ranges::find_if(
        all_lists(), [&](ListHandle list) { return (*list)->port == window && MacPtInRect(place, &(*list)->rView); });
    if (found == all_lists().end())
        return false;
    const int lines = std::max(theme::scaled(3 * theme::menu_item_height) / (**found)->cellSize.v, 1);
    const CurrentPort port(window);
    LScroll(0, int16_t(-steps_up * lines), *found);
    return true;
}

void Qmw_LSetSelFlags(ListHandle list, int16_t flags)
{
    (*list)->selFlags = flags;
}

// Mouse and keys

namespace
{
void click_scroll_bar(ListHandle handle, Point point)
{
    ListRec& list = **handle;
    const ControlRef bar = list.vScroll;
    if (scroll_part(native_rect((*bar)->contrlRect), scroll_state(**bar), {point.h, point.v}) ==
        ScrollBarState::Part::Thumb) {
        track_thumb(bar, point, [&] { scroll_to(handle, (*bar)->contrlValue, list.visible.left); });
        return;
    }
    static ListHandle scrolled; // the action knows only its control
    scrolled = handle;
    TrackControl(bar, point, [](ControlRef, int16_t part) {
        const int page = std::max(visible_rows(**scrolled) - 1, 1);
        const int step = part == inUpButton ? -1 : part == inDownButton ? 1 : part == inPageUp ? -page : page;
        scroll_to(scrolled, (*scrolled)->visible.top + step, (*scrolled)->visible.left);
    });
}

Point nearest_cell(const ListRec& list, Point cell)
{
    return {std::clamp(cell.v, list.dataBounds.top, int16_t(list.dataBounds.bottom - 1)),
            std::clamp(cell.h, list.dataBounds.left, int16_t(list.dataBounds.right - 1))};
}

void drag_selection(ListHandle handle, Point anchor)
{
    Point reached = anchor;
    while (mouse_still_down()) {
        const CurrentPort current((*handle)->port);
        Point mouse;
        GetMouse(&mouse);
        const Point cell = nearest_cell(**handle, cell_below(**handle, mouse));
        if (cell == reached)
            continue;
        reached = cell;
        select_only(handle, anchor, cell);
        bring_on_view(handle, cell);
    }
}
} // namespace

bool LClick(Point point, int16_t modifiers, ListHandle handle)
{
    ListRec& list = **handle;
    if (list.vScroll && MacPtInRect(point, &(*list.vScroll)->contrlRect)) {
        click_scroll_bar(handle, point);
        return false;
    }
    const Point cell = cell_below(list, point);
    const ListCell* hit = MacPtInRect(point, &list.rView) ? cell_at(list, cell) : nullptr;
    const uint32_t now = TickCount();
    const bool twice = hit && cell == list.lastClick && list.clikTime != 0 && now - list.clikTime <= GetDblTime();
    const Point before = std::exchange(list.lastClick, hit ? cell : Point{-1, -1});
    list.clikTime = twice ? 0 : now;
    if (!hit) {
        select_only(handle, {-1, -1}, {-1, -1});
        return false;
    }
    const bool several = !(list.selFlags & lOnlyOne);
    if (several && modifiers & cmdKey) {
        set_selected(handle, cell, !hit->selected);
    } else if (several && modifiers & shiftKey && cell_at(list, before)) {
        select_only(handle, before, cell);
        list.lastClick = before;
    } else {
        select_only(handle, cell, cell);
        if (several && !twice)
            drag_selection(handle, cell);
    }
    return twice;
}

bool LKey(uint8_t character, ListHandle handle)
{
    ListRec& list = **handle;
    if (rows(list) <= 0 || columns(list) <= 0)
        return false;
    Point cell = {list.dataBounds.top, list.dataBounds.left};
    const bool any = LGetSelect(true, &cell, handle);
    const int page = std::max(visible_rows(list) - 1, 1);
    struct Step {
        uint8_t character;
        int rows, columns;
    };
    const Step steps[] = {{kUpArrowCharacter, -1, 0},       {kDownArrowCharacter, 1, 0},
                          {kLeftArrowCharacter, 0, -1},     {kRightArrowCharacter, 0, 1},
                          {kPageUpCharacter, -page, 0},     {kPageDownCharacter, page, 0},
                          {kHomeCharacter, -rows(list), 0}, {kEndCharacter, rows(list), 0}};
    const auto step =
        std::find_if(std::begin(steps), std::end(steps), [&](const Step& row) { return row.character == character; });
    if (step == std::end(steps))
        return false;
    if (any)
        cell = nearest_cell(list, {int16_t(cell.v + step->rows), int16_t(cell.h + step->columns)});
    select_only(handle, cell, cell);
    bring_on_view(handle, cell);
    return true;
}

bool Qmw_LTearOff(ListHandle handle, Point start, Point* end)
{
    constexpr int threshold = 4;
    const ListRec& list = **handle;
    const Rect cell = cell_rect(list, cell_below(list, start));
    const CurrentPort current(list.port);
    PenState pen;
    GetPenState(&pen);
    PenNormal();
    PenMode(patXor);

    // An outline of the cell follows the mouse.
    bool drawn = false;
    Rect outline = cell;
    const auto flip = [&] {
        MacFrameRect(&outline);
        drawn = !drawn;
    };
    *end = start;
    for (bool held = true; held;) { // once more after the release, for its place
        held = mouse_still_down();
        Point mouse;
        GetMouse(&mouse);
        if (mouse == *end || (!drawn && std::abs(mouse.h - start.h) + std::abs(mouse.v - start.v) < threshold))
            continue;
        if (drawn)
            flip();
        *end = mouse;
        outline = cell;
        MacOffsetRect(&outline, int16_t(mouse.h - start.h), int16_t(mouse.v - start.v));
        flip();
    }
    if (drawn)
        flip();
    SetPenState(&pen);
    return !MacPtInRect(*end, &list.rView);
}

// Drawing

void LUpdate(RgnHandle region, ListHandle list)
{
    if (region && !RectInRgn(&(*list)->rView, region) &&
        !((*list)->vScroll && RectInRgn(&(*(*list)->vScroll)->contrlRect, region)))
        return;
    draw_all(list);
    if ((*list)->vScroll)
        Draw1Control((*list)->vScroll);
}

void LDraw(Point place, ListHandle list)
{
    const ListCell* cell = cell_at(**list, place);
    if (!cell || !(*list)->drawIt || !on_view(**list, place))
        return;
    const ListPort port(**list);
    call_definition(list, lDrawMsg, *cell, cell_rect(**list, place));
}

void LActivate(bool activate, ListHandle list)
{
    if (std::exchange((*list)->lActive, activate) == activate)
        return;
    if ((*list)->vScroll)
        HiliteControl((*list)->vScroll, activate ? int16_t(0) : int16_t(kDisabledPart));
    draw_all(list);
}
