#include "tavolin/document/compositing/document_run.h"

#include "riplib/picture_database.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/picture.h"
#include "tavolin/document/pixels/colour_blending.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/wet_paint.h"

#include <algorithm>

DocumentRun::Part DocumentRun::Inside(const Rect& bounds) const
{
    const int across = vertical ? h : v;
    const int low = vertical ? bounds.left : bounds.top, high = vertical ? bounds.right : bounds.bottom;
    if (across < low || across >= high)
        return {};
    const int from = vertical ? v : h;
    const int start = std::max(0, (vertical ? bounds.top : bounds.left) - from);
    const int end = std::min(count, (vertical ? bounds.bottom : bounds.right) - from);
    return start < end ? Part{start, end - start} : Part{};
}

DocumentRun DocumentRun::From(const Part& part) const
{
    return vertical ? DocumentRun{v + part.start, h, part.count, true}
                    : DocumentRun{v, h + part.start, part.count, false};
}

Rect DocumentRun::Bounds() const
{
    return {to_short(v), to_short(h), to_short(vertical ? v + count : v + 1), to_short(vertical ? h + 1 : h + count)};
}

void read_under_run(const picture_database& database, const picture& owner, const DocumentRun& run, uint32_t* out)
{
    const int row = run.v - owner.origin_v, column = run.h - owner.origin_h;
    if (run.vertical)
        database->pb_get_column_extended(row, column, run.count, out);
    else
        database->pb_get_extended(row, column, run.count, out);
}

void read_painted_run(const picture& owner, const DocumentRun& run, uint32_t* out)
{
    read_under_run(owner.pixels, owner, run, out);
    add_wet_paint(owner, run, out);
}

void add_wet_paint(const picture& owner, const DocumentRun& run, uint32_t* out)
{
    if (!has_wet_paint(owner))
        return;
    const int row = run.v - owner.origin_v, column = run.h - owner.origin_h;
    if (!run.vertical) {
        apply_wet_paint(owner, row, column, run.count, out);
        return;
    }
    for (int i = 0; i < run.count; ++i)
        apply_wet_paint(owner, row + i, column, 1, out + i);
}

void weaken_by_mask(const cruiser& masked, const DocumentRun& run, uint32_t* pixels)
{
    thread_local std::vector<uint8_t> values;
    values.resize(run.count);
    read_layer_mask_block(*masked.layer_mask, run.Bounds(), values.data());
    for (int i = 0; i < run.count; ++i)
        pixels[i] = masked_pixel(pixels[i], values[i]);
}
