#include "tavolin/document/nozzle_cells.h"

#include "tavolin/document/canvas.h"

#include <algorithm>
#include <map>

namespace
{

struct NozzlePicture {
    StructuredCloneParams cells;
    int height, width; // as it was then
};

std::map<const canvas*, NozzlePicture>& nozzle_pictures()
{
    static auto& all = *new std::map<const canvas*, NozzlePicture>; // documents that end with the program ask for it
    return all;
}

int16_t scaled(int16_t side, int now, int before)
{
    return int16_t(std::max((int64_t(side) * now + before / 2) / before, int64_t(1)));
}

} // namespace

void set_nozzle_cells(const canvas& document, const StructuredCloneParams& cells)
{
    nozzle_pictures()[&document] = {cells, document.height, document.width};
}

std::optional<StructuredCloneParams> nozzle_cells_of(const canvas& document)
{
    const auto found = nozzle_pictures().find(&document);
    if (found == nozzle_pictures().end())
        return {};
    const NozzlePicture& known = found->second;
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

void forget_nozzle_cells(const canvas& document)
{
    nozzle_pictures().erase(&document);
}
