#include "platform/drawing/control_parts.h"
#include "platform/drawing/theme.h"
#include "platform/screen/screen.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/opening_click.h"
#include "platform/windows/window.h"
#include "tavolin/base/windows/transient_popup.h"
#include "tavolin/interface/drag_picture.h"
#include "tavolin/interface/drop_down_list.h"

#include <algorithm>
#include <cstdlib>
#include <cwctype>
#include <optional>
#include <utility>

namespace
{

constexpr int picture_row = 34, text_row = 23, margin = 4, gap = 8, shadow_size = 8;
constexpr int arrow_width = 18;    // at the sides, where more columns wait
constexpr int picture_columns = 5; // where nothing but pictures is shown
constexpr int nothing = -1;

int scaled(int pixels)
{
    return theme::scaled(pixels);
}

int width_of(const std::shared_ptr<const NativeBitmap>& picture, bool fits = false)
{
    return !picture ? 0 : fits ? picture->Width() : scaled(picture->Width());
}

// The open list. It has as many columns as the screen's height asks for; where they are wider than the screen, it shows
// those around the highlighted cell.
class CellList
{
public:
    CellList(const std::vector<CellInfo>& cells, int current, const RECT& anchor)
        : m_cells(cells), m_highlighted(current)
    {
        Measure();
        Stand(anchor);
        m_window.SetShadow(scaled(shadow_size));
        m_window.MoveBelow(nullptr);
        Draw();
        m_window.Show(true);
    }

    int Highlighted() const { return m_highlighted; }
    bool Contains(POINT point) const { return contains(m_window.Bounds(), point); }

    int CellAt(POINT point) const
    {
        const RECT& bounds = m_window.Bounds();
        const int x = point.x - bounds.left - Side(), y = point.y - bounds.top - scaled(margin);
        if (x < 0 || y < 0 || x >= m_seen_columns * m_column_width || y >= m_rows * m_cell_height)
            return nothing;
        const int cell = (m_first_column + x / m_column_width) * m_rows + y / m_cell_height;
        return cell < int(m_cells.size()) ? cell : nothing;
    }

    void Highlight(int cell)
    {
        if (cell == m_highlighted)
            return;
        m_highlighted = cell;
        ShowHighlighted();
        Draw();
    }

    // Columns wait behind a side: a pointer that rests there brings them, one at a time.
    bool MoveOnAt(POINT point)
    {
        if (!IsCutOff() || !Contains(point))
            return false;
        const int x = point.x - m_window.Bounds().left, width = m_window.Bounds().right - m_window.Bounds().left;
        const int before = m_first_column, by = x < Side() ? -1 : x >= width - Side() ? 1 : 0;
        m_first_column = std::clamp(m_first_column + by, 0, m_columns - m_seen_columns);
        if (m_first_column != before)
            Draw();
        return m_first_column != before;
    }

    void MoveHighlight(int by)
    {
        const int last = int(m_cells.size()) - 1;
        Highlight(m_highlighted == nothing ? (by > 0 ? 0 : last) : std::clamp(m_highlighted + by, 0, last));
    }

    // Highlights the next cell whose label begins with that letter or digit.
    void HighlightNext(wchar_t letter)
    {
        const int count = int(m_cells.size());
        for (int i = 1; i <= count; ++i) {
            const int cell = (m_highlighted + i) % count;
            const std::wstring_view label = m_cells[size_t(cell)].label;
            if (!label.empty() && std::towupper(wint_t(label[0])) == wint_t(letter))
                return Highlight(cell);
        }
    }

    int Rows() const { return m_rows; }
    bool IsCutOff() const { return m_seen_columns < m_columns; }

private:
    void Measure()
    {
        int text = 0;
        for (const CellInfo& cell : m_cells) {
            text = std::max(text, int(measure_text(cell.label, Font()).cx));
            m_picture_width = std::max(m_picture_width, width_of(cell.picture));
            m_sample_width = std::max(m_sample_width, width_of(cell.sample, cell.sample_fits));
        }
        m_cell_height = scaled(m_picture_width ? picture_row : text_row);
        m_only_pictures = text == 0;
        const int gaps = m_only_pictures ? 1 : m_picture_width ? 3 : 2;
        m_column_width =
            m_picture_width + text + gaps * scaled(gap) + (m_sample_width ? m_sample_width + scaled(gap) : 0);
    }

    int Side() const { return scaled(IsCutOff() ? arrow_width : margin); }
    int Width() const { return m_seen_columns * m_column_width + 2 * Side(); }
    int Height() const { return m_rows * m_cell_height + 2 * scaled(margin); }

    void ArrangeWithin(int height)
    {
        const int count = std::max(1, int(m_cells.size()));
        const int most_rows = std::max(1, (height - 2 * scaled(margin) - scaled(shadow_size)) / m_cell_height);
        m_columns =
            std::max((count + most_rows - 1) / most_rows, m_only_pictures ? std::min(count, picture_columns) : 1);
        m_rows = (count + m_columns - 1) / m_columns;
        m_seen_columns = m_columns = (count + m_rows - 1) / m_rows;
    }

    void ShowHighlighted()
    {
        const int column = std::max(m_highlighted, 0) / m_rows;
        m_first_column = std::clamp(m_first_column, column - m_seen_columns + 1, column);
    }

    // Below or above the anchor. What is too wide there stands beside it, as high as the screen.
    void Stand(const RECT& anchor)
    {
        const SIZE screen = screen_size();
        const int below = screen.cy - anchor.bottom, above = anchor.top;
        ArrangeWithin(std::max(below, above));
        m_column_width =
            std::max(m_column_width, m_columns == 1 ? int(anchor.right - anchor.left) - 2 * scaled(margin) : 0);
        const bool beside = Width() > screen.cx;
        if (beside)
            ArrangeWithin(screen.cy);
        if (Width() > screen.cx && m_sample_width) {
            m_column_width -= m_sample_width + scaled(gap);
            m_sample_width = 0;
        }
        if (Width() > screen.cx) {
            m_seen_columns = std::clamp((int(screen.cx) - 2 * scaled(arrow_width)) / m_column_width, 1, m_columns);
            m_first_column = std::max(m_highlighted, 0) / m_rows - m_seen_columns / 2;
            m_first_column = std::clamp(m_first_column, 0, m_columns - m_seen_columns);
        }
        int left = anchor.left, top = Height() <= below || below >= above ? anchor.bottom : anchor.top - Height();
        if (beside) {
            left = anchor.left >= Width() ? anchor.left - Width() : anchor.right;
            top = anchor.top;
        }
        left = std::clamp(left, 0, std::max(0, int(screen.cx) - Width()));
        top = std::clamp(top, 0, std::max(0, int(screen.cy) - Height()));
        m_window.Place({left, top, left + Width(), top + Height()});
    }

    static NativeFont Font() { return {{}, float(scaled(theme::text_size))}; }

    void Draw()
    {
        const RECT& bounds = m_window.Bounds();
        const RECT all = {0, 0, bounds.right - bounds.left, bounds.bottom - bounds.top};
        Graphics graphics(m_window.Pixels());
        graphics.FillRect(all, theme::field);
        graphics.FrameRect(all, theme::border);
        graphics.SetFont(Font());
        const int end = std::min(int(m_cells.size()), (m_first_column + m_seen_columns) * m_rows);
        for (int cell = m_first_column * m_rows; cell < end; ++cell)
            DrawCell(graphics, cell);
        if (m_first_column > 0)
            draw_arrow(graphics, {0, 0, Side(), all.bottom}, Direction::Left, theme::text);
        if (m_first_column + m_seen_columns < m_columns)
            draw_arrow(graphics, {all.right - Side(), 0, all.right, all.bottom}, Direction::Right, theme::text);
        m_window.Changed(all);
    }

    void DrawCell(Graphics& graphics, int number) const
    {
        const CellInfo& cell = m_cells[size_t(number)];
        const int left = Side() + (number / m_rows - m_first_column) * m_column_width;
        const int top = scaled(margin) + number % m_rows * m_cell_height;
        const RECT place = {left, top, left + m_column_width, top + m_cell_height};
        const bool chosen = number == m_highlighted;
        if (chosen)
            graphics.FillRect(place, theme::accent);
        float at = float(left + scaled(gap) / 2);
        if (cell.picture)
            DrawPicture(graphics, *cell.picture, at, place);
        at += m_picture_width ? float(m_picture_width + scaled(gap)) : 0;
        graphics.DrawString(cell.label, {at, float(top), float(place.right) - at, float(m_cell_height)},
                            chosen ? theme::accent_text : theme::text,
                            {Align::Near, Align::Centre, false, true, false});
        if (cell.sample && m_sample_width) {
            const int sample_left = place.right - m_sample_width - scaled(gap);
            if (chosen) // samples may be dark on nothing
                graphics.FillRect({sample_left, place.top + 1, place.right - 1, place.bottom - 1}, theme::field);
            DrawPicture(graphics, *cell.sample, float(place.right - m_sample_width - scaled(gap) / 2), place,
                        cell.sample_fits);
        }
    }

    static void DrawPicture(Graphics& graphics, const NativeBitmap& picture, float left, const RECT& cell,
                            bool fits = false)
    {
        const auto width = float(fits ? picture.Width() : scaled(picture.Width()));
        const auto height = float(fits ? picture.Height() : scaled(picture.Height()));
        graphics.DrawBitmap(picture,
                            {left, float(cell.top) + (float(cell.bottom - cell.top) - height) / 2, width, height},
                            {0, 0, float(picture.Width()), float(picture.Height())});
    }

    const std::vector<CellInfo>& m_cells;
    int m_highlighted;
    int m_columns = 1, m_rows = 1;
    int m_seen_columns = 1, m_first_column = 0;
    int m_cell_height = 0, m_column_width = 0, m_picture_width = 0, m_sample_width = 0;
    bool m_only_pictures = false;
    ScreenWindow m_window;
};

// An unseen window that gets the mouse wherever it is.
class MouseHolder
{
public:
    MouseHolder()
        : m_window(CreateWindowExW(WS_EX_TOOLWINDOW | WS_EX_NOACTIVATE, L"Static", L"", WS_POPUP, 0, 0, 1, 1, nullptr,
                                   0, nullptr, nullptr)),
          m_before(SetCapture(m_window))
    {
    }
    ~MouseHolder()
    {
        if (Holds()) // whoever had the press learns of no release that the list has seen
            SetCapture(GetAsyncKeyState(VK_LBUTTON) < 0 ? m_before : nullptr);
        DestroyWindow(m_window);
    }
    MouseHolder(const MouseHolder&) = delete;
    MouseHolder& operator=(const MouseHolder&) = delete;

    bool Holds() const { return GetCapture() == m_window; }

private:
    const HWND m_window;
    const HWND m_before;
};

// Follows mouse and keys. The press that opened the list may go on into it, or end where it began.
class CellChoice
{
public:
    CellChoice(const std::vector<CellInfo>& cells, int current, const RECT& anchor, CellDrags drags)
        : m_cells(cells), m_anchor(anchor), m_drags(drags), m_list(cells, current, anchor)
    {
    }

    CellAnswer Run()
    {
        while (!m_done && m_holder.Holds()) {
            MSG message;
            if (!PeekMessage(&message, nullptr, 0, 0, PM_REMOVE)) {
                m_list.IsCutOff() ? WaitMessageFor(moment) : WaitMessage();
                RestMouse();
            } else if (message.message == WM_QUIT) {
                PostQuitMessage(int(message.wParam));
                break;
            } else if (message.message >= WM_MOUSEFIRST && message.message <= WM_MOUSELAST) {
                SeeMouse(message);
            } else if (message.message >= WM_KEYDOWN && message.message <= WM_SYSCHAR) {
                SeeKey(message);
            } else {
                DispatchMessage(&message);
            }
        }
        return m_answer;
    }

private:
    static constexpr uint32_t moment = 50, column_time = 250; // milliseconds

    void RestMouse()
    {
        POINT mouse;
        GetCursorPos(&mouse);
        if (GetTickCount() - m_moved_on >= column_time && m_list.MoveOnAt(mouse))
            m_moved_on = GetTickCount();
    }

    void SeeMouse(const MSG& message)
    {
        const int cell = m_list.CellAt(message.pt);
        switch (message.message) {
        case WM_MOUSEMOVE:
            if (cell != nothing)
                m_list.Highlight(cell);
            if (m_pressed == nothing)
                CloseWhenLeft(message.pt);
            Drag(message.pt);
            break;
        case WM_LBUTTONDOWN:
        case WM_LBUTTONDBLCLK:
        case WM_RBUTTONDOWN:
            if (m_click.Press() && (tip_bounced() || m_list.Contains(message.pt)))
                break;
            m_done = !m_list.Contains(message.pt);
            if (m_done && !contains(m_anchor, message.pt))
                press_only_closes();
            m_pressed = m_drags.out || m_drags.within ? cell : nothing;
            m_pressed_at = message.pt;
            break;
        case WM_LBUTTONUP:
            if (!m_click.Release())
                break;
            if (m_pressed != nothing && still_clicks(message.pt.x - m_pressed_at.x, message.pt.y - m_pressed_at.y)) {
                Choose(m_pressed);
                break;
            }
            if (m_picture && m_drags.out && !m_list.Contains(message.pt)) {
                m_answer = {m_pressed, nothing, true, message.pt};
                m_done = true;
                break;
            }
            if (m_picture && m_drags.within && cell != nothing && cell != m_pressed) {
                m_answer = {m_pressed, cell, false, message.pt};
                m_done = true;
                break;
            }
            m_picture.reset();
            m_pressed = nothing;
            if (cell != nothing)
                Choose(cell);
            else if (!contains(m_anchor, message.pt) && !m_list.Contains(message.pt))
                m_done = true;
            break;
        case WM_MOUSEWHEEL:
            m_list.MoveHighlight(int16_t(high_word(message.wParam)) > 0 ? -1 : 1);
            break;
        default:
            break;
        }
    }

    // A preference; not before the pointer has found its way into the list.
    void CloseWhenLeft(POINT pointer)
    {
        const bool is_inside = m_list.Contains(pointer);
        m_done |= m_was_inside && !is_inside && !contains(m_anchor, pointer) && popup_option_on();
        m_was_inside |= is_inside;
    }

    // A cell that was pressed goes with the mouse.
    void Drag(POINT mouse)
    {
        if (m_pressed == nothing)
            return;
        const bool leaves = m_drags.within ? m_list.CellAt(mouse) != m_pressed : !m_list.Contains(mouse);
        if (!m_picture && leaves)
            m_picture.emplace(m_cells[size_t(m_pressed)].picture, m_cells[size_t(m_pressed)].label);
        if (m_picture)
            m_picture->Follow(mouse);
    }

    void SeeKey(const MSG& message)
    {
        if (message.message != WM_KEYDOWN)
            return;
        switch (message.wParam) {
        case VK_ESCAPE:
            m_done = true;
            break;
        case VK_RETURN:
        case VK_ENTER:
        case VK_SPACE:
            Choose(m_list.Highlighted());
            break;
        case VK_UP:
            m_list.MoveHighlight(-1);
            break;
        case VK_DOWN:
            m_list.MoveHighlight(1);
            break;
        case VK_LEFT:
            m_list.MoveHighlight(-m_list.Rows());
            break;
        case VK_RIGHT:
            m_list.MoveHighlight(m_list.Rows());
            break;
        default: // letters and digits are their own key codes
            m_list.HighlightNext(wchar_t(message.wParam));
            break;
        }
    }

    void Choose(int cell)
    {
        m_answer.cell = cell;
        m_done = true;
    }

    const std::vector<CellInfo>& m_cells;
    const RECT m_anchor;
    const CellDrags m_drags;
    const MouseHolder m_holder; // its window comes first: the list stands above all others
    CellList m_list;
    CellAnswer m_answer;
    OpeningClick m_click;
    int m_pressed = nothing; // in the list, by a press of its own
    POINT m_pressed_at = {};
    std::optional<DragPicture> m_picture;
    bool m_was_inside = false, m_done = false;
    uint32_t m_moved_on = 0;
};

} // namespace

CellAnswer choose_cell(const std::vector<CellInfo>& cells, int current, const RECT& anchor, CellDrags drags)
{
    return cells.empty() ? CellAnswer() : CellChoice(cells, current, anchor, drags).Run();
}
