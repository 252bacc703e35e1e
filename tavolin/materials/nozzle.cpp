#include "tavolin/materials/nozzle.h"

#include "tavolin/document/layer.h"
#include "tavolin/document/mip.h"
#include "tavolin/interface/objects.h"
#include "tavolin/materials/library_items.h"
#include "tavolin/materials/material_libraries.h"

#include <algorithm>

namespace
{

constexpr int16_t nozzle_object = 234;

std::string& name_in_use()
{
    static std::string name;
    return name;
}

} // namespace

StructuredCloneParams& current_nozzle()
{
    static int16_t rank_counters[3] = {};
    static StructuredCloneParams nozzle = {
        .rank_dimensions = 1,
        .rank_counters = {&rank_counters[0], &rank_counters[1], &rank_counters[2]},
    };
    return nozzle;
}

const std::string& current_nozzle_name()
{
    return name_in_use();
}

bool use_nozzle(layer* picture, const StructuredCloneParams& cells, const std::string& name)
{
    StructuredCloneParams& nozzle = current_nozzle();
    const bool has_cells = cells.width > 0 && cells.height > 0 && cells.rank_counts[0] > 0 &&
                           cells.width <= picture->width && cells.height <= picture->height;
    if (!has_cells) {
        release_cruiser(picture);
        return false;
    }
    if (!picture->attachment)
        attach_reduced_copies(*picture, true, picture->width / cells.width, picture->height / cells.height);
    if (nozzle.nozzle)
        release_cruiser(static_cast<layer*>(nozzle.nozzle));
    nozzle.nozzle = picture;
    nozzle.width = cells.width;
    nozzle.height = cells.height;
    nozzle.columns = int16_t(picture->width / cells.width);
    nozzle.rank_dimensions = std::clamp<int16_t>(cells.rank_dimensions, 1, 3);
    std::ranges::copy(cells.rank_counts, nozzle.rank_counts);
    nozzle.align_to_grid = cells.align_to_grid;
    for (int16_t* const counter : nozzle.rank_counters)
        *counter = 0;
    name_in_use() = name;
    RedrawObjects(nozzle_object, false);
    return true;
}

bool select_nozzle_by_name(const std::string& name)
{
    const library_item_place item = find_material_item(MaterialKind::Nozzles, name);
    if (!item.library)
        return false;
    StructuredCloneParams cells;
    cruiser* const loaded = load_library_item(*item.library, item.name, {}, &cells);
    if (auto* const picture = dynamic_cast<layer*>(loaded))
        return use_nozzle(picture, cells, item.name);
    if (loaded)
        release_cruiser(loaded);
    return false;
}

bool ensure_nozzle()
{
    if (current_nozzle().nozzle)
        return true;
    const std::vector<library_item_place> items = list_material_items(MaterialKind::Nozzles);
    return std::ranges::any_of(items, [](const library_item_place& item) { return select_nozzle_by_name(item.name); });
}
