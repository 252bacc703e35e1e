#include "bristlon/engine/buffers.h"

#include "bristlon/engine/engine.h"
#include "bristlon/engine/state.h"
#include "bristlon/store/source_area.h"
#include "bristlon/store/store_entries.h"
#include "bristlon/store/well.h"

#include <new>

namespace bristlon
{

DabBuffers buffers;

namespace
{

template <class Value>
bool grow(std::vector<Value>& buffer, size_t size)
{
    if (buffer.size() >= size)
        return true;
    if (!host.tile_memory_prep(int64_t(size * sizeof(Value))))
        return false;
    try {
        buffer.resize(size);
    } catch (const std::bad_alloc&) {
        return false;
    }
    return true;
}

bool stores_with(StoreDabProc entry)
{
    return *context.store_dab_proc == entry || (store_chain.level_row && store_chain.level == entry);
}

} // namespace

bool ready_buffers()
{
    if (!is_classic_dab(variant().dab_type) || variant().stroke_type == StrokeType::DuridAzar)
        return true;
    const size_t height = size_t(*context.dab_height), width = size_t(*context.dab_width);
    const Rect& well = *context.well_buff_rect;
    const size_t well_size = size_t(well.bottom - well.top) * size_t(well.right - well.left);

    bool ready = true;
    if (stores_with(store_dab_clone) || stores_with(store_level_with_well) || stores_with(store_dab_drop) ||
        stores_with(store_level_drop))
        ready &= grow(buffers.pixels, height * width);
    if (stores_with(store_dab_filtered_grain))
        ready &=
            grow(buffers.bordered_grain, (height + 2) * (width + 2)) && grow(buffers.filtered_grain, height * width);
    if (use_pixel_well())
        ready &= grow(buffers.well_color, well_size) && grow(buffers.well_pickup, well_size) &&
                 grow(buffers.layer_row, size_t(well.right - well.left));
    if (use_pixel_well_depth())
        ready &= grow(buffers.well_depth, well_size) && grow(buffers.well_depth_pickup, well_size);
    return ready;
}

} // namespace bristlon

void allocate_brush_buffers()
{
    bristlon::buffers = {};
    bristlon::color_source = bristlon::depth_source = {};
    bristlon::ready_buffers();
}

bool test_brush_buffers_allocated()
{
    return bristlon::ready_buffers();
}
