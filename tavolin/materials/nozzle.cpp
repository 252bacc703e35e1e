#include "tavolin/materials/nozzle.h"

#include "tavolin/document/layer.h"
#include "tavolin/document/pixels/mip.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/materials/library_items.h"
#include "tavolin/materials/material_libraries.h"
#include "tavolin/materials/nozzle_script.h"
#include "tavolin/materials/scaled_layer.h"

#include <algorithm>

namespace
{

constexpr Fixed one = 0x10000;

// The picture as the library has it. What is sprayed is either itself or a scaled copy.
struct Nozzle {
    OwnedCruiser<layer> original;
    OwnedCruiser<layer> scaled;
    StructuredCloneParams cells; // of the original
    std::string name;
    LibraryItemPlace place; // in the libraries
    Fixed scale = one;
};

Nozzle& nozzle()
{
    static Nozzle& current = *new Nozzle; // the pixels cannot be given up after the program's end
    return current;
}

void spray(layer& picture, int16_t height, int16_t width)
{
    if (!picture.attachment)
        attach_reduced_copies(picture, true, picture.width / width, picture.height / height);
    StructuredCloneParams& sprayed = current_nozzle();
    const StructuredCloneParams& cells = nozzle().cells;
    sprayed.nozzle = &picture;
    sprayed.width = width;
    sprayed.height = height;
    sprayed.columns = int16_t(picture.width / width);
    sprayed.rank_dimensions = std::clamp<int16_t>(cells.rank_dimensions, 1, 3);
    std::ranges::copy(cells.rank_counts, sprayed.rank_counts);
    sprayed.align_to_grid = cells.align_to_grid;
    restart_nozzle();
}

} // namespace

StructuredCloneParams& current_nozzle()
{
    static int16_t rank_counters[3] = {};
    static StructuredCloneParams sprayed = {
        .rank_dimensions = 1,
        .rank_counters = {&rank_counters[0], &rank_counters[1], &rank_counters[2]},
    };
    return sprayed;
}

const layer* current_nozzle_picture()
{
    return nozzle().original.get();
}

const StructuredCloneParams& current_nozzle_cells()
{
    return nozzle().cells;
}

void restart_nozzle()
{
    for (int16_t* const counter : current_nozzle().rank_counters)
        *counter = 0;
}

const std::string& get_current_nozzle_name()
{
    return nozzle().name;
}

bool use_nozzle(layer* picture, const StructuredCloneParams& cells, const std::string& name)
{
    OwnedCruiser<layer> taken(picture);
    const bool has_cells = cells.width > 0 && cells.height > 0 && cells.rank_counts[0] > 0 &&
                           cells.width <= picture->width && cells.height <= picture->height;
    if (!has_cells)
        return false;
    nozzle().cells = cells;
    spray(*picture, cells.height, cells.width);
    nozzle().original = std::move(taken);
    nozzle().scaled.reset();
    nozzle().scale = one;
    nozzle().name = name;
    nozzle().place = {};
    RedrawObjects(objects::current_nozzle, false);
    RedrawObjects(objects::nozzle_name, false);
    RedrawObjects(objects::nozzle_scale, false);
    RedrawObjects(objects::nozzle_on_grid, false);
    return true;
}

const LibraryItemPlace& current_nozzle_place()
{
    return nozzle().place;
}

void current_nozzle_renamed(const std::string& name)
{
    if (!name.empty()) {
        nozzle().name = nozzle().place.name = name;
        return record_nozzle_change();
    }
    const std::vector<LibraryItemPlace> items = list_material_items(MaterialKind::Nozzles);
    if (std::ranges::none_of(items, select_nozzle_entry)) { // it goes on without a place
        nozzle().name.clear();
        nozzle().place = {};
    }
}

bool select_nozzle_by_name(const std::string& name)
{
    return select_nozzle_entry(find_material_item(MaterialKind::Nozzles, name));
}

bool select_nozzle_entry(const LibraryItemPlace& item)
{
    if (!item.library)
        return false;
    StructuredCloneParams cells;
    OwnedCruiser<cruiser> loaded(load_library_item(*item.library, item.name, {}, &cells));
    if (!dynamic_cast<layer*>(loaded.get()) || !use_nozzle(static_cast<layer*>(loaded.release()), cells, item.name))
        return false;
    nozzle().place = item;
    record_nozzle_change();
    return true;
}

bool ensure_nozzle()
{
    if (current_nozzle().nozzle)
        return true;
    const std::vector<LibraryItemPlace> items = list_material_items(MaterialKind::Nozzles);
    return std::ranges::any_of(items, select_nozzle_entry);
}

void forget_nozzle()
{
    current_nozzle().nozzle = nullptr;
    nozzle() = {};
    RedrawObjects(objects::current_nozzle, false);
    RedrawObjects(objects::nozzle_name, false);
}

Fixed get_nozzle_scale()
{
    return nozzle().scale;
}

void set_nozzle_scale(Fixed scale)
{
    if (!ensure_nozzle() || scale == nozzle().scale || scale <= 0)
        return;
    const layer& original = *nozzle().original;
    const StructuredCloneParams& cells = nozzle().cells;
    const int rows = original.height / cells.height, columns = original.width / cells.width;
    OwnedCruiser<layer> scaled;
    if (scale != one) {
        scaled = scaled_cells(original, cells, scale);
        if (!scaled)
            return;
    }
    layer& sprayed = scaled ? *scaled : *nozzle().original;
    spray(sprayed, int16_t(sprayed.height / rows), int16_t(sprayed.width / columns));
    nozzle().scaled = std::move(scaled);
    nozzle().scale = scale;
    RedrawObjects(objects::nozzle_scale, false);
}

bool nozzle_is_on_grid()
{
    return current_nozzle().align_to_grid;
}

void set_nozzle_on_grid(bool on)
{
    if (on == nozzle_is_on_grid() || !ensure_nozzle())
        return;
    nozzle().cells.align_to_grid = current_nozzle().align_to_grid = on;
    RedrawObjects(objects::nozzle_on_grid, false);
}
