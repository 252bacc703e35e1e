#include "tavolin/document/compositing/layer_combine.h"

#include "platform/renderer/density_tables.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/shape.h"

#include "riplib/rip.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace
{

// Files may hold numbers that no method has: such layers are drawn as normal ones.
int method_for(int number)
{
    constexpr int unused[] = {7, 10, 16, 20};
    const bool is_used = number >= 0 && number < method_count && !std::ranges::count(unused, number);
    return is_used ? number : 0;
}

// A pattern shows whole pixels, also where nothing lies below them: these become opaque.
bool keeps_transparency(int method, bool transparent_destination)
{
    return transparent_destination && method != dissolve_method;
}

} // namespace

PaintCombiner::PaintCombiner(int method, bool transparent_destination)
    : m_procedure(RIP_instance().GetFloatCombineProc()),
      m_opacity(RIP_instance().GetFloatCombineOpacity()),
      m_has_pattern(method == dissolve_method),
      m_pattern_covers(transparent_destination)
{
}

void PaintCombiner::LayRun(uint32_t* below, const uint32_t* pixels, int count) const
{
    RIP_instance().SetFloatCombineOpacity(m_opacity);
    m_procedure(below, pixels, int16_t(count));
}

void PaintCombiner::LayGrain(uint32_t& below, uint32_t pixel, Point place) const
{
    constexpr uint32_t colour = 0x00FFFFFF;
    RIP_fc_dissolve_set_coords(place.h, place.v);
    uint32_t shown = (below & ~colour) | (~pixel & colour); // its top byte may be a mask
    LayRun(&shown, &pixel, 1);
    if ((shown & colour) == (pixel & colour))
        below = (pixel & colour) | (m_pattern_covers ? 0 : below & ~colour);
}

PaintCombiner layer_float_combine_setup(const picture* object, bool transparent_destination, bool show_transparency)
{
    const auto& attributes = static_cast<const layer&>(*object);
    const int method = method_for(attributes.composite_method);
    RIP_instance().float_combine_setup(attributes.opacity, show_transparency, method, attributes.masking_on,
                                       attributes.masking_inverted, object->path_mode, object->path_mode_alt,
                                       keeps_transparency(method, transparent_destination));
    return {method, transparent_destination};
}

PaintCombiner layer_shape_combine_setup(const shape* object, bool stroke, bool transparent_destination)
{
    const uint16_t opacity = stroke ? object->stroke_opacity : object->fill_opacity;
    return colour_combine_setup(stroke ? object->StrokeMethod() : object->FillMethod(), opacity,
                                transparent_destination);
}

PaintCombiner colour_combine_setup(int number, uint16_t opacity, bool transparent_destination)
{
    const int method = method_for(number);
    if (keeps_transparency(method, transparent_destination))
        RIP_instance().float_combine_setup(opacity, false, method, true, false, false, false, true);
    else
        RIP_instance().float_combine_setup_shapes(opacity, method);
    return {method, transparent_destination};
}

bool is_normal_method(int number)
{
    const int method = method_for(number);
    return method == normal_method || method == second_normal_method;
}

void lay_paint_on_clear(uint32_t* below, const uint32_t* paint, int count, uint16_t opacity)
{
    for (int i = 0; i < count; ++i) {
        const float added = float(255 - (paint[i] >> 24)) * float(opacity) / 0xFFFF;
        if (added == 0)
            continue;
        const float kept = float(255 - (below[i] >> 24)) * (1 - added / 255), covered = added + kept;
        const auto channel = [&](int shift) {
            const float sum = added * float(paint[i] >> shift & 0xFF) + kept * float(below[i] >> shift & 0xFF);
            return uint32_t(int(sum / covered + 0.5f)) << shift;
        };
        below[i] = uint32_t(int(255.5f - covered)) << 24 | channel(16) | channel(8) | channel(0);
    }
}

void lay_dye_on_clear(uint32_t* below, const uint32_t* dye, int count, uint16_t opacity)
{
    constexpr uint32_t white = 0x00FFFFFF;
    const PaintCombiner combiner = colour_combine_setup(dye_method, opacity, false);
    std::vector<uint32_t> paper(size_t(count), white), seen(below, below + count);
    for (uint32_t& pixel : seen) { // on white
        const uint32_t transparency = pixel >> 24;
        const auto channel = [&](int shift) {
            return (255 - ((255 - (pixel >> shift & 0xFF)) * (255 - transparency) + 127) / 255) << shift;
        };
        pixel = channel(16) | channel(8) | channel(0);
    }
    combiner.Lay(paper.data(), dye, count, Point{});
    combiner.Lay(seen.data(), dye, count, Point{});
    for (int i = 0; i < count; ++i) {
        const auto taken = [&](uint32_t pixel, int shift) { return 255 - (pixel >> shift & 0xFF); }; // of the light
        const uint32_t added = std::max({taken(paper[i], 16), taken(paper[i], 8), taken(paper[i], 0)});
        if (added == 0)
            continue;
        const uint32_t transparency = ((below[i] >> 24) * (255 - added) + 127) / 255, covered = 255 - transparency;
        const auto channel = [&](int shift) {
            return (255 - std::min((taken(seen[i], shift) * 255 + covered / 2) / covered, 255u)) << shift;
        };
        below[i] = transparency << 24 | channel(16) | channel(8) | channel(0);
    }
}

void lay_dye_on_dye(uint32_t* below, const uint32_t* dye, int count, uint16_t opacity)
{
    const int16_t* const densities = getAbsorptionTable();
    const uint8_t* const channels = getDensityTable();
    const auto alpha_of = [](uint32_t pixel) { return float(255 - (pixel >> 24)) / 255; };
    for (int i = 0; i < count; ++i) {
        const float added = alpha_of(dye[i]) * float(opacity) / 0xFFFF, before = alpha_of(below[i]);
        if (added == 0)
            continue;
        float sums[3], most = 0;
        for (int channel = 0; channel < 3; ++channel) {
            const auto density = [&](uint32_t pixel) { return float(densities[pixel >> 8 * channel & 0xFF]); };
            sums[channel] = added * density(dye[i]) + before * density(below[i]);
            most = std::max(most, sums[channel]);
        }
        // What is darker than black can be covers more instead.
        const float covered =
            std::clamp(std::max(added + before - added * before, most / float(densities[0])), 0.0f, 1.0f);
        const int alpha = std::max(int(std::lround(covered * 255)), 1);
        below[i] = uint32_t(255 - alpha) << 24;
        for (int channel = 0; channel < 3; ++channel) {
            const auto density = int(std::lround(sums[channel] * 255 / float(alpha)));
            below[i] |= uint32_t(channels[std::min(density, density_table_size - 1)]) << 8 * channel;
        }
    }
}

void take_look_on_paper(uint32_t* dye, int count, uint16_t opacity)
{
    std::vector<uint32_t> look(size_t(count), 0xFFFFFFFF);
    lay_dye_on_clear(look.data(), dye, count, opacity);
    std::ranges::copy(look, dye);
}

void combine_layer_pixel(const picture* object, uint32_t* destination, const uint32_t* source, Point at)
{
    layer_float_combine_setup(object, false).Lay(destination, source, 1, at);
}

void combine_shape_pixel(const shape* object, uint32_t* destination, const uint32_t* source, bool stroke, Point at)
{
    layer_shape_combine_setup(object, stroke).Lay(destination, source, 1, at);
}
