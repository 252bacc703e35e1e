#include "tavolin/interface/palette_rows.h"

#include "platform/drawing/theme.h"

namespace
{

constexpr int margin = 10, gap = 8;

void place_cells(const PaletteRow& row, int left, int right, int top)
{
    const int between = theme::scaled(gap), bottom = top + theme::scaled(row.height);
    int free = right - left - between * (int(row.cells.size()) - 1), sharing = 0;
    for (const PaletteRow::Cell& cell : row.cells) {
        free -= theme::scaled(cell.width);
        sharing += cell.width == 0;
    }
    for (const PaletteRow::Cell& cell : row.cells) {
        const int width = cell.width ? theme::scaled(cell.width) : free / sharing;
        if (cell.item)
            cell.item->SetPlace({left, top, left + width, bottom});
        left += width + between;
    }
}

} // namespace

int height_of_rows(std::span<const PaletteRow> rows)
{
    int height = 2 * margin - gap;
    for (const PaletteRow& row : rows)
        height += row.height + gap;
    return theme::scaled(height);
}

void place_rows(std::span<const PaletteRow> rows, int width)
{
    int top = theme::scaled(margin);
    for (const PaletteRow& row : rows) {
        place_cells(row, theme::scaled(margin), width - theme::scaled(margin), top);
        top += theme::scaled(row.height + gap);
    }
}
