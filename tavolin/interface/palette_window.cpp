#include "tavolin/interface/palette_window.h"

#include "platform/drawing/theme.h"
#include "platform/screen/region.h"
#include "platform/toolbox/port_graphics.h"
#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/regions.h"
#include "platform/windows/controls.h"
#include "platform/windows/messages.h"
#include "platform/windows/window.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/windows/window_kinds.h"
#include "tavolin/interface/objects.h"
#include "tavolin/interface/palette_menu.h"
#include "tavolin/interface/slider_item.h"
#include "tavolin/interface/typing_field.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/palettes.h"

#include <algorithm>
#include <ranges>
#include <utility>

struct PaletteWindow::Record : WindowKindRec {
    explicit Record(PaletteWindow& palette) : palette(palette) {}
    PaletteWindow& palette;
    bool shows_former_places = false; // until all is drawn again

    static PaletteWindow& PaletteOf(WindowKindRec& record) { return static_cast<Record&>(record).palette; }

    static void Update(WindowKindRec& record, const EventRecord&)
    {
        PaletteWindow& palette = PaletteOf(record);
        const Rect& all = palette.m_window->portRect;
        palette.Draw({all.left, all.top, all.right, all.bottom});
    }

    static Point OnScreen(Point place)
    {
        LocalToGlobal(&place);
        return place;
    }

    static void Click(WindowKindRec& record, const EventRecord& event)
    {
        close_typing_field(true);
        const bool opens_menu = event.modifiers & controlKey;
        if (!opens_menu && press_palette(record.window->native, OnScreen(event.where)))
            return;
        if (opens_menu) {
            if (PaletteItem* const item = PaletteOf(record).ItemAt(event.where); item && item->OpenMenu(event.where))
                return;
            open_palette_menu(PaletteOf(record).Menu(), OnScreen(event.where));
        } else if (PaletteItem* const item = PaletteOf(record).ItemAt(event.where); item && item->IsEnabled())
            item->Click(event);
    }

    static void AdjustCursor(WindowKindRec& record, const EventRecord& event)
    {
        const PaletteItem* const item = PaletteOf(record).ItemAt(event.where);
        if (item)
            PaletteOf(record).UpdateHelpText(*item, item->HelpTextAt(event.where)); // held keys may change it
        const int16_t border = palette_border_cursor(record.window->native, OnScreen(event.where));
        set_cursor(item && border == cursor_arrow ? item->CursorAt(event.where) : border, true);
    }
};

PaletteWindow::PaletteWindow() : m_record(std::make_unique<Record>(*this))
{
    constexpr Rect nowhere = {0, 0, 1, 1};
    constexpr uint8_t no_title[1] = {0};
    install_window_kind_procs(*m_record, kClassicPalette);
    m_record->procs.update = Record::Update;
    m_record->procs.click = Record::Click;
    m_record->procs.cursor = Record::AdjustCursor;
    m_window = NewCWindow(nullptr, &nowhere, no_title, false, kDockedPaletteWindow, nullptr, false, 0);
    attach_window(*m_record, m_window);
}

void PaletteWindow::RestDuringDialogs(bool rests)
{
    m_record->flags = (m_record->flags & ~kRestsDuringDialogs) | (rests ? uint32_t(kRestsDuringDialogs) : 0);
}

void PaletteWindow::WorkDuringPlayback()
{
    m_record->flags |= kWorksDuringPlayback;
}

PaletteWindow::~PaletteWindow()
{
    m_items.clear();
    m_retired.clear();
    if (m_help)
        DestroyWindow(m_help);
    detach_window(*m_record);
    DisposeWindow(m_window);
}

void PaletteWindow::Adopt(std::unique_ptr<PaletteItem> item)
{
    item->m_palette = this;
    m_items.push_back(std::move(item));
    register_interface_object(true, m_items.back()->ObjectId(), m_items.back().get());
}

void PaletteWindow::Clear()
{
    std::ranges::move(m_items, std::back_inserter(m_retired));
    m_items.clear();
}

void PaletteWindow::SetBounds(const RECT& on_screen)
{
    const int width = on_screen.right - on_screen.left, height = on_screen.bottom - on_screen.top;
    Layout(width, height);
    SetWindowPos(m_window->native, HWND_TOP, on_screen.left, on_screen.top, width, height,
                 SWP_NOZORDER | SWP_NOACTIVATE);
    MakeHelp();
    const CurrentPort current(m_window);
    InvalRect(&m_window->portRect);
}

void PaletteWindow::Rearrange()
{
    const Rect all = m_window->portRect;
    Layout(all.right, all.bottom);
    MakeHelp();
    const CurrentPort current(m_window);
    InvalRect(&all);
    m_record->shows_former_places = true;
}

void PaletteWindow::Show(bool show)
{
    ShowHide(m_window, show);
    m_record->shown = m_record->remembered_visible = show;
}

bool PaletteWindow::IsShown() const
{
    return m_record->shown;
}

void PaletteWindow::Draw(const RECT& part)
{
    const Rect& all = m_window->portRect;
    PortGraphics graphics(*m_window);
    graphics.Clip(part);
    DrawGround(graphics, all.right, all.bottom);
    for (const auto& item : m_items) {
        const RECT seen = intersection(item->Place(), part);
        if (!item->IsShown() || is_empty(seen))
            continue;
        graphics.Save();
        graphics.Clip(seen);
        item->Draw(graphics);
        graphics.Restore();
    }
}

void PaletteWindow::DrawGround(Graphics& graphics, int width, int height)
{
    graphics.FillRect({0, 0, width, height}, theme::face);
    graphics.FrameRect({0, 0, width, height}, theme::soft_border);
}

void PaletteWindow::RedrawItem(const PaletteItem& item, bool now)
{
    if (!IsShown())
        return;
    const RECT& place = item.Place();
    if (now) {
        const Rect& all = m_window->portRect;
        Draw(std::exchange(m_record->shows_former_places, false) ? RECT{0, 0, all.right, all.bottom} : place);
        return;
    }
    const CurrentPort current(m_window);
    const Rect area = {int16_t(place.top), int16_t(place.left), int16_t(place.bottom), int16_t(place.right)};
    InvalRect(&area);
}

PaletteItem* PaletteWindow::ItemAt(Point point) const
{
    for (const auto& item : m_items | std::views::reverse)
        if (item->IsShown() && item->Holds(point))
            return item.get();
    return nullptr;
}

PaletteWindow* PaletteWindow::PaletteAt(Point screen_point)
{
    WindowPtr window = nullptr;
    MacFindWindow(screen_point, &window);
    auto* const record = dynamic_cast<Record*>(window_kind_rec(window));
    const bool rests = record && record->HasFlag(kRestsDuringDialogs) && menu_bar_is_modal();
    return record && !rests ? &record->palette : nullptr;
}

PaletteItem* PaletteWindow::ItemAtScreenPoint(Point screen_point) const
{
    const CurrentPort current(m_window);
    GlobalToLocal(&screen_point);
    PaletteItem* const item = ItemAt(screen_point);
    return item && item->IsEnabled() ? item : nullptr;
}

bool PaletteWindow::ScrollAt(Point screen_point, int rows)
{
    PaletteWindow* const palette = PaletteAt(screen_point);
    if (!palette)
        return false;
    close_typing_field(true); // it would stay where it is
    if (palette->Scroll(rows))
        return true;
    if (PaletteItem* const item = palette->ItemAtScreenPoint(screen_point))
        item->Scroll(rows);
    return true;
}

bool PaletteWindow::KeyAt(Point screen_point, const EventRecord& event)
{
    const PaletteWindow* const palette = PaletteAt(screen_point);
    PaletteItem* const item = palette ? palette->ItemAtScreenPoint(screen_point) : nullptr;
    return item && item->Key(event);
}

// Anew for every layout: what the mouse may rest on is told once, the uppermost first.
void PaletteWindow::MakeHelp()
{
    if (m_help)
        DestroyWindow(m_help);
    m_help = CreateWindowExW(WS_EX_TOPMOST, L"tooltips_class32", L"", WS_POPUP, 0, 0, 0, 0, m_window->native, 0,
                             nullptr, nullptr);
    for (const auto& item : m_items | std::views::reverse) {
        if (!item->IsShown())
            continue;
        const std::wstring text = item->HelpText();
        TOOLINFO tool;
        tool.window = m_window->native;
        tool.id = uintptr_t(item.get());
        tool.place = item->Place();
        tool.text = text.c_str();
        SendMessage(m_help, TTM_ADDTOOLW, 0, LPARAM(&tool));
    }
}

void PaletteWindow::UpdateHelpText(const PaletteItem& item, const std::wstring& text)
{
    TOOLINFO tool;
    tool.window = m_window->native;
    tool.id = uintptr_t(&item);
    tool.text = text.c_str();
    if (m_help)
        SendMessage(m_help, TTM_UPDATETIPTEXTW, 0, LPARAM(&tool));
}

void PaletteWindow::TypeBeside(const PaletteItem& item, bool backwards)
{
    const auto from = std::ranges::find(m_items, &item, [](const auto& one) { return one.get(); });
    if (from == m_items.end())
        return;
    const size_t count = m_items.size(), start = size_t(from - m_items.begin());
    const Rect& window = m_window->portRect;
    const auto is_in_sight = [&](const RECT& place) {
        return place.top >= window.top && place.bottom <= window.bottom;
    };
    for (size_t i = 1; i <= count; ++i) {
        auto* const slider = dynamic_cast<SliderItem*>(m_items[(start + (backwards ? count - i : i)) % count].get());
        if (slider && slider->IsShown() && slider->IsEnabled() && is_in_sight(slider->Place()))
            return slider->BeginTyping();
    }
}

int16_t PaletteItem::CursorAt(Point) const
{
    return cursor_arrow;
}

void PaletteItem::Redraw(bool now)
{
    if (m_palette)
        m_palette->RedrawItem(*this, now);
}

void PaletteItem::ShowChange()
{
    m_object_id == kNoObjectId ? Redraw(true) : RedrawObjects(m_object_id, true);
}

bool PaletteItem::Holds(Point point) const
{
    return point.h >= m_place.left && point.h < m_place.right && point.v >= m_place.top && point.v < m_place.bottom;
}

bool follow_mouse(Point& place, uint32_t at_once)
{
    for (;;) {
        Delay(1, nullptr);
        const bool is_held = StillDown(); // asked first: the last move may come with the release, in between
        Point now;
        GetMouse(&now);
        if (now != place) {
            place = now;
            return true;
        }
        if (!is_held)
            return false;
        if (TickCount() >= at_once)
            return true;
    }
}

bool is_double_click(const EventRecord& before, const EventRecord& now)
{
    const int nearby = GetSystemMetrics(SM_CXDOUBLECLK);
    return now.message != kTipBounced && now.when - before.when <= GetDblTime() &&
           std::abs(now.where.h - before.where.h) <= nearby && std::abs(now.where.v - before.where.v) <= nearby;
}
