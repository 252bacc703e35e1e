#include "tavolin/materials/scaled_layer.h"

#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/pixels/resampling.h"

#include <algorithm>

namespace
{

bool resample_layer(const layer& from, const layer& to)
{
    database_row_cursor source = {.database = from.pixels, .height = from.height, .width = from.width};
    database_row_cursor made = {.database = to.pixels, .height = to.height, .width = to.width};
    const RowFormat format = from.masking_inverted ? RowFormat::Colour : RowFormat::Paint;
    const ResampleJob job = {from.height, from.width, to.height, to.width, format};
    return resample_rows(
               job, [&](uint32_t* row) { read_database_row(source, row); },
               [&](const uint32_t* row) { return write_database_row(made, row), true; }) == ResampleResult::Done;
}

} // namespace

OwnedCruiser<layer> scaled_layer(const layer& original, int height, int width)
{
    OwnedCruiser<layer> made(new_layer(height, width, clear_pixel));
    if (!made || !resample_layer(original, *made))
        return nullptr;
    made->name = original.name;
    made->bounds = made->Whole();
    return made;
}

int16_t scaled_side(int side, Fixed scale)
{
    return int16_t(std::clamp((int64_t(side) * scale + 0x8000) >> 16, int64_t(1), int64_t(largest_scaled_side)));
}
