#include "bristlon/store/clone_dab.h"

#include "bristlon/dabs/dab_table.h"
#include "bristlon/engine/buffers.h"
#include "bristlon/engine/state.h"
#include "bristlon/shared/random.h"
#include "bristlon/store/clone.h"
#include "bristlon/store/source_area.h"
#include "bristlon/store/store_row.h"
#include "bristlon/store/well.h"
#include "bristlon/store/well_steps.h"

#include <algorithm>

namespace bristlon
{

namespace
{

// How far the source's pixels lie from the dab's.
struct Shift {
    int h, v;
};

// Anywhere that the source has room for the whole dab.
Shift random_shift(const Rect& dab, const PictureRecord& source)
{
    const int rows = source.height - (dab.bottom - dab.top), columns = source.width - (dab.right - dab.left);
    const int top = rows * random_u16() >> 16;
    const int left = columns * random_u16() >> 16;
    return {left - dab.left, top - dab.top};
}

Shift shift_to_source(const Rect& dab, const PictureRecord& source, const BrushStateRec& state)
{
    const bool fits = dab.bottom - dab.top <= source.height && dab.right - dab.left <= source.width;
    if (state.random_clone_place && fits)
        return random_shift(dab, source);
    const Point origin = painted_origin();
    return {*context.clone_offset_h + origin.h, *context.clone_offset_v + origin.v};
}

// The part of the dab that the source has pixels for.
Rect covered_by_source(const Rect& dab, const PictureRecord& source, Shift shift)
{
    if (source.wrap_on)
        return dab;
    return {int16_t(std::max<int>(dab.top, -shift.v)), int16_t(std::max<int>(dab.left, -shift.h)),
            int16_t(std::min<int>(dab.bottom, source.height - shift.v)),
            int16_t(std::min<int>(dab.right, source.width - shift.h))};
}

} // namespace

bool gather_clone_source(const DabMask& mask, Point where, const BrushStateRec& state)
{
    const PictureRecord* source = context.clone_source();
    if (!source || buffers.pixels.empty())
        return false;
    if (buffers.pixels.size() < size_t(mask.rows) * size_t(mask.columns)) {
        host.show_alert_message(alert_dab_too_large);
        return false;
    }
    const bool mapped = store_chain.clone_row_fill != nullptr;
    if (!state.random_clone_place && !mapped)
        host.track_clone_source(where);
    host.mark_target_modified();
    host.reset_impasto_row_cache();

    const Rect dab = mask.RectAt(where);
    if (use_pixel_well())
        return color_source.pixels != nullptr; // loaded before the dab
    color_source = {buffers.pixels.data(), mask.columns, dab};
    if (mapped)
        return true; // the rows come with the runs

    const Shift shift = shift_to_source(dab, *source, state);
    const Rect covered = covered_by_source(dab, *source, shift);
    if (covered.top >= covered.bottom || covered.left >= covered.right)
        return false;
    for (int v = covered.top; v < covered.bottom; ++v)
        clone_get_composited(int16_t(v + shift.v), int16_t(covered.left + shift.h),
                             int16_t(covered.right - covered.left), color_source.At(v, covered.left));
    color_source = {color_source.At(covered.top, covered.left), mask.columns, covered};
    return true;
}

} // namespace bristlon
