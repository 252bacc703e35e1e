#include "tavolin/effects/focus/depth_of_field.h"

#include "bristlon/shared/pixels.h"
#include "nxcore/memory/thread_errors.h"
#include "platform/drawing/vectors.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/effects/focus/colour_sum.h"
#include "tavolin/effects/surroundings.h"
#include "tavolin/scripts/settings_commands.h"

#include <omp.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

namespace
{

constexpr SettingsCommand record = {"variable_blur_concentration", 257};
constexpr int16_t interface_texts = 400, progress_title = 3;
constexpr Fixed one = 0x10000, largest_radius = 100 * one;

std::vector<ScriptSetting> settings_of(DepthOfField& depth)
{
    return {fixed_setting("maximum", depth.maximum, {}, "%8.3f"), fixed_setting("minimum", depth.minimum, {}, "%8.3f"),
            short_setting("using", depth.source, {1, 32767})};
}

constexpr int lanes = 8;

const EightFloats& eight_at(const float* values)
{
    return *reinterpret_cast<const EightFloats*>(values);
}

// A disc whose weights fall smoothly from the middle to nothing at its edge. Large ones weigh squares of 2 or 4 pixels
// a side at once: within these their weights hardly differ.
class DiscKernel
{
public:
    // As the pixels of one place in their squares see it. Rows are filled up with zeros.
    struct Grid {
        struct Row {
            size_t weights;
            int first, end; // columns; the others weigh nothing
        };
        std::vector<Row> rows;
        float total = 0;
    };

    void Build(float radius)
    {
        constexpr float least_for_squares[] = {16, 32};
        m_level = int(std::ranges::count_if(least_for_squares, [&](float least) { return radius >= least; }));
        const int side = 1 << m_level;
        m_reach = int(std::ceil((radius + float(side - 1) / 2 - 0.5f) / float(side)));
        m_weights.clear();
        m_grids.assign(size_t(side) * size_t(side), {});
        for (int v = 0; v < side; ++v)
            for (int h = 0; h < side; ++h)
                BuildGrid(m_grids[size_t(v * side + h)], radius, float(side - 1) / 2 - float(v),
                          float(side - 1) / 2 - float(h));
    }

    int Level() const { return m_level; } // the squares' sides are so many times doubled
    int Reach() const { return m_reach; } // in squares
    int ReachInPixels() const { return (m_reach + (m_level > 0)) << m_level; }
    const Grid& GridAt(int v, int h) const
    {
        const int side = 1 << m_level;
        return m_grids[size_t((v & (side - 1)) * side + (h & (side - 1)))];
    }

    // `use(row, column, weights)` gets all places from the corner of the disc's square on, eight columns at a time.
    template <class Use>
    void ForEachEight(const Grid& grid, const Use& use) const
    {
        for (size_t row = 0; row < grid.rows.size(); ++row)
            for (int column = grid.rows[row].first; column < grid.rows[row].end; column += lanes)
                use(row, column, eight_at(&m_weights[grid.rows[row].weights + size_t(column)]));
    }

private:
    // `down` and `across` lead from the pixel to the middle of its own square.
    void BuildGrid(Grid& grid, float radius, float down, float across)
    {
        const int side = 1 << m_level, row_length = (2 * m_reach + lanes) / lanes * lanes;
        for (int v = -m_reach; v <= m_reach; ++v) {
            const size_t start = m_weights.size();
            m_weights.resize(start + size_t(row_length));
            int first = row_length, end = 0;
            for (int h = -m_reach; h <= m_reach; ++h) {
                const float weight = WeightAt(std::hypot(float(v * side) + down, float(h * side) + across), radius);
                m_weights[start + size_t(h + m_reach)] = weight;
                if (m_level > 0)
                    grid.total += weight * float(side * side);
                else if (v >= 0)
                    grid.total += v ? 2 * weight : weight;
                if (weight > 0) {
                    first = std::min(first, (h + m_reach) / lanes * lanes);
                    end = h + m_reach + 1;
                }
            }
            grid.rows.push_back({start, first, end});
        }
    }

    static float WeightAt(float distance, float radius)
    {
        if (distance == 0)
            return 1;
        const float part = distance / radius;
        return part < 1 ? (2 * part - 3) * part * part + 1 : 0;
    }

    int m_level = 0, m_reach = 0;
    std::vector<float> m_weights;
    std::vector<Grid> m_grids;
};

// One for each depth, from the focus on.
class DepthKernels
{
public:
    explicit DepthKernels(const DepthOfField& depth)
    {
        const Fixed least = std::clamp(depth.minimum, 0, largest_radius);
        const Fixed most = std::clamp(depth.maximum, 0, largest_radius);
        ThreadErrors errors;
#pragma omp parallel for schedule(dynamic)
        for (int i = 0; i < int(m_kernels.size()); ++i)
            errors.Try(
                [&] { m_kernels[size_t(i)].Build(float(least + (((most - least) * int64_t(i) + 128) >> 8)) / one); });
        errors.Rethrow();
    }

    const DiscKernel& Of(uint8_t nearness) const
    {
        return m_kernels[255 - nearness];
    }
    int Reach() const
    {
        int reach = 0;
        for (const DiscKernel& kernel : m_kernels)
            reach = std::max(reach, kernel.ReachInPixels());
        return reach;
    }
    int MostLevel() const
    {
        return std::max(m_kernels.front().Level(), m_kernels.back().Level());
    }

private:
    std::array<DiscKernel, 256> m_kernels;
};

// Channels from the corner of the disc's square on, `stride` numbers a row.
struct Corner {
    const float *blue, *green, *red, *opacity;
    size_t stride;
};

float total_of(const EightFloats& sums)
{
    float total = 0;
    for (int lane = 0; lane < lanes; ++lane)
        total += sums[lane];
    return total;
}

[[FOR_WIDE_VECTORS]] void sum_colours(const Corner& corner, const DiscKernel& kernel, const DiscKernel::Grid& grid,
                                      ColourSum& sum)
{
    EightFloats blue = {}, green = {}, red = {};
    kernel.ForEachEight(grid, [&](size_t row, int column, const EightFloats& weights) {
        const size_t place = row * corner.stride + size_t(column);
        blue += weights * eight_at(corner.blue + place);
        green += weights * eight_at(corner.green + place);
        red += weights * eight_at(corner.red + place);
    });
    sum.blue = total_of(blue);
    sum.green = total_of(green);
    sum.red = total_of(red);
}

[[FOR_WIDE_VECTORS]] void sum_opacity(const Corner& corner, const DiscKernel& kernel, const DiscKernel::Grid& grid,
                                      ColourSum& sum)
{
    EightFloats opacity = {};
    kernel.ForEachEight(grid, [&](size_t row, int column, const EightFloats& weights) {
        opacity += weights * eight_at(corner.opacity + row * corner.stride + size_t(column));
    });
    sum.opacity = total_of(opacity);
}

// The channels of a piece of the area and of what lies around, of single pixels and of their squares.
class TileChannels
{
public:
    void Take(const EffectCopy& around, const Rect& tile, int margin, int most_level)
    {
        constexpr int largest_square = 1 << (levels - 1);
        m_bounds = with_margin(tile, margin);
        m_bounds.top = int16_t(m_bounds.top & -largest_square);
        m_bounds.left = int16_t(m_bounds.left & -largest_square);
        m_bounds.bottom = int16_t((m_bounds.bottom + largest_square - 1) & -largest_square);
        m_bounds.right = int16_t((m_bounds.right + largest_square - 1) & -largest_square);
        TakePixels(around);
        for (int level = 1; level <= most_level; ++level)
            AddSquares(m_planes[size_t(level - 1)], m_planes[size_t(level)], level);
    }

    uint32_t Blurred(int v, int h, const DiscKernel& kernel, bool has_transparency) const
    {
        const int level = kernel.Level();
        const DiscKernel::Grid& grid = kernel.GridAt(v, h);
        const Planes& planes = m_planes[size_t(level)];
        const size_t place = size_t((v >> level) - (m_bounds.top >> level) - kernel.Reach()) * planes.stride +
                             size_t((h >> level) - (m_bounds.left >> level) - kernel.Reach());
        const Corner corner = {&planes.channels[0][place], &planes.channels[1][place], &planes.channels[2][place],
                               &planes.channels[3][place], planes.stride};
        const float full = 255 * grid.total;
        ColourSum sum = {0, 0, 0, full};
        sum_colours(corner, kernel, grid, sum);
        if (has_transparency)
            sum_opacity(corner, kernel, grid, sum);
        return sum.Mean(full);
    }

private:
    static constexpr int levels = 3;

    struct Planes {
        void Resize(int height, int width)
        {
            stride = size_t(width + lanes);
            for (std::vector<float>& channel : channels)
                channel.resize(stride * size_t(height + 1));
        }
        size_t stride = 0;
        std::array<std::vector<float>, 4> channels;
    };

    void TakePixels(const EffectCopy& around)
    {
        Planes& planes = m_planes[0];
        planes.Resize(rect_height(m_bounds), rect_width(m_bounds));
        std::vector<uint32_t> buffer(planes.stride);
        for (int v = m_bounds.top; v < m_bounds.bottom; ++v) {
            const uint32_t* const pixels = around.Run(v, m_bounds.left, buffer);
            const size_t place = size_t(v - m_bounds.top) * planes.stride;
            for (size_t i = 0; i < planes.stride; ++i) {
                const auto opacity = float(255 - (pixels[i] >> 24));
                planes.channels[0][place + i] = opacity * float(blue_of(pixels[i]));
                planes.channels[1][place + i] = opacity * float(green_of(pixels[i]));
                planes.channels[2][place + i] = opacity * float(red_of(pixels[i]));
                planes.channels[3][place + i] = opacity;
            }
        }
    }

    void AddSquares(const Planes& from, Planes& to, int level) const
    {
        const int height = rect_height(m_bounds) >> level, width = rect_width(m_bounds) >> level;
        to.Resize(height, width);
        for (size_t channel = 0; channel < from.channels.size(); ++channel)
            for (int v = 0; v < height; ++v) {
                const float* const above = &from.channels[channel][size_t(2 * v) * from.stride];
                const float* const below = above + from.stride;
                float* const sums = &to.channels[channel][size_t(v) * to.stride];
                for (int h = 0; h < width; ++h)
                    sums[h] = above[2 * h] + above[2 * h + 1] + below[2 * h] + below[2 * h + 1];
            }
    }

    Rect m_bounds = {};
    std::array<Planes, levels> m_planes;
};

bool blur(EffectSurface& surface, int16_t source, const DepthKernels& kernels)
{
    const StrengthMap nearness(surface, source);
    const EffectCopy around(surface, kernels.Reach());
    std::vector<TileChannels> tiles{size_t(omp_get_max_threads())};
    return change_tiles(surface, [&](const Rect& tile) {
        TileChannels& colours = tiles[size_t(omp_get_thread_num())];
        colours.Take(around, tile, kernels.Reach(), kernels.MostLevel());
        std::vector<uint32_t> row(size_t(rect_width(tile)));
        for (int v = tile.top; v < tile.bottom; ++v) {
            const std::span<const uint8_t> near = nearness.Row(v);
            for (int h = tile.left; h < tile.right; ++h) {
                const uint8_t value = near.empty() ? 255 : near[size_t(h - surface.Area().left)];
                row[size_t(h - tile.left)] = colours.Blurred(v, h, kernels.Of(value), surface.HasTransparency());
            }
            surface.Write(v, tile.left, row);
        }
    });
}

void run_depth_of_field(DepthOfField depth)
{
    depth.source = strength_source_at_hand(depth.source, StrengthSource::Luminance);
    const int spread = std::clamp(depth.maximum, 0, largest_radius);
    if (run_effect({record.opcode, progress_title, interface_texts}, blur_by_depth(depth),
                   spread_by((spread + one - 1) / one)))
        record_settings(record, settings_of(depth));
}

bool script_variable_blur_concentration(const ScriptCall& call)
{
    DepthOfField depth;
    return run_settings_command(call, record, script_variable_blur_concentration, settings_of(depth),
                                [&] { run_depth_of_field(depth); });
}

const ScriptCommands commands = {script_variable_blur_concentration};

} // namespace

EffectWork blur_by_depth(const DepthOfField& depth)
{
    return [&depth](EffectSurface& surface) {
        if (!strength_source_exists(depth.source))
            return false;
        const DepthKernels kernels(depth);
        return with_surroundings([&](EffectSurface& seen) { return blur(seen, depth.source, kernels); })(surface);
    };
}

void depth_of_field_command()
{
    constexpr int16_t dialog_id = 400, maximum_title = 1, minimum_title = 2;
    constexpr DialogSlider::Range radii = {one, largest_radius, one / 10};
    constexpr int seen_spread = 100;
    enum Item : int16_t { kPreview = 3, kMaximum = 4, kMinimum = 5, kSource = 7 };

    static DepthOfField last;
    DepthOfField depth = last;
    if (!strength_source_exists(depth.source))
        depth.source = int16_t(StrengthSource::Luminance);
    EffectDialog dialog(dialog_id, blur_by_depth(depth));
    if (!dialog.IsReady())
        return;
    dialog.AddPreview(kPreview, seen_spread);
    dialog.AddSlider(kMaximum, radii, depth.maximum, slider_text_1dp, maximum_title, interface_texts);
    dialog.AddSlider(kMinimum, radii, depth.minimum, slider_text_1dp, minimum_title, interface_texts);
    dialog.AddStrengthPopup(kSource, depth.source);
    if (!dialog.Run())
        return;
    last = depth;
    run_depth_of_field(depth);
}
