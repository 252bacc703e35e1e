#include "bristlon/engine/buffers.h"
#include "bristlon/engine/state.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/store/depth_level.h"
#include "bristlon/store/source_area.h"
#include "bristlon/store/well.h"
#include "bristlon/store/well_block.h"
#include "bristlon/store/well_steps.h"
#include "riplib/picture_database.h"

using namespace bristlon;

namespace
{

// The depths that the brush carries, one a place of the well.
struct DepthWell {
    Rect valid = {}; // the part that was under the last dab, around its centre
    bool fresh = false;
    Point last = {};
};
DepthWell well;

int stride()
{
    return context.well_buff_rect->right - context.well_buff_rect->left;
}

uint32_t* cell_at(std::vector<uint32_t>& cells, int v, int h)
{
    const Rect& whole = *context.well_buff_rect;
    return &cells[size_t(v - whole.top) * size_t(stride()) + size_t(h - whole.left)];
}

bool fits(const Rect& reach)
{
    return lies_within(reach, *context.well_buff_rect);
}

void read_depth(const Rect& area, uint32_t* cells)
{
    const PictureRecord& layer = *context.stroke_layer();
    if (!database_ref_is_valid(layer.depth_plane))
        return;
    read_painted_block(area, cells, stride(),
                       [&](int v, int h, int count, uint32_t* row) { layer.depth_plane->pb_get(v, h, count, row); });
}

// A dab that reaches farther than the last one continues its edges.
void extend_to(const Rect& reach)
{
    const Rect& valid = well.valid;
    for (int v = reach.top; v < reach.bottom; ++v)
        for (int h = reach.left; h < reach.right; ++h)
            if (v < valid.top || v >= valid.bottom || h < valid.left || h >= valid.right)
                *cell_at(buffers.well_depth, v, h) =
                    *cell_at(buffers.well_depth, std::clamp<int>(v, valid.top, valid.bottom - 1),
                             std::clamp<int>(h, valid.left, valid.right - 1));
}

} // namespace

void pixel_well_depth_init(Point point)
{
    if (!ready_buffers() || buffers.well_depth.empty())
        return;
    const Rect& whole = *context.well_buff_rect;
    well = {whole, true, point};
    const Rect area = {int16_t(whole.top + point.v), int16_t(whole.left + point.h), int16_t(whole.bottom + point.v),
                       int16_t(whole.right + point.h)};
    read_depth(area, buffers.well_depth.data());
    buffers.well_depth_pickup = buffers.well_depth;
}

namespace bristlon
{

bool depth_well_is_outgrown(const DabMask& dab)
{
    return !lies_within(dab.RectAt({0, 0}), well.valid);
}

void depth_well_before_dab(Point where, const DabMask& dab)
{
    depth_source = {};
    const Rect reach = dab.RectAt({0, 0}), area = dab.RectAt(where);
    if (buffers.well_depth.empty() || !fits(reach))
        return;
    extend_to(reach);
    if (!meets_target(area))
        return;
    depth_source = {cell_at(buffers.well_depth, reach.top, reach.left), stride(), area};
    for (int row = 0; row < dab.rows; ++row)
        depth_well_raise(depth_source.pixels + ptrdiff_t(row) * stride(), dab.columns);
    if (!std::exchange(well.fresh, false))
        depth_well_smear(depth_source.pixels, stride(), dab.rows, dab.columns, where.v - well.last.v,
                         where.h - well.last.h);
    well.last = where;
    read_depth(area, cell_at(buffers.well_depth_pickup, reach.top, reach.left));
}

void depth_well_after_dab(const DabMask& dab)
{
    const Rect reach = dab.RectAt({0, 0});
    if (buffers.well_depth.empty() || !fits(reach))
        return;
    const uint32_t share = uint32_t(std::clamp(to_fixed(variant().plow), 0, 0xFFFF));
    for (int v = reach.top; v < reach.bottom; ++v)
        for (int h = reach.left; h < reach.right; ++h) {
            uint32_t& carried = *cell_at(buffers.well_depth, v, h);
            const uint32_t picked = *cell_at(buffers.well_depth_pickup, v, h) & 0xFFFF;
            carried =
                uint32_t((uint64_t(share) * picked + uint64_t(0xFFFF - share) * (carried & 0xFFFF) + 0x8000) >> 16);
        }
    well.valid = reach;
}

} // namespace bristlon
