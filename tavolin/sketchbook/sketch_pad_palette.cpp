#include "tavolin/sketchbook/sketch_pad_palette.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/events.h"
#include "platform/windows/window.h"
#include "tavolin/base/binding/click_responder.h"
#include "tavolin/base/pictures/native_picture.h"
#include "tavolin/interface/button_item.h"
#include "tavolin/interface/panel.h"
#include "tavolin/interface/possible_button.h"
#include "tavolin/interface/scroll_bar_item.h"
#include "tavolin/sketchbook/sketchbook.h"
#include "tavolin/upcalls/command_scope.h"

#include <algorithm>
#include <cstdlib>
#include <utility>
#include <vector>

namespace
{

using Drafton::get_sketchbook;

constexpr int margin = 8, button_size = 28, least_cell = 100, gap = 6, text_height = 18, usual_rows = 2;

// What a button of a layout would send.
struct ClickedPage : DataBinding::IClickSender {
    explicit ClickedPage(std::wstring page) : page(std::move(page)) {}
    std::wstring GetValueText() const override { return page; }

    const std::wstring page;
};

void turn_to_page(const std::wstring& page)
{
    DataBinding::Event click(DataBinding::EventKind::Click);
    DataBinding::bind_event_to_responder("onSketchbookNavigatePage", click);
    ClickedPage sender(page);
    click.Fire(&sender);
}

// Cells stand in rows as wide as the list.
struct Grid {
    explicit Grid(const RECT& list)
        : list(list),
          columns(std::max(1, int(list.right - list.left) / theme::scaled(least_cell))),
          width(int(list.right - list.left) / columns),
          height(width * 3 / 4 + theme::scaled(text_height))
    {
    }
    int Rows(size_t pages) const { return (int(pages) + columns - 1) / columns; }
    int RowsSeen() const { return std::max(1, int(list.bottom - list.top) / height); }
    RECT Cell(size_t page, int first_row) const
    {
        const int left = list.left + int(page) % columns * width;
        const int top = list.top + (int(page) / columns - first_row) * height;
        return {left, top, left + width, top + height};
    }

    const RECT list;
    const int columns, width, height;
};

class PagesPanel : public CPalettedBuddy
{
public:
    std::wstring HelpTextAt(Point point, const RECT& place) const override
    {
        const size_t page = PageAt(point, place);
        return page < Pages().size() ? Pages()[page].GetDisplayName() : Drafton::sketchbook_text(L"Pages");
    }

    void Draw(Graphics& graphics, const RECT& place) override
    {
        graphics.FillRect(place, theme::field);
        const Grid grid(place);
        LimitScrolling(grid);
        std::vector<NativePicturePromise> pages = Pages();
        graphics.Save();
        graphics.Clip(place);
        for (size_t i = size_t(first_row * grid.columns); i < pages.size(); ++i) {
            const RECT cell = grid.Cell(i, first_row);
            if (cell.top >= place.bottom)
                break;
            DrawPage(graphics, pages[i], i, cell);
        }
        if (m_dragged != none)
            DrawTarget(graphics, grid);
        graphics.Restore();
        graphics.FrameRect(place, theme::border);
    }

    void Scroll(int rows, const RECT& place) override
    {
        first_row += rows;
        LimitScrolling(Grid(place));
    }

    void Click(const EventRecord& event, const RECT& place, const std::function<void()>& redraw) override
    {
        const size_t page = PageAt(event.where, place);
        if (page >= Pages().size())
            return;
        const std::wstring id = Pages()[page].GetKey();
        Point mouse = event.where;
        uint32_t next_row = TickCount() + row_time;
        while (follow_mouse(mouse, next_row)) {
            if (TickCount() >= next_row) {
                if (std::abs(mouse.v - event.where.v) > theme::scaled(gap) && ScrollAtEdge(mouse, place))
                    m_dragged = page;
                next_row = TickCount() + row_time;
            }
            const bool moved =
                PageAt(mouse, place) != page && !still_clicks(mouse.h - event.where.h, mouse.v - event.where.v);
            m_dragged = moved || m_dragged != none ? page : none;
            m_target = TargetAt(mouse, place);
            if (m_dragged != none)
                redraw();
        }
        const size_t dragged = std::exchange(m_dragged, none);
        redraw();
        if (dragged == none)
            turn_to_page(id);
        else if (Holds(mouse, place) && CommandScope::Settle())
            Move(page, m_target);
    }

    // The current page is among those that are seen.
    void Reveal(const RECT& place)
    {
        const Grid grid(place);
        const int row = int(get_sketchbook().IndexOfPage(get_sketchbook().Page().GetValue())) / grid.columns;
        first_row = std::clamp(first_row, row - grid.RowsSeen() + 1, row);
        LimitScrolling(grid);
    }

    int first_row = 0;
    std::function<void()> scrolled; // by dragging a page

    static const std::vector<NativePicturePromise>& Pages() { return get_sketchbook().Pages().GetValue(); }

private:
    static constexpr size_t none = size_t(-1);
    static constexpr uint32_t row_time = 20; // ticks, while a page is held at an edge

    bool ScrollAtEdge(Point mouse, const RECT& place)
    {
        const int edge = theme::scaled(margin), before = first_row;
        first_row += mouse.v < place.top + edge ? -1 : mouse.v >= place.bottom - edge ? 1 : 0;
        LimitScrolling(Grid(place));
        if (first_row != before)
            scrolled();
        return first_row != before;
    }

    static bool Holds(Point point, const RECT& place)
    {
        return point.h >= place.left && point.h < place.right && point.v >= place.top && point.v < place.bottom;
    }

    void LimitScrolling(const Grid& grid)
    {
        first_row = std::clamp(first_row, 0, std::max(0, grid.Rows(Pages().size()) - grid.RowsSeen()));
    }

    size_t PageAt(Point point, const RECT& place) const
    {
        const Grid grid(place);
        const int column = (point.h - place.left) / grid.width;
        if (!Holds(point, place) || column >= grid.columns)
            return none;
        return size_t(((point.v - place.top) / grid.height + first_row) * grid.columns + column);
    }

    // The page that the dragged one would come before; their number: it would be the last.
    size_t TargetAt(Point point, const RECT& place) const
    {
        const Grid grid(place);
        const Point half = {point.v, int16_t(point.h + grid.width / 2)};
        const int column = std::clamp((half.h - place.left) / grid.width, 0, grid.columns);
        const int row = std::max(0, (point.v - place.top) / grid.height + first_row);
        return std::min(size_t(row * grid.columns + column), Pages().size());
    }

    static void Move(size_t page, size_t before)
    {
        std::vector<NativePicturePromise> pages = Pages();
        const auto from = pages.begin() + ptrdiff_t(page), to = pages.begin() + ptrdiff_t(before);
        if (from < to)
            std::rotate(from, from + 1, to);
        else
            std::rotate(to, from, from + 1);
        get_sketchbook().Pages().SetValue(pages);
    }

    void DrawPage(Graphics& graphics, NativePicturePromise& page, size_t index, const RECT& cell) const
    {
        const bool is_current = page.GetKey() == std::wstring(get_sketchbook().Page().GetValue());
        const int edge = theme::scaled(gap), text_top = cell.bottom - theme::scaled(text_height);
        const RECT room = {cell.left + edge, cell.top + edge, cell.right - edge, text_top};
        if (const NativePicture* const picture = page.Get(); picture && !picture->Empty()) {
            const double scale = std::min(double(room.right - room.left) / picture->Width(),
                                          double(room.bottom - room.top) / picture->Height());
            const int width = std::max(1, int(picture->Width() * scale));
            const int height = std::max(1, int(picture->Height() * scale));
            const int left = (room.left + room.right - width) / 2, top = (room.top + room.bottom - height) / 2;
            graphics.DrawBitmap(*picture, {float(left), float(top), float(width), float(height)},
                                {0, 0, float(picture->Width()), float(picture->Height())});
            const int line = theme::scaled(is_current ? 2 : 1);
            graphics.FrameRect({left - line, top - line, left + width + line, top + height + line},
                               is_current ? theme::accent : theme::border, line);
        }
        graphics.SetFont({{}, float(theme::scaled(theme::text_size))});
        graphics.DrawString(
            std::to_wstring(index + 1),
            {float(cell.left), float(text_top), float(cell.right - cell.left), float(theme::scaled(text_height))},
            is_current ? theme::accent : theme::text, {Align::Centre, Align::Centre, false, true, false});
    }

    void DrawTarget(Graphics& graphics, const Grid& grid) const
    {
        const bool behind = m_target > 0 && (m_target % size_t(grid.columns) == 0 || m_target == Pages().size());
        const RECT cell = grid.Cell(behind ? m_target - 1 : m_target, first_row);
        const int line = theme::scaled(3), at = std::max(behind ? cell.right - line : cell.left, grid.list.left);
        graphics.FillRect({at, cell.top + line, at + line, cell.bottom - line}, theme::accent);
    }

    size_t m_dragged = none;
    size_t m_target = 0;
};

PagesPanel& panel_of(PaletteItem& list)
{
    return static_cast<PagesPanel&>(static_cast<PanelItem&>(list).Panel());
}

class PagesScrollBar : public ScrollBarItem
{
public:
    explicit PagesScrollBar(PaletteItem& list) : m_list(list) {}

protected:
    Range GetRange() const override
    {
        const Grid grid(m_list.Place());
        return {grid.Rows(PagesPanel::Pages().size()), grid.RowsSeen(), panel_of(m_list).first_row};
    }
    void MoveTo(int first_row) override
    {
        panel_of(m_list).first_row = first_row;
        m_list.Redraw(true);
    }

private:
    PaletteItem& m_list;
};

template <auto act>
void act_settled(const EventRecord&)
{
    if (CommandScope::Settle())
        act();
}

void add_page()
{
    if (get_sketchbook().IsOpen())
        get_sketchbook().NewPage(true, true);
    else
        Drafton::new_sketchbook_dialog();
}

bool has_page()
{
    return get_sketchbook().CurrentPicture() != nullptr;
}

bool can_remove_page()
{
    return has_page() && get_sketchbook().HasSeveralPages();
}

std::unique_ptr<ButtonItem> button(const char* icon, const wchar_t* help, void (*act)(const EventRecord&))
{
    return std::make_unique<ButtonItem>(icon, Drafton::sketchbook_text(help), act);
}

std::unique_ptr<ButtonItem> button(const char* icon, const wchar_t* help, void (*act)(const EventRecord&),
                                   bool (*is_possible)())
{
    return std::make_unique<PossibleButton>(icon, Drafton::sketchbook_text(help), act, is_possible);
}

} // namespace

struct SketchPadPalette::Follower : DataBinding::IDataListener {
    explicit Follower(SketchPadPalette& palette) : palette(palette)
    {
        get_sketchbook().Pages().AddListener(this, false);
        get_sketchbook().Page().AddListener(this, false);
    }
    void OnDataChanged(DataBinding::IDataSource* changed) override
    {
        const size_t count = get_sketchbook().PageCount();
        if (changed == &get_sketchbook().Page() || std::exchange(pages, count) != count)
            panel_of(*palette.m_list).Reveal(palette.m_list->Place());
        palette.m_list->Redraw(false);
        palette.m_scroll_bar->Redraw(false);
        for (PaletteItem* const button : palette.m_buttons)
            button->Redraw(false);
    }

    SketchPadPalette& palette;
    size_t pages = 0;
};

SketchPadPalette::SketchPadPalette()
    : m_list(Add(std::make_unique<PanelItem>(kNoObjectId, std::make_unique<PagesPanel>()))),
      m_scroll_bar(Add(std::make_unique<PagesScrollBar>(*m_list))),
      m_buttons{Add(button("NewLayer", L"New Page", act_settled<add_page>)),
                Add(button("DuplicateLayer", L"Duplicate Page", act_settled<[] { get_sketchbook().DuplicatePage(); }>,
                           has_page)),
                Add(button("DeleteLayer", L"Remove Page", act_settled<[] { get_sketchbook().RemoveCurrentPage(true); }>,
                           can_remove_page))},
      m_follower(std::make_unique<Follower>(*this))
{
    RestDuringDialogs();
    panel_of(*m_list).scrolled = [this] { m_scroll_bar->Redraw(true); };
}

SketchPadPalette::~SketchPadPalette() = default;

int SketchPadPalette::HeightFor(int width) const
{
    const int edge = theme::scaled(margin);
    const Grid grid({edge, edge, std::max(width - edge - theme::scaled(theme::scroll_bar_width), edge + 1), edge});
    return grid.height * usual_rows + 2 * edge + theme::scaled(button_size) + edge / 2;
}

int SketchPadPalette::LeastHeight() const
{
    return theme::scaled(least_cell + button_size + 2 * margin);
}

void SketchPadPalette::Layout(int width, int height)
{
    const int edge = theme::scaled(margin), size = theme::scaled(button_size), right = width - edge;
    const int buttons_top = height - edge / 2 - size, bar = theme::scaled(theme::scroll_bar_width);
    const int bottom = std::max(edge, buttons_top - edge / 2);
    m_list->SetPlace({edge, edge, right - bar, bottom});
    panel_of(*m_list).Reveal(m_list->Place());
    m_scroll_bar->SetPlace({right - bar, edge, right, bottom});
    int left = edge;
    for (PaletteItem* const button : m_buttons) {
        button->SetPlace({left, buttons_top, left + size, buttons_top + size});
        left += size + edge / 2;
    }
}
