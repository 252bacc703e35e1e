#include "bristlon/engine/buffers.h"
#include "bristlon/engine/state.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/pixels.h"
#include "bristlon/store/depth_level.h"
#include "bristlon/store/row_procedures.h"
#include "bristlon/store/weights.h"
#include "riplib/tile.h"

#include <cstdlib>

namespace bristlon
{

uint16_t mean_level;

namespace
{

constexpr int32_t middle_level = 0x8000;
constexpr int32_t highest_level = 0xFFFF;

int32_t level_around; // the mean depth beyond the dab

// Toward the middle, but not past it.
int32_t limited(int32_t level, int32_t step)
{
    return level <= middle_level ? std::min(level + step, middle_level) : std::max(level - step, middle_level);
}

uint32_t with_level(uint32_t cell, int32_t level)
{
    return (cell & 0xFFFF0000) | uint32_t(std::clamp(level, 0, highest_level));
}

// Calls `change(level, weight, i)` for every touched cell, weights running to 65535, and stores what it gives.
template <class Change>
void change_levels(const StoreRowRec& run, const Change& change)
{
    int32_t weights[tile_size];
    const bool any = weigh_run<int32_t>(
        run, weights, 0, [&](int i) { return run.mask[i] * 257; },
        [&](int i, uint32_t m) { return (m * run.mask[i] * 257 + 128) >> 8; });
    for (int i = 0; any && i < run.count; ++i)
        if (weights[i])
            run.depth[i] = with_level(run.depth[i], change(int32_t(run.depth[i] & 0xFFFF), weights[i], i));
}

// What a stroke has raised lies under the next dab as well: lifted to that and raised again, its paint would pile up
// to the highest level. So it is lifted no higher than the surroundings are; and where it digs, the other way round.
int32_t level_to_smooth_to(int32_t level, const BrushStateRec& state)
{
    const int32_t mean = mean_level;
    if (state.depth_amount_8 <= 0)
        return mean;
    if (state.z_drawing_mask & ImpastoDrawFlags::Subtract)
        return level > mean ? std::clamp(level_around, mean, level) : mean;
    return level < mean ? std::clamp(level_around, level, mean) : mean;
}

int32_t smoothed(int32_t level, int32_t weight, const BrushStateRec& state)
{
    if (state.smoothing <= 0)
        return level;
    const int64_t toward_mean = int64_t(level_to_smooth_to(level, state) - level) * weight >> 16;
    return int32_t(level + (toward_mean * state.smoothing_8 >> 8));
}

// Raises, or digs, by `step(weight, i)`.
template <class Step>
void raise_levels(const StoreRowRec& run, const BrushStateRec& state, const Step& step)
{
    const bool digs = state.z_drawing_mask & ImpastoDrawFlags::Subtract;
    change_levels(run, [&](int32_t level, int32_t weight, int i) {
        const int64_t change = step(weight, i);
        return int32_t(
            std::clamp<int64_t>(smoothed(level, weight, state) + (digs ? -change : change), 0, highest_level));
    });
}

bool inverts(const BrushStateRec& state)
{
    return state.z_drawing_mask & ImpastoDrawFlags::Invert;
}

} // namespace

void measure_mean_level(PictureRecord& target, Point where, const BrushStateRec& state)
{
    if (state.smoothing <= 0) // nobody asks
        return;
    const auto mean_within = [&](double size) {
        return host.get_depth_averaged(&target, where.h, where.v, to_fixed(size * variant().radius));
    };
    mean_level = mean_within(0.66);
    if (state.depth_amount_8 > 0)
        level_around = mean_within(3.4);
}

void level_pen(const StoreRowRec& run, const BrushStateRec& state)
{
    raise_levels(run, state, [&](int32_t weight, int) { return int64_t(state.depth_amount_8) * weight >> 15; });
}

void level_pen_limit(const StoreRowRec& run, const BrushStateRec& state)
{
    change_levels(run, [&](int32_t level, int32_t weight, int) {
        return limited(smoothed(level, weight, state), int32_t(int64_t(state.depth_amount_8) * weight >> 15));
    });
}

void level_pen_grain(const StoreRowRec& run, const BrushStateRec& state)
{
    const uint8_t inverse = inverts(state) ? 0xFF : 0;
    raise_levels(run, state, [&](int32_t weight, int i) {
        return (run.grain[i] ^ inverse) * (int64_t(state.depth_amount_8) * weight >> 8) >> 15;
    });
}

void level_original_lum(const StoreRowRec& run, const BrushStateRec& state)
{
    raise_levels(run, state, [&](int32_t weight, int i) {
        const uint32_t pixel = run.source[i];
        const int32_t bright = 77 * red_of(pixel) + 152 * green_of(pixel) + 28 * blue_of(pixel);
        return (int64_t(state.depth_amount_8) * weight >> 8) * ((inverts(state) ? 0xFFFF - bright : bright) >> 4) >> 19;
    });
}

void level_weaving(const StoreRowRec& run, const BrushStateRec& state)
{
    raise_levels(run, state, [&](int32_t weight, int i) {
        const int32_t saturation = red_of(rgb_to_hls(run.source[i]));
        return (int64_t(state.depth_amount_8) * weight >> 8) * (inverts(state) ? 255 - saturation : saturation) >> 12;
    });
}

void level_toward_well(const StoreRowRec& run, const BrushStateRec&)
{
    change_levels(run, [&](int32_t level, int32_t weight, int i) {
        const int64_t carried = run.source[i] & 0xFFFF;
        return int32_t((int64_t(0xFFFF - weight) * level + carried * weight) >> 16);
    });
}

void depth_well_raise(uint32_t* depths, int count)
{
    const BrushStateRec& state = brush_state();
    if (state.depth_amount <= 0)
        return;
    const int32_t step = state.depth_amount >> 12;
    const bool limits = variant().z_drawing_type == ImpastoDepthMethod::PenLimit;
    const bool digs = state.z_drawing_mask & ImpastoDrawFlags::Subtract;
    for (int i = 0; i < count; ++i) {
        const int32_t level = int32_t(depths[i] & 0xFFFF);
        depths[i] = with_level(0, limits ? limited(level, step) : digs ? level - step : level + step);
    }
}

namespace
{

// The cells between a place of the well and where the same paint was a dab ago.
struct SmearPath {
    SmearPath(int dv, int dh, int longest)
        : down(dv > 0   ? 1
               : dv < 0 ? -1
                        : 0),
          across(dh > 0   ? 1
                 : dh < 0 ? -1
                          : 0),
          rows(std::abs(dv)),
          columns(std::abs(dh)),
          steep(columns < rows),
          length(std::min(rows + columns, longest))
    {
    }

    template <class Visit>
    void Walk(const Visit& visit) const
    {
        int row = 0, column = 0; // from the place
        const int longer = steep ? rows : columns, shorter = steep ? columns : rows;
        int error = std::min(-(longer >> 1), -1) + shorter;
        (steep ? row : column) += steep ? down : across;
        visit(row, column);
        for (int i = 1; i < length; ++i) {
            const bool along = error < 0;
            if (along == steep)
                row += down;
            else
                column += across;
            error += along ? shorter : -longer;
            visit(row, column);
        }
    }

    int down, across;
    int rows, columns;
    bool steep;
    int length;
};

// Of the cells that lie `across` of each place in a row, or else at its end.
void add_levels(uint32_t* sums, const uint32_t* row, int columns, int across)
{
    const int first = std::clamp(-across, 0, columns), end = std::clamp(columns - across, 0, columns);
    const auto level = [row](int column) { return row[column] & 0xFFFF; };
    for (int column = 0; column < first; ++column)
        sums[column] += level(0);
    for (int column = first; column < end; ++column)
        sums[column] += level(column + across);
    for (int column = end; column < columns; ++column)
        sums[column] += level(columns - 1);
}

} // namespace

void depth_well_smear(uint32_t* depths, int stride, int rows, int columns, int dv, int dh)
{
    constexpr float least_smoothing = 0.001f;
    const float smoothing = variant().smoothing;
    const SmearPath path(dv, dh, rows + columns);
    if (path.length == 0 || !(smoothing >= least_smoothing))
        return;
    std::vector<uint32_t>& means = buffers.well_depth_pickup; // read anew after this
    for (int row = 0; row < rows; ++row) {
        uint32_t* const sums = &means[size_t(row) * size_t(columns)];
        std::fill_n(sums, columns, 0);
        path.Walk([&](int down, int across) {
            add_levels(sums, depths + ptrdiff_t(std::clamp(row + down, 0, rows - 1)) * stride, columns, across);
        });
        for (int column = 0; column < columns; ++column)
            sums[column] /= uint32_t(path.length);
    }
    const uint64_t share = uint64_t(std::min(int(std::min(smoothing, 2.0f) * 32768 + 0.5), 0xFFFF));
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column) {
            uint32_t& depth = depths[ptrdiff_t(row) * stride + column];
            const uint64_t mean = means[size_t(row) * size_t(columns) + size_t(column)];
            const uint64_t mixed = ((depth & 0xFFFF) * (0xFFFF - share) + 0x8000 + mean * share) >> 16;
            depth = (depth & 0xFFFF0000) | uint32_t(mixed);
        }
}

} // namespace bristlon
