#include "tavolin/framework/palettes/brush_favourites.h"

#include "platform/drawing/context.h"
#include "platform/drawing/theme.h"
#include "platform/windows/controls.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/window.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/brushes/brush_images.h"
#include "tavolin/framework/core/attribute_numbers.h"
#include "tavolin/framework/palettes/brush_drag.h"
#include "tavolin/upcalls/current_tool.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace Framework
{

namespace
{

constexpr uint32_t quiet_ground = 0xFFE2E2E2, open_ground = 0xFFFEFEFE, outline = 0xFFB4B4B4;

BLTrackerBuddy& recent_brushes()
{
    return *get_tracker_buddy("main");
}

BLTrackerBuddy& favourite_brushes()
{
    return *get_tracker_buddy("favorites");
}

// At once: they are the painter's choice, however the program ends.
void keep_favourites()
{
    favourite_brushes().WriteTrackerList();
}

} // namespace

Brush_MRU::Brush_MRU(Object* parent) : WindowElement(parent) {}

Brush_MRU::~Brush_MRU()
{
    m_drop_area.Revoke();
    if (IsWindow(m_tips))
        DestroyWindow(m_tips);
}

void Brush_MRU::LoadAttributes(AttributeMap& attributes)
{
    WindowElement::LoadAttributes(attributes);
    m_inset_x = scaled_number(attributes["x-button-inset"], 5);
    m_inset_y = scaled_number(attributes["y-button-inset"], 10);
    m_offset_y = scaled_number(attributes["y-button-offset"], 5);
}

void Brush_MRU::BindDataSource()
{
    MakeChildWindow(L"Static", WS_VISIBLE | SS_NOTIFY, WS_EX_NOPARENTNOTIFY);
    if (GetWindow())
        m_drop_area.SetTarget(this);
    const auto refresh = [this](auto*) {
        RenewTips();
        Invalidate();
    };
    recent_brushes(); // makes both sources, if nobody has yet
    m_recent_changes.Bind("brush-tracker-source", refresh);
    m_favourite_changes.Bind("brush-favorites-source", refresh);
}

void Brush_MRU::HandleNotification(const std::string& name, NotificationMap& arguments)
{
    if (name == "drawer-toggle" && !arguments[name].empty())
        m_drawer_open = arguments[name] == "open";
    if (name == "drawer-drag" && !arguments[name].empty())
        m_dragging = arguments[name] == "start";
    if (name == "drawer-toggle" || name == "drawer-drag")
        Invalidate();
    WindowElement::HandleNotification(name, arguments);
}

// --- Where everything stands

int32_t Brush_MRU::GetButtonSize() const
{
    return std::max(GetBounds().width - 2 * m_inset_x, 1);
}

int Brush_MRU::GetRowCount() const
{
    return std::max((GetBounds().height - 2 * m_inset_y - m_offset_y) / (m_offset_y + GetButtonSize()) - 1, 0);
}

Brush_MRU::Rows Brush_MRU::GetRows()
{
    const int rows = GetRowCount(), most = std::max(rows - 1, 0), favourites = int(favourite_brushes().Count());
    const int held = std::min(favourites + m_dragging_out, most); // what is dragged out keeps its row meanwhile
    return {std::min(int(recent_brushes().Count()), rows - held), std::min(favourites, most)};
}

int32_t Brush_MRU::GetFavoritesHeight()
{
    const int favourites = std::min(GetRows().favourites + m_dragging_out, std::max(GetRowCount() - 1, 0));
    return m_inset_y + GetButtonSize() - 1 +
           (favourites ? m_offset_y + favourites * (GetButtonSize() + m_offset_y) : 0);
}

bool Brush_MRU::IsPointInFavorites(POINT point)
{
    const Utility::Bounds place = GetBounds();
    const int32_t button = m_dragging_out ? GetButtonSize() + m_offset_y : 0; // it takes them away meanwhile
    return point.x > 0 && point.x < place.width && point.y > place.height - GetFavoritesHeight() &&
           point.y < place.height - button;
}

int Brush_MRU::FavoriteSlotAt(POINT point)
{
    const int slot = (point.y + GetFavoritesHeight() - GetBounds().height) / (GetButtonSize() + m_offset_y);
    return std::clamp(slot, 0, std::max(GetRows().favourites, 0));
}

RECT Brush_MRU::PlaceOf(const Cell& cell)
{
    const int32_t size = GetButtonSize(), step = size + m_offset_y, bottom = GetBounds().height - m_offset_y;
    int32_t top = bottom - size;
    if (cell.part == Part::Recent)
        top = m_inset_y + (cell.index - 1) * step;
    else if (cell.part == Part::Favourite)
        top -= (GetRows().favourites - cell.index + 1) * step;
    return {m_inset_x, top, m_inset_x + size, top + size};
}

Brush_MRU::Cell Brush_MRU::CellAt(POINT point)
{
    const Rows rows = GetRows();
    for (const auto& [part, count] :
         {std::pair(Part::Recent, rows.recent), {Part::Favourite, rows.favourites}, {Part::Add, 1}})
        for (int index = 1; index <= count; ++index)
            if (contains(PlaceOf({part, index}), point))
                return {part, index};
    return {};
}

BLTrackerItem* Brush_MRU::ItemOf(const Cell& cell)
{
    return cell.part == Part::Recent      ? recent_brushes().Item(cell.index)
           : cell.part == Part::Favourite ? favourite_brushes().Item(cell.index)
                                          : nullptr;
}

// --- Clicks and drags

void Brush_MRU::Click(const Cell& cell)
{
    if (cell.part == Part::Add) {
        favourite_brushes().AddCurrent();
        return keep_favourites();
    }
    BLTrackerBuddy& list = cell.part == Part::Recent ? recent_brushes() : favourite_brushes();
    if (!list.Select(cell.index))
        return;
    recent_brushes().AddCurrent();
    take_up_brush();
}

// It goes, unless it is dropped among the favourites again.
void Brush_MRU::DragOut(const Cell& cell)
{
    const BLTrackerItem* const item = favourite_brushes().Item(cell.index);
    if (!item)
        return;
    const BLTrackerItem dragged = *item;
    favourite_brushes().Remove(cell.index);
    m_dragging_out = true;
    drag_brush(dragged, DROPEFFECT_MOVE);
    m_dragging_out = false;
    RenewTips();
    MarkSlot({});
    keep_favourites();
}

bool Brush_MRU::HandleMessage(HWND window, UINT message, WPARAM, LPARAM l, LRESULT& result)
{
    const POINT place = message_point(l);
    const bool stays = m_pressed_at && still_clicks(place.x - m_pressed_at->x, place.y - m_pressed_at->y);
    result = 0;
    switch (message) {
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
        m_pressed = CellAt(place);
        m_pressed_at = place;
        SetCapture(window);
        Invalidate();
        return true;
    case WM_LBUTTONUP: {
        const Cell pressed = std::exchange(m_pressed, {});
        if (std::exchange(m_pressed_at, {}))
            ReleaseCapture();
        Invalidate();
        if (pressed.part != Part::None && (stays || pressed == CellAt(place)))
            Click(pressed);
        return true;
    }
    case WM_MOUSEMOVE:
        if (m_pressed_at && m_pressed.part == Part::Favourite && !stays) {
            const Cell dragged = m_pressed;
            ReleaseCapture();
            DragOut(dragged);
            return true;
        }
        if (std::exchange(m_hot, CellAt(place)) != CellAt(place))
            Invalidate();
        TrackMouseEvent(window, TME_LEAVE);
        return true;
    case WM_CAPTURECHANGED:
        m_pressed = {};
        m_pressed_at.reset();
        Invalidate();
        return false;
    case WM_MOUSELEAVE:
        m_hot = {};
        Invalidate();
        return true;
    case WM_SIZE:
        RenewTips();
        return false;
    default:
        return PaintOnDemand(window, message, result);
    }
}

// --- Drops

std::unique_ptr<DragDrop::IData> Brush_MRU::CreateData()
{
    return std::make_unique<BrushDragData>();
}

bool Brush_MRU::CanAccept(const DragDrop::IData& data)
{
    const auto* const brush = dynamic_cast<const BrushDragData*>(&data);
    return brush && !favourite_brushes().Contains(brush->GetItem());
}

void Brush_MRU::MarkSlot(std::optional<int> slot)
{
    if (std::exchange(m_slot, slot) != slot)
        Invalidate();
}

bool Brush_MRU::DragOver(POINT client_point)
{
    const bool accepts = IsPointInFavorites(client_point);
    MarkSlot(accepts ? std::optional(FavoriteSlotAt(client_point)) : std::nullopt);
    return accepts;
}

void Brush_MRU::Drop(POINT client_point, const DragDrop::IData& data)
{
    MarkSlot({});
    if (const auto* const brush = dynamic_cast<const BrushDragData*>(&data); brush && IsPointInFavorites(client_point))
        favourite_brushes().Insert(brush->GetItem(), FavoriteSlotAt(client_point) + 1);
    keep_favourites();
}

// --- Its look

void Brush_MRU::RenewTips()
{
    if (IsWindow(m_tips))
        DestroyWindow(m_tips);
    const HWND window = GetWindow();
    if (!window)
        return;
    m_tips = CreateWindowExW(WS_EX_TOPMOST, L"tooltips_class32", L"", WS_POPUP | TTS_NOPREFIX, 0, 0, 0, 0, window, 0,
                             nullptr, nullptr);
    const Rows rows = GetRows();
    uintptr_t id = 0;
    const auto add = [&](const Cell& cell, const std::wstring& text) {
        TOOLINFO tool;
        tool.flags = TTF_SUBCLASS;
        tool.window = window;
        tool.id = ++id;
        tool.place = PlaceOf(cell);
        tool.text = text.c_str();
        SendMessage(m_tips, TTM_ADDTOOLW, 0, LPARAM(&tool));
    };
    for (const auto& [part, count] : {std::pair(Part::Recent, rows.recent), {Part::Favourite, rows.favourites}})
        for (int index = 1; index <= count; ++index)
            add({part, index}, utf8_to_w(ItemOf({part, index})->label));
    add({Part::Add, 1}, StringTable::Instance().Lookup(L"General", L"Favorites Tooltip"));
}

void Brush_MRU::DrawPanel(Graphics& graphics, const RECT& place, uint32_t colour, bool marked)
{
    const auto inset = float(theme::scaled(1)) / 2;
    const Path panel = Path().RoundRectangle({float(place.left) + inset, float(place.top) + inset,
                                              float(place.right - place.left) - 2 * inset,
                                              float(place.bottom - place.top) - 2 * inset},
                                             float(theme::scaled(8)));
    graphics.FillPath(panel, colour);
    graphics.StrokePath(
        panel,
        {.colour = marked ? theme::accent : outline, .width = float(theme::scaled(marked ? 2 : 1)), .dashes = {}});
}

void Brush_MRU::DrawCell(Graphics& graphics, const Cell& cell)
{
    const RECT place = PlaceOf(cell);
    const int inset = theme::scaled(2);
    if (cell == m_pressed || cell == m_hot)
        graphics.FillRect(place, cell == m_pressed ? theme::accent : theme::button_hot);
    const RECT inside = {place.left + inset, place.top + inset, place.right - inset, place.bottom - inset};
    if (cell.part == Part::Add) {
        const auto x = float(inside.left + inside.right) / 2, y = float(inside.top + inside.bottom) / 2;
        const auto arm = float(theme::scaled(6));
        const Stroke pen = {.colour = theme::text, .width = float(theme::scaled(2)), .round = true, .dashes = {}};
        graphics.Line(x - arm, y, x + arm, y, pen);
        if (!m_dragging_out) // it takes them away
            graphics.Line(x, y - arm, x, y + arm, pen);
        return;
    }
    const auto dab = brush_picture(variant_preview(ItemOf(cell)->brush, VariantFile::DabPreview));
    if (dab)
        graphics.DrawBitmap(*dab,
                            {float(inside.left), float(inside.top), float(inside.right - inside.left),
                             float(inside.bottom - inside.top)},
                            {0, 0, float(dab->Width()), float(dab->Height())});
}

void Brush_MRU::Paint(Graphics& graphics)
{
    const Utility::Bounds area = GetBounds();
    const int32_t favourites = GetFavoritesHeight();
    const int32_t split = area.height - favourites - theme::scaled(1);
    graphics.FillRect({0, 0, area.width, area.height}, theme::face);
    DrawPanel(graphics, {0, 0, area.width, split - m_offset_y}, quiet_ground, false);
    DrawPanel(graphics, {0, split, area.width, area.height}, m_drawer_open ? open_ground : quiet_ground, m_dragging);
    const Rows rows = GetRows();
    for (int index = 1; index <= rows.recent; ++index)
        DrawCell(graphics, {Part::Recent, index});
    for (int index = 1; index <= rows.favourites; ++index)
        DrawCell(graphics, {Part::Favourite, index});
    DrawCell(graphics, {Part::Add, 1});
    if (m_slot) { // where a drop would go
        const RECT below = PlaceOf({Part::Favourite, *m_slot + 1});
        const int y = below.top - (m_offset_y + 1) / 2;
        graphics.FillRect({below.left, y - theme::scaled(1), below.right, y + theme::scaled(1)}, theme::accent);
    }
}

} // namespace Framework
