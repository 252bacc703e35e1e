#include "platform/renderer/impasto.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <new>
#include <span>

#include "platform/renderer/depth.h"

namespace
{

constexpr int16_t map_size = 129;
constexpr float one = 4096; // of normals, terms and surface values
constexpr int full_channel = 255 * 16;

// Light also reaches a little beyond the edge of a slope.
constexpr float wrapped_light = 0.25f;

constexpr MapLight standard_light = {0, 4, 1.2f, -0.55f, 0.55f, 0.6285f, 1, 1, 1};

float dot(const MapLight& light, float x, float y, float z)
{
    return light.x * x + light.y * y + light.z * z;
}

float diffuse(const MapLight& light, float x, float y, float z)
{
    return light.brightness * std::max(0.0f, (dot(light, x, y, z) + wrapped_light) / (1 + wrapped_light));
}

// Strongest where the surface faces halfway between the light and the viewer.
float highlight(const MapLight& light, float x, float y, float z)
{
    const float length = std::sqrt(light.x * light.x + light.y * light.y + (light.z + 1) * (light.z + 1));
    if (length < 1e-6f)
        return 0; // a light from behind
    const float facing = (dot(light, x, y, z) + z) / length;
    return light.brightness * std::pow(std::clamp(facing, 0.0f, 1.0f), std::ldexp(8.0f, light.concentration));
}

int16_t to_term(float value)
{
    return int16_t(std::clamp(value * one + 0.5f, -32768.0f, 32767.0f));
}

uint32_t to_byte(float channel)
{
    return uint32_t(std::clamp(int(channel / 16 + 0.5f), 0, 255));
}

// A colour, changed by what lies between two others.
uint32_t changed_alike(uint32_t colour, uint32_t from, uint32_t to)
{
    uint32_t changed = 0;
    for (int shift = 0; shift < 24; shift += 8) {
        const auto channel = [shift](uint32_t pixel) { return int(pixel >> shift & 0xFF); };
        changed |= uint32_t(std::clamp(channel(colour) + channel(to) - channel(from), 0, 255)) << shift;
    }
    return changed;
}

} // namespace

CEmap::CEmap() = default;
CEmap::~CEmap() = default;

CEmap::CEmap(const CEmap& other)
{
    *this = other;
}

CEmap& CEmap::operator=(const CEmap& other)
{
    if (this == &other)
        return *this;
    m_texels = other.m_texels;
    size = other.size;
    map = m_texels.empty() ? nullptr : reinterpret_cast<int16_t(*)[4]>(m_texels.data());
    radius = other.radius;
    depth_scale = other.depth_scale;
    std::copy(std::begin(other.f), std::end(other.f), f);
    light_count = other.light_count;
    max_lights = other.max_lights;
    std::copy(std::begin(other.lights), std::end(other.lights), lights);
    exposure = other.exposure;
    f2 = other.f2;
    amount = other.amount;
    picture = other.picture;
    shine = other.shine;
    reflection = other.reflection;
    lights_slopes_only = other.lights_slopes_only;
    return *this;
}

// --- Lights

void CEmap::init_lightvec()
{
    if (light_count > 0)
        return;
    lights[0] = standard_light;
    light_count = 1;
}

bool CEmap::add_light(float brightness, const float direction[3], const float colour[3], int16_t concentration)
{
    const float length =
        std::sqrt(direction[0] * direction[0] + direction[1] * direction[1] + direction[2] * direction[2]);
    if (light_count >= std::min(max_lights, light_capacity) || !(length > 0))
        return false;
    lights[light_count++] = {
        0,         concentration, brightness, direction[0] / length, direction[1] / length, direction[2] / length,
        colour[0], colour[1],     colour[2]};
    return true;
}

bool CEmap::compute_map()
{
    try {
        m_texels.resize(size_t(map_size) * map_size * 4);
    } catch (const std::bad_alloc&) {
        return false;
    }
    size = map_size;
    radius = (map_size - 1) / 2;
    map = reinterpret_cast<int16_t(*)[4]>(m_texels.data());

    // Under the standard light flat paint keeps its colour.
    const float scale = exposure / diffuse(standard_light, 0, 0, 1);
    const int count = std::clamp<int>(light_count, 0, light_capacity);
    for (int row = 0; row < map_size; row++) {
        for (int column = 0; column < map_size; column++) {
            float x = float(column - radius) / float(radius);
            float y = float(radius - row) / float(radius);
            const float length = std::sqrt(x * x + y * y);
            if (length > 1) {
                x /= length;
                y /= length;
            }
            const float z = std::sqrt(std::max(0.0f, 1 - x * x - y * y));
            // What all channels share is the base; the rest, and highlights, have the light's colour.
            float base = 0, colour[3] = {};
            for (const MapLight& light : std::span(lights, size_t(count))) {
                const float channels[3] = {light.red, light.green, light.blue};
                const float white = std::min({light.red, light.green, light.blue});
                const float matte = scale * diffuse(light, x, y, z);
                const float gloss = exposure * highlight(light, x, y, z);
                base += matte * white;
                for (int i = 0; i < 3; i++)
                    colour[i] += matte * (channels[i] - white) + gloss * channels[i];
            }
            int16_t* texel = map[row * map_size + column];
            texel[0] = to_term(base);
            for (int i = 0; i < 3; i++)
                texel[i + 1] = to_term(colour[i]);
        }
    }
    return true;
}

bool CEmap::sample_environment(int16_t, int16_t, int16_t[3])
{
    return false;
}

// Between the four directions around.
CEmap::LightTerms CEmap::LightAt(int16_t x, int16_t y) const
{
    LightTerms terms = {};
    if (!map)
        return terms;
    const float limit = float(size - 1);
    const float column = std::clamp((1 + x / one) * float(radius), 0.0f, limit);
    const float row = std::clamp((1 - y / one) * float(radius), 0.0f, limit);
    const int left = std::min(int(column), size - 2), top = std::min(int(row), size - 2);
    const float across = column - float(left), down = row - float(top);
    const int16_t(*texel)[4] = map + top * size + left;
    for (size_t i = 0; i < terms.size(); i++) {
        const float upper = float(texel[0][i]) + across * float(texel[1][i] - texel[0][i]);
        const float lower = float(texel[size][i]) + across * float(texel[size + 1][i] - texel[size][i]);
        terms[i] = (upper + down * (lower - upper)) / one;
    }
    return terms;
}

void CEmap::get_emap(int16_t x, int16_t y, int16_t terms[4])
{
    std::ranges::transform(LightAt(x, y), terms, to_term);
}

// --- Shading

uint32_t CEmap::xrender_shade(const int16_t normal[2], const photvecent* surface, const int16_t colour[3])
{
    const LightTerms terms = LightAt(normal[0], normal[1]);
    const float own_colour = float(surface->picture) / one;
    const float gloss = float(surface->shine) / one;
    int16_t mirrored[3];
    const bool mirrors =
        surface->refl > 0 && sample_environment(int16_t(normal[0] + 4096), int16_t(normal[1] + 4096), mirrored);
    uint32_t shaded = 0;
    for (int i = 0; i < 3; i++) {
        const float paint = full_channel + own_colour * float(colour[i] - full_channel);
        const float light = terms[size_t(i) + 1];
        // Matte paint takes the light into its colour, glossy paint throws it back as it is.
        float result = paint * (terms[0] + light * (1 - gloss)) + full_channel * light * gloss;
        if (mirrors)
            result += float(surface->refl) / one * (float(mirrored[i]) - result);
        shaded = shaded << 8 | to_byte(result);
    }
    return shaded;
}

uint32_t CEmap::shade(const int16_t normal[2], uint32_t colour)
{
    if (lights_slopes_only && normal[0] == 0 && normal[1] == 0)
        return colour & 0xFFFFFF;
    photvecent surface;
    surface.picture = picture;
    surface.shine = shine;
    surface.refl = reflection;
    const int16_t channels[3] = {int16_t((colour >> 16 & 0xFF) * 16), int16_t((colour >> 8 & 0xFF) * 16),
                                 int16_t((colour & 0xFF) * 16)};
    const uint32_t lit = xrender_shade(normal, &surface, channels);
    constexpr int16_t flat[2] = {};
    return lights_slopes_only ? changed_alike(colour, xrender_shade(flat, &surface, channels), lit) : lit;
}

void CEmap::slope_normal(int32_t across, int32_t down, int32_t value, int16_t normal[2]) const
{
    constexpr float steps = 127;
    const float slope = depth_scale * float(value) / 100;
    const float x = slope * float(across), y = slope * float(down);
    const float scale = steps / std::sqrt(x * x + y * y + 1);
    normal[0] = int16_t(int(scale * x) * 16);
    normal[1] = int16_t(int(scale * y) * 16);
}

void CEmap::compute_normals(const uint32_t* row, const uint32_t* above, int16_t* normals, int32_t value, int32_t count)
{
    const auto depth = [](uint32_t cell) { return int32_t(cell & 0xFFFFFF); };
    for (int32_t i = 0; i < count; i++)
        slope_normal(depth(row[i - 1]) - depth(row[i]), depth(row[i]) - depth(above[i]), value, normals + 2 * i);
}

void CEmap::render_shaded(const uint32_t* colours, const int16_t* normals, uint32_t* shaded, int32_t count)
{
    for (int32_t i = 0; i < count; i++) {
        // Neighbours are often alike.
        if (i > 0 && colours[i] == colours[i - 1] &&
            std::equal(normals + 2 * i, normals + 2 * i + 2, normals + 2 * i - 2)) {
            shaded[i] = shaded[i - 1];
            continue;
        }
        shaded[i] = (colours[i] & 0xFF000000) | shade(normals + 2 * i, colours[i]);
    }
}

// --- The form in documents

namespace
{

// Where each value lies; all gaps are zero.
enum PackedOffset {
    packed_light_count = 4,
    packed_lights = 6,
    packed_exposure = 646,
    packed_depth_scale = 650,
    packed_f = 654,
    packed_f2 = 662,
    packed_amount = 666,
    packed_picture = 668,
    packed_shine = 670,
    packed_reflection = 676
};

static_assert(sizeof(MapLight) == 32);

template <class Map, class Visit>
void for_each_packed_value(Map& map, Visit visit)
{
    visit(packed_light_count, map.light_count);
    visit(packed_lights, map.lights);
    visit(packed_exposure, map.exposure);
    visit(packed_depth_scale, map.depth_scale);
    visit(packed_f, map.f);
    visit(packed_f2, map.f2);
    visit(packed_amount, map.amount);
    visit(packed_picture, map.picture);
    visit(packed_shine, map.shine);
    visit(packed_reflection, map.reflection);
}

} // namespace

void CEmap::pack_emap_impasto(void* packed) const
{
    std::memset(packed, 0, packed_size);
    for_each_packed_value(*this, [&](PackedOffset offset, const auto& value) {
        std::memcpy(static_cast<uint8_t*>(packed) + offset, &value, sizeof value);
    });
}

void CEmap::unpack_emap_impasto(const void* packed)
{
    for_each_packed_value(*this, [&](PackedOffset offset, auto& value) {
        std::memcpy(&value, static_cast<const uint8_t*>(packed) + offset, sizeof value);
    });
    light_count = std::clamp<int16_t>(light_count, 0, light_capacity);
    for (MapLight& light : lights)
        light.concentration = std::clamp<int16_t>(light.concentration, 0, 255);
}

// --- Rows

namespace
{

constexpr int32_t block = 256;

// The top byte of a depth cell tells how much of the relief shows.
uint32_t mix_by_relief(uint32_t colour, uint32_t shaded, uint32_t relief)
{
    if (relief == 255)
        return shaded;
    uint32_t mixed = colour & 0xFF000000;
    for (int shift = 0; shift < 24; shift += 8) {
        const int from = int(colour >> shift & 0xFF), to = int(shaded >> shift & 0xFF);
        mixed |= uint32_t(from + (to - from) * int(relief) / 255) << shift;
    }
    return mixed;
}

template <class Takes>
void shade_row(CEmap* map, uint32_t* colour, const uint32_t* depth, const uint32_t* above, int32_t count, Takes takes)
{
    int16_t normals[2 * block];
    uint32_t shaded[block];
    for (int32_t start = 0; start < count; start += block) {
        const int32_t length = std::min(block, count - start);
        map->compute_normals(depth + start, above + start, normals, map->amount, length);
        map->render_shaded(colour + start, normals, shaded, length);
        for (int32_t i = 0; i < length; i++)
            if (takes(colour[start + i]))
                colour[start + i] = mix_by_relief(colour[start + i], shaded[i], depth[start + i] >> 24);
    }
}

} // namespace

void apply_impasto(CEmap* map, uint32_t* colour, const uint32_t* depth, const uint32_t* above, int32_t count)
{
    shade_row(map, colour, depth, above, count, [](uint32_t) { return true; });
}

void apply_impasto_alpha(CEmap* map, uint32_t* colour, const uint32_t* depth, const uint32_t* above, int32_t count,
                         int flag)
{
    shade_row(map, colour, depth, above, count, [=](uint32_t pixel) { return flag || pixel >> 24 != 255; });
}
