#include "tavolin/materials/pattern_tile.h"

#include "bristlon/shared/fixed_math.h"

namespace
{

// Which tile a place lies in.
int tile_of(int place, int length)
{
    return (place - wrapped(place, length)) / length;
}

} // namespace

void PatternTile::GetRun(int row, int column, int count, uint32_t* run) const
{
    const int across = kind == WrapKind::ShiftedRows ? tile_of(row, height) * shift : 0;
    for (int i = 0; i < count; ++i) {
        const int down = kind == WrapKind::ShiftedColumns ? tile_of(column + i, width) * shift : 0;
        run[i] = pixels[size_t(wrapped(row - down, height) * width + wrapped(column + i - across, width))];
    }
}
