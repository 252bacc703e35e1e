#include "platform/drawing/control_parts.h"
#include "platform/drawing/theme.h"
#include "platform/screen/screen.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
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
    CellList(const std::vector<CellInfo>& cells, int current, const RECT& anchor) : cells(cells), highlighted(current)
    {
        Measure();
        Stand(anchor);
        window.SetShadow(scaled(shadow_size));
        window.MoveBelow(nullptr);
        Draw();
        window.Show(true);
    }

    int Highlighted() const { return highlighted; }
    bool Contains(POINT point) const { return contains(window.Bounds(), point); }

    int CellAt(POINT point) const
    {
        const RECT& bounds = window.Bounds();
        const int x = point.x - bounds.left - Side(), y = point.y - bounds.top - scaled(margin);
        if (x < 0 || y < 0 || x >= seen_columns * column_width || y >= rows * cell_height)
            return nothing;
        const int cell = (first_column + x / column_width) * rows + y / cell_height;
        return cell < int(cells.size()) ? cell : nothing;
    }

    void Highlight(int cell)
    {
        if (cell == highlighted)
            return;
        highlighted = cell;
        ShowHighlighted();
        Draw();
    }

    // Columns wait behind a side: a pointer that rests there brings them, one at a time.
    bool MoveOnAt(POINT point)
    {
        if (!IsCutOff() || !Contains(point))
            return false;
        const int x = point.x - window.Bounds().left, width = window.Bounds().right - window.Bounds().left;
        const int before = first_column, by = x < Side() ? -1 : x >= width - Side() ? 1 : 0;
        first_column = std::clamp(first_column + by, 0, columns - seen_columns);
        if (first_column != before)
            Draw();
        return first_column != before;
    }

    void MoveHighlight(int by)
    {
        const int last = int(cells.size()) - 1;
        Highlight(highlighted == nothing ? (by > 0 ? 0 : last) : std::clamp(highlighted + by, 0, last));
    }

    // Highlights the next cell whose label begins with that letter or digit.
    void HighlightNext(wchar_t letter)
    {
        const int count = int(cells.size());
        for (int i = 1; i <= count; ++i) {
            const int cell = (highlighted + i) % count;
            const std::wstring_view label = cells[size_t(cell)].label;
            if (!label.empty() && std::towupper(wint_t(label[0])) == wint_t(letter))
                return Highlight(cell);
        }
    }

    int Rows() const { return rows; }
    bool IsCutOff() const { return seen_columns < columns; }

private:
    void Measure()
    {
        int text = 0;
        for (const CellInfo& cell : cells) {
            text = std::max(text, int(measure_text(cell.label, Font()).cx));
            picture_width = std::max(picture_width, width_of(cell.picture));
            sample_width = std::max(sample_width, width_of(cell.sample, cell.sample_fits));
        }
        cell_height = scaled(picture_width ? picture_row : text_row);
        only_pictures = text == 0;
        const int gaps = only_pictures ? 1 : picture_width ? 3 : 2;
        column_width = picture_width + text + gaps * scaled(gap) + (sample_width ? sample_width + scaled(gap) : 0);
    }

    int Side() const { return scaled(IsCutOff() ? arrow_width : margin); }
    int Width() const { return seen_columns * column_width + 2 * Side(); }
    int Height() const { return rows * cell_height + 2 * scaled(margin); }

    void ArrangeWithin(int height)
    {
        const int count = std::max(1, int(cells.size()));
        const int most_rows = std::max(1, (height - 2 * scaled(margin) - scaled(shadow_size)) / cell_height);
        columns = std::max((count + most_rows - 1) / most_rows, only_pictures ? std::min(count, picture_columns) : 1);
        rows = (count + columns - 1) / columns;
        seen_columns = columns = (count + rows - 1) / rows;
    }

    void ShowHighlighted()
    {
        const int column = std::max(highlighted, 0) / rows;
        first_column = std::clamp(first_column, column - seen_columns + 1, column);
    }

    // Below or above the anchor. What is too wide there stands beside it, as high as the screen.
    void Stand(const RECT& anchor)
    {
        const SIZE screen = screen_size();
        const int below = screen.cy - anchor.bottom, above = anchor.top;
        ArrangeWithin(std::max(below, above));
        column_width = std::max(column_width, columns == 1 ? int(anchor.right - anchor.left) - 2 * scaled(margin) : 0);
        const bool beside = Width() > screen.cx;
        if (beside)
            ArrangeWithin(screen.cy);
        if (Width() > screen.cx && sample_width) {
            column_width -= sample_width + scaled(gap);
            sample_width = 0;
        }
        if (Width() > screen.cx) {
            seen_columns = std::clamp((int(screen.cx) - 2 * scaled(arrow_width)) / column_width, 1, columns);
            first_column = std::max(highlighted, 0) / rows - seen_columns / 2;
            first_column = std::clamp(first_column, 0, columns - seen_columns);
        }
        int left = anchor.left, top = Height() <= below || below >= above ? anchor.bottom : anchor.top - Height();
        if (beside) {
            left = anchor.left >= Width() ? anchor.left - Width() : anchor.right;
            top = anchor.top;
        }
        left = std::clamp(left, 0, std::max(0, int(screen.cx) - Width()));
        top = std::clamp(top, 0, std::max(0, int(screen.cy) - Height()));
        window.Place({left, top, left + Width(), top + Height()});
    }

    static NativeFont Font() { return {{}, float(scaled(theme::text_size))}; }

    void Draw()
    {
        const RECT& bounds = window.Bounds();
        const RECT all = {0, 0, bounds.right - bounds.left, bounds.bottom - bounds.top};
        Graphics graphics(window.Pixels());
        graphics.FillRect(all, theme::field);
        graphics.FrameRect(all, theme::border);
        graphics.SetFont(Font());
        const int end = std::min(int(cells.size()), (first_column + seen_columns) * rows);
        for (int cell = first_column * rows; cell < end; ++cell)
            DrawCell(graphics, cell);
        if (first_column > 0)
            draw_arrow(graphics, {0, 0, Side(), all.bottom}, Direction::Left, theme::text);
        if (first_column + seen_columns < columns)
            draw_arrow(graphics, {all.right - Side(), 0, all.right, all.bottom}, Direction::Right, theme::text);
        window.Changed(all);
    }

    void DrawCell(Graphics& graphics, int number) const
    {
        const CellInfo& cell = cells[size_t(number)];
        const int left = Side() + (number / rows - first_column) * column_width;
        const int top = scaled(margin) + number % rows * cell_height;
        const RECT place = {left, top, left + column_width, top + cell_height};
        const bool chosen = number == highlighted;
        if (chosen)
            graphics.FillRect(place, theme::accent);
        float at = float(left + scaled(gap) / 2);
        if (cell.picture)
            DrawPicture(graphics, *cell.picture, at, place);
        at += picture_width ? float(picture_width + scaled(gap)) : 0;
        graphics.DrawString(cell.label, {at, float(top), float(place.right) - at, float(cell_height)},
                            chosen ? theme::accent_text : theme::text,
                            {Align::Near, Align::Centre, false, true, false});
        if (cell.sample && sample_width) {
            const int sample_left = place.right - sample_width - scaled(gap);
            if (chosen) // samples may be dark on nothing
                graphics.FillRect({sample_left, place.top + 1, place.right - 1, place.bottom - 1}, theme::field);
            DrawPicture(graphics, *cell.sample, float(place.right - sample_width - scaled(gap) / 2), place,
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

    const std::vector<CellInfo>& cells;
    int highlighted;
    int columns = 1, rows = 1;
    int seen_columns = 1, first_column = 0;
    int cell_height = 0, column_width = 0, picture_width = 0, sample_width = 0;
    bool only_pictures = false;
    ScreenWindow window;
};

// An unseen window that gets the mouse wherever it is.
class MouseHolder
{
public:
    MouseHolder()
        : window(CreateWindowExW(WS_EX_TOOLWINDOW | WS_EX_NOACTIVATE, L"Static", L"", WS_POPUP, 0, 0, 1, 1, nullptr, 0,
                                 nullptr, nullptr)),
          before(SetCapture(window))
    {
    }
    ~MouseHolder()
    {
        if (Holds()) // whoever had the press learns of no release that the list has seen
            SetCapture(GetAsyncKeyState(VK_LBUTTON) < 0 ? before : nullptr);
        DestroyWindow(window);
    }
    MouseHolder(const MouseHolder&) = delete;
    MouseHolder& operator=(const MouseHolder&) = delete;

    bool Holds() const { return GetCapture() == window; }

private:
    const HWND window;
    const HWND before;
};

// Follows mouse and keys. The press that opened the list may go on into it, or end where it began.
class CellChoice
{
public:
    CellChoice(const std::vector<CellInfo>& cells, int current, const RECT& anchor, CellDrags drags)
        : cells(cells), anchor(anchor), drags(drags), list(cells, current, anchor)
    {
    }

    CellAnswer Run()
    {
        while (!done && holder.Holds()) {
            MSG message;
            if (!PeekMessage(&message, nullptr, 0, 0, PM_REMOVE)) {
                list.IsCutOff() ? WaitMessageFor(moment) : WaitMessage();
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
        return answer;
    }

private:
    static constexpr uint32_t moment = 50, column_time = 250; // milliseconds

    void RestMouse()
    {
        POINT mouse;
        GetCursorPos(&mouse);
        if (GetTickCount() - moved_on >= column_time && list.MoveOnAt(mouse))
            moved_on = GetTickCount();
    }

    void SeeMouse(const MSG& message)
    {
        const int cell = list.CellAt(message.pt);
        switch (message.message) {
        case WM_MOUSEMOVE:
            if (cell != nothing)
                list.Highlight(cell);
            if (pressed == nothing)
                CloseWhenLeft(message.pt);
            Drag(message.pt);
            break;
        case WM_LBUTTONDOWN:
        case WM_LBUTTONDBLCLK:
        case WM_RBUTTONDOWN:
            opening = false;
            done = !list.Contains(message.pt);
            pressed = drags.out || drags.within ? cell : nothing;
            break;
        case WM_LBUTTONUP:
            if (std::exchange(opening, false) && contains(anchor, message.pt)) // also where the list covers its field
                break;
            if (picture && drags.out && !list.Contains(message.pt)) {
                answer = {pressed, nothing, true, message.pt};
                done = true;
                break;
            }
            if (picture && drags.within && cell != nothing && cell != pressed) {
                answer = {pressed, cell, false, message.pt};
                done = true;
                break;
            }
            picture.reset();
            pressed = nothing;
            if (cell != nothing)
                Choose(cell);
            else if (!contains(anchor, message.pt) && !list.Contains(message.pt))
                done = true;
            break;
        case WM_MOUSEWHEEL:
            list.MoveHighlight(int16_t(high_word(message.wParam)) > 0 ? -1 : 1);
            break;
        default:
            break;
        }
    }

    // A preference; not before the pointer has found its way into the list.
    void CloseWhenLeft(POINT pointer)
    {
        const bool is_inside = list.Contains(pointer);
        done |= was_inside && !is_inside && !contains(anchor, pointer) && popup_option_on();
        was_inside |= is_inside;
    }

    // A cell that was pressed goes with the mouse.
    void Drag(POINT mouse)
    {
        if (pressed == nothing)
            return;
        const bool leaves = drags.within ? list.CellAt(mouse) != pressed : !list.Contains(mouse);
        if (!picture && leaves)
            picture.emplace(cells[size_t(pressed)].picture, cells[size_t(pressed)].label);
        if (picture)
            picture->Follow(mouse);
    }

    void SeeKey(const MSG& message)
    {
        if (message.message != WM_KEYDOWN)
            return;
        switch (message.wParam) {
        case VK_ESCAPE:
            done = true;
            break;
        case VK_RETURN:
        case VK_ENTER:
        case VK_SPACE:
            Choose(list.Highlighted());
            break;
        case VK_UP:
            list.MoveHighlight(-1);
            break;
        case VK_DOWN:
            list.MoveHighlight(1);
            break;
        case VK_LEFT:
            list.MoveHighlight(-list.Rows());
            break;
        case VK_RIGHT:
            list.MoveHighlight(list.Rows());
            break;
        default: // letters and digits are their own key codes
            list.HighlightNext(wchar_t(message.wParam));
            break;
        }
    }

    void Choose(int cell)
    {
        answer.cell = cell;
        done = true;
    }

    const std::vector<CellInfo>& cells;
    const RECT anchor;
    const CellDrags drags;
    const MouseHolder holder; // its window comes first: the list stands above all others
    CellList list;
    CellAnswer answer;
    bool opening = true;   // the press that opened the list goes on
    int pressed = nothing; // in the list, by a press of its own
    std::optional<DragPicture> picture;
    bool was_inside = false, done = false;
    uint32_t moved_on = 0;
};

} // namespace

CellAnswer choose_cell(const std::vector<CellInfo>& cells, int current, const RECT& anchor, CellDrags drags)
{
    return cells.empty() ? CellAnswer() : CellChoice(cells, current, anchor, drags).Run();
}
