#include "tavolin/effects/surface/spot_lights.h"

#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/document/rects.h"

#include <algorithm>
#include <cmath>

void set_direction(SpotLight& light, float x, float y, float z)
{
    const float length = std::sqrt(x * x + y * y + z * z);
    const float scale = length > 0 ? 1 / length : 1;
    light.direction = {x * scale, y * scale, z * scale};
}

// --- Rows

namespace
{

constexpr size_t part_length = 256;

// Without surprises for values that are none.
inline uint32_t to_byte(float level)
{
    return uint32_t((level > 0 ? level < 255 ? level : 255.0f : 0.0f) + 0.5f);
}

} // namespace

// The light on each pixel of a part of a row.
struct LitArea::Levels {
    std::array<std::array<float, part_length>, 3> channels;
};

LitArea::LitArea(const Lighting& lighting, const Rect& area)
    : m_ambient(lighting.ambient), m_exposure(lighting.exposure)
{
    const auto width = float(rect_width(area)), height = float(rect_height(area));
    for (const SpotLight& light : lighting.lights) {
        const float distance = light.distance * width, edge = std::cos(light.spread);
        const auto& [x, y, z] = light.direction;
        Placed placed = {light.x * width + float(area.left) + x * distance,
                         light.y * height + float(area.top) + y * distance,
                         z * distance,
                         light.direction,
                         distance,
                         edge,
                         edge < 1 ? 1 / (1 - edge) : 0,
                         {}};
        for (size_t i = 0; i < 3; ++i)
            placed.colour[i] = float(light.colour >> (16 - 8 * i) & 0xFF) / 255 * light.brightness;
        m_lights.push_back(placed);
    }
}

// Fades towards the edge of the cone, and with the cube of the distance.
void LitArea::Add(const Placed& light, int v, int h, size_t count, Levels& levels)
{
    constexpr float touching = 1e-4f;
    const auto& [x, y, z] = light.direction;
    const float dv = light.v - float(v);
    const float square = dv * dv + light.height * light.height, along = dv * y + light.height * z;
    const auto [red, green, blue] = light.colour;
    float* const reds = levels.channels[0].data();
    float* const greens = levels.channels[1].data();
    float* const blues = levels.channels[2].data();
    for (size_t i = 0; i < count; ++i) {
        const float dh = light.h - float(h + int(i));
        const float distance = std::sqrt(dh * dh + square);
        const float inverse = 1 / std::max(distance, touching);
        const float nearness = light.distance * inverse;
        const float within = (dh * x + along) * inverse - light.edge;
        const float cone = nearness * nearness * nearness * std::max(within, 0.0f) * light.factor;
        const float weight = distance > touching ? cone : 1.0f;
        reds[i] += weight * red;
        greens[i] += weight * green;
        blues[i] += weight * blue;
    }
}

void LitArea::Light(int v, int h, std::span<uint32_t> pixels) const
{
    Levels levels;
    for (size_t start = 0; start < pixels.size(); start += part_length) {
        const std::span<uint32_t> part = pixels.subspan(start, std::min(part_length, pixels.size() - start));
        for (size_t i = 0; i < 3; ++i)
            levels.channels[i].fill(m_ambient[i]);
        for (const Placed& light : m_lights)
            Add(light, v, h + int(start), part.size(), levels);
        const auto& [reds, greens, blues] = levels.channels;
        for (size_t i = 0; i < part.size(); ++i) {
            const uint32_t pixel = part[i];
            part[i] = (pixel & 0xFF000000) | to_byte(float(pixel >> 16 & 0xFF) * reds[i] * m_exposure) << 16 |
                      to_byte(float(pixel >> 8 & 0xFF) * greens[i] * m_exposure) << 8 |
                      to_byte(float(pixel & 0xFF) * blues[i] * m_exposure);
        }
    }
}

EffectWork light_with(const Lighting& lighting)
{
    return [&lighting](EffectSurface& surface) {
        const LitArea lit(lighting, surface.Area());
        return change_rows(surface, [&](const EffectRow& row) { lit.Light(row.v, row.h, row.pixels); });
    };
}

// --- Records

namespace
{

constexpr size_t header_size = 60, header_rest = 40, light_size = 80, light_rest = 40;

} // namespace

std::vector<uint8_t> write_lighting(const Lighting& lighting)
{
    BigEndianWriter record;
    record.Add(int16_t(0));
    record.Add(int16_t(lighting.lights.size()));
    record.Add(lighting.exposure);
    for (const float level : lighting.ambient)
        record.Add(level);
    record.AddZeros(header_rest);
    for (const SpotLight& light : lighting.lights) {
        record.Add(int32_t(0));
        const auto& [x, y, z] = light.direction;
        for (const float value : {light.x, light.y, light.distance, x, y, z, light.spread, light.brightness})
            record.Add(value);
        record.Add(light.colour);
        record.AddZeros(light_rest);
    }
    return record.bytes();
}

std::optional<Lighting> read_lighting(std::span<const uint8_t> record)
{
    if (record.size() < header_size)
        return {};
    bool sound = true;
    const auto real = [&](size_t place) {
        const auto value = get_native<float>(record, place);
        sound &= std::isfinite(value);
        return value;
    };
    Lighting lighting = {real(4), {real(8), real(12), real(16)}, {}};
    const size_t count = std::min<size_t>(get_native<uint16_t>(record, 2), (record.size() - header_size) / light_size);
    for (size_t start = header_size; lighting.lights.size() < count; start += light_size) {
        SpotLight light;
        light.x = real(start + 4);
        light.y = real(start + 8);
        light.distance = real(start + 12);
        set_direction(light, real(start + 16), real(start + 20), real(start + 24));
        light.spread = real(start + 28);
        light.brightness = real(start + 32);
        light.colour = get_native<uint32_t>(record, start + 36) & 0xFFFFFF;
        lighting.lights.push_back(light);
    }
    return sound ? std::optional(lighting) : std::nullopt;
}
