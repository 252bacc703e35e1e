#include "platform/toolbox/browser.h"
#include "platform/drawing/control_parts.h"
#include "platform/toolbox/control_tracking.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/port_graphics.h"

#include <algorithm>

namespace
{
int header_height()
{
    return theme::scaled(20);
}

int row_height()
{
    return theme::scaled(18);
}

int triangle_width()
{
    return theme::scaled(16);
}
} // namespace

Browser::Browser(WindowPtr window, const Rect& place, std::vector<Column> columns, Callbacks callbacks)
    : m_window(window), m_place(place), m_columns(std::move(columns)), m_callbacks(std::move(callbacks))
{
    const Rect right = {int16_t(place.top + 1), int16_t(place.right - theme::scaled(theme::scroll_bar_width) - 1),
                        int16_t(place.bottom - 1), int16_t(place.right - 1)};
    m_bar = NewControl(window, &right, nullptr, true, 0, 0, 0, scrollBarProc, 0);
}

Browser::~Browser()
{
    DisposeControl(m_bar);
}

// Entries

size_t Browser::IndexOf(uint32_t entry) const
{
    return size_t(std::find_if(m_rows.begin(), m_rows.end(), [&](const Row& row) { return row.entry == entry; }) -
                  m_rows.begin());
}

bool Browser::Has(uint32_t entry) const
{
    return entry != 0 && IndexOf(entry) < m_rows.size();
}

void Browser::Add(uint32_t container, const std::vector<uint32_t>& entries)
{
    size_t at = container == 0 ? m_rows.size() : IndexOf(container);
    const int depth = at < m_rows.size() ? m_rows[at].depth + 1 : 0;
    if (at < m_rows.size())
        for (++at; at < m_rows.size() && m_rows[at].depth >= depth;)
            ++at;
    std::vector<Row> added;
    for (const uint32_t entry : entries)
        if (!Has(entry))
            added.push_back({entry, container, depth, false});
    m_rows.insert(m_rows.begin() + ptrdiff_t(at), added.begin(), added.end());
    ScrollTo(m_first_line);
    Draw();
}

void Browser::Open(uint32_t container, bool open)
{
    const size_t index = IndexOf(container);
    if (index == m_rows.size() || m_rows[index].open == open)
        return;
    m_rows[index].open = open;
    const bool filled = index + 1 < m_rows.size() && m_rows[index + 1].container == container;
    if (open && !filled && m_callbacks.opened)
        m_callbacks.opened(container);
    ScrollTo(m_first_line);
    Draw();
}

std::vector<size_t> Browser::Shown() const
{
    std::vector<size_t> shown;
    int closed_depth = INT32_MAX; // what lies deeper is hidden
    for (size_t i = 0; i < m_rows.size(); ++i) {
        if (m_rows[i].depth > closed_depth)
            continue;
        closed_depth = m_rows[i].open ? INT32_MAX : m_rows[i].depth;
        shown.push_back(i);
    }
    return shown;
}

void Browser::Select(uint32_t entry)
{
    const uint32_t before = std::exchange(m_selection, entry);
    if (before == entry)
        return;
    Redraw(before);
    Redraw(entry);
    if (m_callbacks.selected)
        m_callbacks.selected(entry);
}

void Browser::Reveal(uint32_t entry, bool centre)
{
    const auto shown = Shown();
    const auto found = std::find(shown.begin(), shown.end(), IndexOf(entry));
    if (found == shown.end())
        return;
    const auto line = int(found - shown.begin());
    if (centre)
        ScrollTo(line - PageRows() / 2);
    else if (line < m_first_line)
        ScrollTo(line);
    else if (line >= m_first_line + PageRows())
        ScrollTo(line - PageRows() + 1);
    Draw();
}

// Places and drawing

int Browser::PageRows() const
{
    return std::max(1, (m_place.bottom - m_place.top - 2 - header_height()) / row_height());
}

Rect Browser::RowRect(int line) const
{
    const int top = m_place.top + 1 + header_height() + (line - m_first_line) * row_height();
    return toolbox_rect(
        {m_place.left + 1, top, (*m_bar)->contrlRect.left, std::min(top + row_height(), m_place.bottom - 1)});
}

void Browser::ScrollTo(int line)
{
    const int last = std::max(int(Shown().size()) - PageRows(), 0);
    m_first_line = std::clamp(line, 0, last);
    (*m_bar)->contrlMax = int16_t(std::min(last, 32767));
    (*m_bar)->contrlPage = int16_t(PageRows());
    (*m_bar)->contrlValue = int16_t(std::min(m_first_line, 32767));
}

void Browser::DrawHeader()
{
    PortGraphics graphics(*m_window);
    const RECT frame = native_rect(m_place);
    graphics.FillRect(frame, theme::field);
    graphics.FillRect({frame.left, frame.top, frame.right, frame.top + header_height()}, theme::caption);
    int left = frame.left + 1;
    for (const Column& column : m_columns) {
        const RECT cell{left, frame.top + 1, left + column.width, frame.top + header_height()};
        draw_item(graphics, cell, column.title, {}, false, false);
        left += column.width;
        graphics.FillRect({left - 1, frame.top + 1, left, frame.bottom - 1}, theme::soft_border);
    }
    graphics.FrameRect(frame, theme::border);
}

void Browser::DrawRow(const Row& row, int line)
{
    PortGraphics graphics(*m_window);
    const RECT rect = native_rect(RowRect(line));
    graphics.Clip(rect);
    const bool lit = row.entry == m_selection;
    graphics.FillRect(rect, lit ? theme::accent : theme::field);
    int left = rect.left;
    for (size_t i = 0; i < m_columns.size(); ++i) {
        const int right = left + m_columns[i].width;
        if (i == 0 && m_callbacks.is_container(row.entry))
            draw_arrow(graphics, {left, rect.top, left + triangle_width(), rect.bottom},
                       row.open ? Direction::Down : Direction::Right, lit ? theme::accent_text : theme::text);
        const int indent = i == 0 ? triangle_width() - theme::scaled(theme::padding) / 2 : 0;
        draw_item(graphics, {left + indent, rect.top, right, rect.bottom}, m_callbacks.text(row.entry, int(i)), {}, lit,
                  false);
        left = right;
    }
}

void Browser::Draw()
{
    if (!m_window->visible)
        return;
    DrawHeader();
    const auto shown = Shown();
    for (int line = m_first_line; line < int(shown.size()) && line <= m_first_line + PageRows(); ++line)
        if (RowRect(line).top < m_place.bottom - 1)
            DrawRow(m_rows[shown[size_t(line)]], line);
    Draw1Control(m_bar);
}

void Browser::Redraw(uint32_t entry)
{
    if (entry == 0) {
        Draw();
        return;
    }
    const auto shown = Shown();
    for (int line = m_first_line; line < int(shown.size()) && line <= m_first_line + PageRows(); ++line)
        if (m_rows[shown[size_t(line)]].entry == entry && m_window->visible && RowRect(line).top < m_place.bottom - 1)
            DrawRow(m_rows[shown[size_t(line)]], line);
}

// Mouse and keys

void Browser::ClickBar(Point point)
{
    const auto part = scroll_part(native_rect((*m_bar)->contrlRect), scroll_state(**m_bar), {point.h, point.v});
    using Part = ScrollBarState::Part;
    if (part == Part::None)
        return;
    if (part == Part::Thumb) {
        track_thumb(m_bar, point, [&] {
            ScrollTo((*m_bar)->contrlValue);
            Draw();
        });
        return;
    }
    const int page = std::max(PageRows() - 1, 1);
    const int step = part == Part::Back ? -1 : part == Part::Forward ? 1 : part == Part::PageBack ? -page : page;
    repeat_while_held([] { return true; },
                      [&] {
                          ScrollTo(m_first_line + step);
                          Draw();
                      });
}

void Browser::Click(Point point)
{
    if (MacPtInRect(point, &(*m_bar)->contrlRect)) {
        ClickBar(point);
        return;
    }
    const auto shown = Shown();
    const int line = m_first_line + (point.v - RowRect(m_first_line).top) / row_height();
    if (!MacPtInRect(point, &m_place) || point.v < RowRect(m_first_line).top || line >= int(shown.size()))
        return;
    const Row row = m_rows[shown[size_t(line)]];
    if (m_callbacks.is_container(row.entry) && point.h < m_place.left + 1 + triangle_width())
        Open(row.entry, !row.open);
    else
        Select(row.entry);
}

bool Browser::Key(uint8_t character)
{
    const auto shown = Shown();
    const auto found = std::find(shown.begin(), shown.end(), IndexOf(m_selection));
    const auto line = int(found - shown.begin());
    const bool any = found != shown.end();
    if (any && (character == kRightArrowCharacter || character == kLeftArrowCharacter)) {
        if (m_callbacks.is_container(m_selection))
            Open(m_selection, character == kRightArrowCharacter);
        return true;
    }
    const int step = character == kUpArrowCharacter ? -1 : character == kDownArrowCharacter ? 1 : 0;
    if (step == 0 || shown.empty())
        return false;
    const int next = any ? std::clamp(line + step, 0, int(shown.size()) - 1) : 0;
    const uint32_t entry = m_rows[shown[size_t(next)]].entry;
    Select(entry);
    Reveal(entry, false);
    return true;
}
