#include "tavolin/interface/drop_down_list.h"

#include "platform/drawing/control_parts.h"
#include "platform/toolbox/quickdraw.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/interface/cell_order.h"
#include "tavolin/upcalls/custom_palettes.h"

#include <algorithm>

namespace
{

constexpr int picture_size = 30, arrow_width = 16, least_room = 20;

std::vector<CellInfo> seen_in(CellView view, std::vector<CellInfo> cells)
{
    for (CellInfo& cell : cells) {
        if (view == CellView::Names)
            cell.picture = nullptr;
        if (view == CellView::Pictures && cell.picture)
            cell.label.clear();
        if (view != CellView::Everything)
            cell.sample = nullptr;
    }
    return cells;
}

} // namespace

void CDropDownListControl::Draw(Graphics& graphics)
{
    const RECT& place = Place();
    const CellInfo cell = CurrentCell();
    PartState state;
    state.disabled = !IsEnabled();
    state.pressed = m_is_open;
    draw_button_frame(graphics, place, state);

    const int height = place.bottom - place.top, edge = theme::scaled(3);
    const int size = std::min(theme::scaled(picture_size), height - 2 * edge);
    float left = float(place.left + theme::scaled(theme::padding));
    if (cell.picture) {
        const FRect picture = {float(place.left + edge), float(place.top + (height - size) / 2), float(size),
                               float(size)};
        graphics.DrawBitmap(*cell.picture, picture,
                            {0, 0, float(cell.picture->Width()), float(cell.picture->Height())});
        left = picture.x + picture.width + float(theme::scaled(theme::padding));
    }
    const RECT arrow = {place.right - theme::scaled(arrow_width), place.top, place.right - edge, place.bottom};
    const uint32_t colour = IsEnabled() ? theme::text : theme::disabled_text;
    draw_arrow(graphics, arrow, Direction::Down, colour);
    const float room = float(arrow.left) - left;
    if (cell.picture && room < float(theme::scaled(least_room)))
        return; // the picture says it
    graphics.SetFont({{}, float(theme::scaled(theme::text_size))});
    graphics.DrawString(cell.label, {left, float(place.top), room, float(height)}, colour,
                        {Align::Near, Align::Centre, false, true, false});
}

std::vector<CellInfo> CDropDownListControl::ArrangedCells() const
{
    std::vector<CellInfo> cells = Cells();
    arrange_cells(cells, Order());
    return cells;
}

void CDropDownListControl::Click(const EventRecord&)
{
    std::vector<CellInfo> cells = ArrangedCells();
    // Without a name nothing is chosen yet.
    const std::string present = CurrentCell().name;
    Point corner = {int16_t(Place().top), int16_t(Place().left)};
    LocalToGlobal(&corner);
    const RECT anchor = {corner.h, corner.v, corner.h + Place().right - Place().left,
                         corner.v + Place().bottom - Place().top};
    m_is_open = true;
    Redraw(true);
    const bool is_empty = cells.empty();
    const CellDrags drags = {!is_empty && MakeCommand(cells.front()), !is_empty && !Order().kind.empty()};
    if (is_empty)
        cells.push_back({{}, StringTable::Instance().Lookup(L"Lists", L"Empty"), nullptr, nullptr});
    CellAnswer answer;
    int present_cell = -1;
    do {
        if (answer.place >= 0) {
            const auto from = cells.begin() + answer.cell, to = cells.begin() + answer.place;
            from < to ? std::rotate(from, from + 1, to + 1) : std::rotate(to, from, from + 1);
            keep_cell_order(cells, Order());
        }
        const auto current = present.empty() ? cells.end() : std::ranges::find(cells, present, &CellInfo::name);
        present_cell = current == cells.end() ? -1 : int(current - cells.begin());
        answer = choose_cell(seen_in(View(), cells), present_cell, anchor, drags);
    } while (answer.place >= 0);
    m_is_open = false;
    Redraw(true);
    if (answer.cell < 0 || is_empty)
        return;
    const CellInfo& cell = cells[size_t(answer.cell)];
    if (answer.dragged)
        drop_palette_command(MakeCommand(cell), cell.picture, {int16_t(answer.where.y), int16_t(answer.where.x)});
    else if (ActsAgain() || answer.cell != present_cell)
        SelectionChanged(cell);
}

bool CDropDownListControl::Take(const palette_obj& sender)
{
    if (!IsEnabled() || !sender.HasShortValue())
        return false;
    const std::vector<CellInfo> cells = ArrangedCells();
    const int cell = sender.GetShortValue();
    if (cell < 0 || cell >= int(cells.size()))
        return false;
    SelectionChanged(cells[size_t(cell)]);
    Redraw(false);
    return true;
}
