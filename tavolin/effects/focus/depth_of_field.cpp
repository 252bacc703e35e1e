#include "tavolin/effects/focus/depth_of_field.h"

#include "bristlon/shared/pixels.h"
#include "nxcore/memory/thread_errors.h"
#include "riplib/combine/vectors.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/effects/focus/colour_sum.h"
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

// A disc whose weights fall smoothly from the middle to nothing at its edge. Rows are filled up with zeros.
class DiscKernel
{
public:
    void Build(float radius)
    {
        m_reach = int(std::ceil(radius - 0.5f));
        m_row_length = (2 * m_reach + lanes) / lanes * lanes;
        m_weights.assign(size_t(m_reach + 1) * size_t(m_row_length), 0);
        for (int v = 0; v <= m_reach; ++v)
            for (int h = -m_reach; h <= m_reach; ++h) {
                const float weight = WeightAt(std::hypot(float(v), float(h)), radius);
                m_weights[size_t(v) * size_t(m_row_length) + size_t(h + m_reach)] = weight;
                m_total += v ? 2 * weight : weight;
            }
        m_first.clear();
        for (int v = 0; v <= m_reach; ++v)
            m_first.push_back((m_reach - int(std::sqrt(std::max(radius * radius - float(v * v), 0.0f)))) / lanes *
                              lanes);
    }

    int Reach() const { return m_reach; }
    float Total() const { return m_total; }

    // `use(row, column, weights)` gets all places from the corner of the disc's square on, eight columns at a time.
    template <class Use>
    void ForEachEight(const Use& use) const
    {
        for (int row = 0; row <= 2 * m_reach; ++row) {
            const auto v = size_t(std::abs(row - m_reach));
            const int first = m_first[v], end = 2 * m_reach + 1 - first;
            for (int column = first; column < end; column += lanes)
                use(row, column, eight_at(&m_weights[v * size_t(m_row_length) + size_t(column)]));
        }
    }

private:
    static float WeightAt(float distance, float radius)
    {
        if (distance == 0)
            return 1;
        const float part = distance / radius;
        return part < 1 ? (2 * part - 3) * part * part + 1 : 0;
    }

    int m_reach = 0, m_row_length = 0;
    float m_total = 0;
    // Of the middle row and those below:
    std::vector<float> m_weights;
    std::vector<int> m_first; // what lies before is nothing, and as much at the end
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
        return std::max(m_kernels.front().Reach(), m_kernels.back().Reach());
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

[[FOR_WIDE_VECTORS]] void sum_colours(const Corner& corner, const DiscKernel& kernel, ColourSum& sum)
{
    EightFloats blue = {}, green = {}, red = {};
    kernel.ForEachEight([&](int row, int column, const EightFloats& weights) {
        const size_t place = size_t(row) * corner.stride + size_t(column);
        blue += weights * eight_at(corner.blue + place);
        green += weights * eight_at(corner.green + place);
        red += weights * eight_at(corner.red + place);
    });
    sum.blue = total_of(blue);
    sum.green = total_of(green);
    sum.red = total_of(red);
}

[[FOR_WIDE_VECTORS]] void sum_opacity(const Corner& corner, const DiscKernel& kernel, ColourSum& sum)
{
    EightFloats opacity = {};
    kernel.ForEachEight([&](int row, int column, const EightFloats& weights) {
        opacity += weights * eight_at(corner.opacity + size_t(row) * corner.stride + size_t(column));
    });
    sum.opacity = total_of(opacity);
}

// The channels of a piece of the area and of what lies around.
class TileChannels
{
public:
    void Take(const EffectCopy& around, const Rect& tile, int margin)
    {
        m_bounds = with_margin(tile, margin);
        m_stride = size_t(rect_width(m_bounds) + lanes);
        for (std::vector<float>& channel : m_channels)
            channel.resize(m_stride * size_t(rect_height(m_bounds)));
        std::vector<uint32_t> buffer(m_stride);
        for (int v = m_bounds.top; v < m_bounds.bottom; ++v) {
            const uint32_t* const pixels = around.Run(v, m_bounds.left, buffer);
            const size_t place = Place(v, m_bounds.left);
            for (size_t i = 0; i < m_stride; ++i) {
                const auto opacity = float(255 - (pixels[i] >> 24));
                m_channels[0][place + i] = opacity * float(blue_of(pixels[i]));
                m_channels[1][place + i] = opacity * float(green_of(pixels[i]));
                m_channels[2][place + i] = opacity * float(red_of(pixels[i]));
                m_channels[3][place + i] = opacity;
            }
        }
    }

    uint32_t Blurred(int v, int h, const DiscKernel& kernel, bool has_transparency) const
    {
        const size_t place = Place(v - kernel.Reach(), h - kernel.Reach());
        const Corner corner = {&m_channels[0][place], &m_channels[1][place], &m_channels[2][place],
                               &m_channels[3][place], m_stride};
        const float full = 255 * kernel.Total();
        ColourSum sum = {0, 0, 0, full};
        sum_colours(corner, kernel, sum);
        if (has_transparency)
            sum_opacity(corner, kernel, sum);
        return sum.Mean(full);
    }

private:
    size_t Place(int v, int h) const { return size_t(v - m_bounds.top) * m_stride + size_t(h - m_bounds.left); }

    Rect m_bounds = {};
    size_t m_stride = 0;
    std::array<std::vector<float>, 4> m_channels;
};

void run_depth_of_field(DepthOfField depth)
{
    depth.source = strength_source_at_hand(depth.source, StrengthSource::Luminance);
    const int spread = std::clamp(depth.maximum, 0, largest_radius);
    if (run_effect({record.opcode, progress_title, interface_texts}, blur_by_depth(depth),
                   spread_by((spread + one - 1) / one)))
        record_settings(record, settings_of(depth));
}

bool depth_of_field_script(const ScriptCall& call)
{
    DepthOfField depth;
    return run_settings_command(call, record, depth_of_field_script, settings_of(depth),
                                [&] { run_depth_of_field(depth); });
}

const ScriptCommands commands = {depth_of_field_script};

} // namespace

EffectWork blur_by_depth(const DepthOfField& depth)
{
    return [&depth](EffectSurface& surface) {
        if (!strength_source_exists(depth.source))
            return false;
        const StrengthMap nearness(surface, depth.source);
        const DepthKernels kernels(depth);
        const EffectCopy around(surface, kernels.Reach());
        std::vector<TileChannels> tiles{size_t(omp_get_max_threads())};
        return change_tiles(surface, [&](const Rect& tile) {
            TileChannels& colours = tiles[size_t(omp_get_thread_num())];
            colours.Take(around, tile, kernels.Reach());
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
