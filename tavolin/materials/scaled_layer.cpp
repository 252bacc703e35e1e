#include "tavolin/materials/scaled_layer.h"

#include "bristlon/host/stroke.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/pixels/resampling.h"
#include "tavolin/document/rects.h"

#include <algorithm>
#include <utility>

namespace
{

database_row_cursor rows_of(const layer& picture, const Rect& part)
{
    return {.database = picture.pixels,
            .height = rect_height(part),
            .width = rect_width(part),
            .left = part.left,
            .top = part.top};
}

bool resample_part(const layer& from, const Rect& part, const layer& to, const Rect& place)
{
    database_row_cursor source = rows_of(from, part), made = rows_of(to, place);
    const RowFormat format = from.masking_inverted ? RowFormat::Colour : RowFormat::Paint;
    const ResampleJob job = {source.height, source.width, made.height, made.width, format};
    return resample_rows(
               job, [&](uint32_t* row) { read_database_row(source, row); },
               [&](const uint32_t* row) { return write_database_row(made, row), true; }) == ResampleResult::Done;
}

OwnedCruiser<layer> clear_copy(const layer& original, int height, int width)
{
    OwnedCruiser<layer> made(new_layer(height, width, clear_pixel));
    if (made) {
        made->name = original.name;
        made->bounds = made->Whole();
    }
    return made;
}

// A row or column of cells has room on its side of the picture.
int scaled_cell_side(int side, int count, Fixed scale)
{
    return std::clamp<int>(scaled_side(side, scale), 1, std::max(largest_scaled_side / count, 1));
}

} // namespace

OwnedCruiser<layer> scaled_layer(const layer& original, int height, int width)
{
    OwnedCruiser<layer> made = clear_copy(original, height, width);
    return made && resample_part(original, original.Whole(), *made, made->Whole()) ? std::move(made) : nullptr;
}

OwnedCruiser<layer> scaled_cells(const layer& original, const StructuredCloneParams& cells, Fixed scale)
{
    const int rows = original.height / cells.height, columns = original.width / cells.width;
    const int height = scaled_cell_side(cells.height, rows, scale);
    const int width = scaled_cell_side(cells.width, columns, scale);
    OwnedCruiser<layer> made = clear_copy(original, rows * height, columns * width);
    if (!made)
        return nullptr;
    const auto cell_at = [](int row, int column, int height, int width) {
        return Rect{int16_t(row * height), int16_t(column * width), int16_t((row + 1) * height),
                    int16_t((column + 1) * width)};
    };
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column)
            if (!resample_part(original, cell_at(row, column, cells.height, cells.width), *made,
                               cell_at(row, column, height, width)))
                return nullptr;
    return made;
}

int16_t scaled_side(int side, Fixed scale)
{
    return int16_t(std::clamp((int64_t(side) * scale + 0x8000) >> 16, int64_t(1), int64_t(largest_scaled_side)));
}
