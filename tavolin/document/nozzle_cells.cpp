#include "tavolin/document/nozzle_cells.h"

#include "tavolin/document/canvas.h"

#include <algorithm>

struct NozzlePicture {
    StructuredCloneParams cells;
    int height, width; // as it was then
};

namespace
{

int16_t scaled(int16_t side, int now, int before)
{
    return int16_t(std::max((int64_t(side) * now + before / 2) / before, int64_t(1)));
}

} // namespace

void set_nozzle_cells(canvas& document, const StructuredCloneParams& cells)
{
    document.nozzle_picture = std::make_shared<NozzlePicture>(NozzlePicture{cells, document.height, document.width});
}

std::optional<StructuredCloneParams> nozzle_cells_of(const canvas& document)
{
    if (!document.nozzle_picture)
        return {};
    const NozzlePicture& known = *document.nozzle_picture;
    StructuredCloneParams cells = known.cells;
    // A canvas that only became larger or smaller has cells of the same size.
    const int64_t difference = int64_t(document.width) * known.height - int64_t(document.height) * known.width;
    if (std::abs(difference) <= std::max(known.height, known.width)) {
        cells.width = scaled(cells.width, document.width, known.width);
        cells.height = scaled(cells.height, document.height, known.height);
    }
    int64_t count = 1;
    for (int rank = 0; rank < cells.rank_dimensions; ++rank)
        count *= cells.rank_counts[rank];
    const int columns = document.width / cells.width, rows = document.height / cells.height;
    if (count < 1 || count > int64_t(columns) * rows)
        return {};
    cells.columns = int16_t(columns);
    return cells;
}
