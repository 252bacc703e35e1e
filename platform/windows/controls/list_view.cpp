#include "platform/windows/controls/list_view.h"

#include <algorithm>
#include <cwctype>

namespace
{
constexpr uint32_t typing_pause = 1000; // milliseconds until another word begins
constexpr int lines_a_wheel_step = 3;

bool begins_with(const std::wstring& text, const std::wstring& start)
{
    return text.size() >= start.size() &&
           std::equal(start.begin(), start.end(), text.begin(),
                      [](wchar_t a, wchar_t b) { return std::towlower(wint_t(a)) == std::towlower(wint_t(b)); });
}
} // namespace

int ListView::ItemHeight()
{
    return LineHeight() + theme::scaled(5);
}

RECT ListView::ListPlace() const
{
    const RECT client = Client();
    return {1, 1, client.right - 1, client.bottom - 1};
}

int ListView::VisibleRows()
{
    const RECT list = ListPlace();
    return std::max(1, (list.bottom - list.top) / ItemHeight());
}

RECT ListView::BarPlace() const
{
    RECT place = ListPlace();
    place.left = std::max(place.left, place.right - theme::scaled(theme::scroll_bar_width));
    return place;
}

ScrollBarState ListView::BarState()
{
    ScrollBarState state;
    state.page = VisibleRows();
    state.maximum = std::max(0, Count() - state.page);
    state.position = m_top;
    state.active = m_active;
    return state;
}

void ListView::ScrollTo(int row)
{
    const int now = std::clamp(row, 0, std::max(0, Count() - VisibleRows()));
    if (now == m_top)
        return;
    m_top = now;
    Redraw();
}

void ListView::Reveal(int index)
{
    if (index >= 0)
        ScrollTo(std::clamp(m_top, index - VisibleRows() + 1, index));
}

void ListView::Select(int index)
{
    m_selected = index >= 0 && index < Count() ? index : -1;
    Reveal(m_selected);
    Redraw();
}

int ListView::IndexAt(POINT point)
{
    const RECT list = ListPlace();
    if (!contains(list, point))
        return -1;
    const int index = m_top + (point.y - list.top) / ItemHeight();
    return index < Count() ? index : -1;
}

void ListView::Choose(int index, Reason reason)
{
    if (index < 0 || index >= Count())
        return;
    Select(index);
    Chosen(reason); // may destroy the list
}

void ListView::PaintItem(HDC context, const RECT& place, int index)
{
    const bool chosen = index == m_selected;
    if (chosen)
        context->FillRect(place, Enabled() ? theme::accent : theme::button_disabled);
    const int side = theme::scaled(theme::padding);
    const uint32_t colour = !Enabled() ? theme::disabled_text
                            : chosen   ? theme::accent_text
                                       : argb_from_colorref(context->text_colour);
    context->DrawString(m_items[size_t(index)],
                        {float(place.left + side), float(place.top), float(place.right - place.left - 2 * side),
                         float(place.bottom - place.top)},
                        colour, {Align::Near, Align::Centre, false, true, false});
}

void ListView::Paint(HDC context, const RECT& client)
{
    context->FrameRect(client, Focused() ? theme::accent : theme::border);
    RECT list = ListPlace();
    const ScrollBarState bar = BarState();
    if (bar.maximum > 0) {
        draw_scroll_bar(*context, BarPlace(), bar);
        list.right = BarPlace().left;
    }
    context->Save();
    context->Clip(list);
    const int height = ItemHeight();
    for (int index = m_top; index < Count(); ++index) {
        const int y = list.top + (index - m_top) * height;
        const bool whole = y + height <= list.bottom || index == m_top || Style() & LBS_NOINTEGRALHEIGHT;
        if (y >= list.bottom || !whole)
            break;
        PaintItem(context, {list.left, y, list.right, y + height}, index);
    }
    context->Restore();
}

bool ListView::OverBar(POINT point)
{
    return BarState().maximum > 0 && contains(BarPlace(), point);
}

void ListView::TrackBar(POINT point)
{
    const auto place = [this] {
        POINT corner{0, 0};
        ClientToScreen(m_window, &corner);
        return moved(BarPlace(), corner.x, corner.y);
    };
    const auto show = [this](ScrollBarState::Part part) {
        m_active = part;
        Redraw();
    };
    const auto act = [this](int code, int position) {
        switch (code) {
        case SB_LINEUP:
            return ScrollTo(m_top - 1);
        case SB_LINEDOWN:
            return ScrollTo(m_top + 1);
        case SB_PAGEUP:
            return ScrollTo(m_top - VisibleRows());
        case SB_PAGEDOWN:
            return ScrollTo(m_top + VisibleRows());
        case SB_THUMBTRACK:
            return ScrollTo(position);
        default:
            return;
        }
    };
    ClientToScreen(m_window, &point);
    track_scroll_bar({m_window, place, [this] { return BarState(); }, show, act}, point);
}

std::optional<int> ListView::LineForKey(int key, int from)
{
    switch (key) {
    case VK_UP:
        return from - 1;
    case VK_DOWN:
        return from + 1;
    case VK_PAGEUP:
        return from - VisibleRows();
    case VK_PAGEDOWN:
        return from + VisibleRows();
    case VK_HOME:
        return 0;
    case VK_END:
        return Count() - 1;
    default:
        return {};
    }
}

bool ListView::PressKey(int key)
{
    const auto line = LineForKey(key, ForReading() ? m_top : m_selected);
    if (!line)
        return false;
    const int target = std::clamp(*line, 0, std::max(Count() - 1, 0));
    if (ForReading())
        ScrollTo(target);
    else if (target != m_selected)
        Choose(target, Reason::Key);
    return true;
}

// The first line from `start` on, and then from the top, that begins with the text.
std::optional<int> ListView::LineWith(const std::wstring& beginning, int start) const
{
    for (int i = 0; i < Count(); ++i)
        if (const int index = (start + i) % Count(); begins_with(m_items[size_t(index)], beginning))
            return index;
    return {};
}

// Goes to the next line that begins with what was typed in one go. A letter that is typed again and again goes from one
// line with it to the next, unless a line begins with all of them.
void ListView::Type(wchar_t character)
{
    const uint32_t now = GetTickCount();
    if (now - m_typed_at > typing_pause)
        m_typed.clear();
    m_typed_at = now;
    m_typed += character;
    const auto is_first = [this](wchar_t other) {
        return std::towlower(wint_t(other)) == std::towlower(wint_t(m_typed[0]));
    };
    std::optional<int> line = m_typed.size() > 1 ? LineWith(m_typed, std::max(m_selected, 0)) : std::nullopt;
    if (!line && std::ranges::all_of(m_typed, is_first))
        line = LineWith(m_typed.substr(0, 1), m_selected + 1);
    if (!line)
        FitsNoLine(m_typed);
    else if (*line != m_selected)
        Choose(*line, Reason::Key);
}

LRESULT ListView::Handle(UINT message, WPARAM w, LPARAM l)
{
    switch (message) {
    case WM_MOUSEWHEEL:
        ScrollTo(m_top - int16_t(high_word(w)) * lines_a_wheel_step / WHEEL_DELTA);
        return 0;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK: {
        const POINT point = message_point(l);
        if (OverBar(point))
            TrackBar(point);
        else if (!ForReading())
            Choose(IndexAt(point), Reason::Press);
        return 0;
    }
    case WM_KEYDOWN:
        return PressKey(int(w)) ? 0 : Control::Handle(message, w, l);
    case WM_CHAR:
        if (ForReading())
            return 0;
        if (w > ' ' || (w == ' ' && !m_typed.empty()))
            Type(wchar_t(w));
        return 0;
    case WM_GETDLGCODE:
        return DLGC_WANTARROWS | DLGC_WANTCHARS;
    case WM_SIZE:
        Reveal(m_selected);
        return 0;
    default:
        return Control::Handle(message, w, l);
    }
}
