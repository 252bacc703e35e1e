#pragma once

#include "tavolin/effects/effect_surface.h"

#include <array>
#include <cstdint>
#include <numbers>
#include <optional>
#include <span>
#include <vector>

// Coloured spot lights over a picture.

struct SpotLight {
    float x = 0.5f, y = 0.5f;                   // what it is aimed at, as parts of the lit area's width and height
    float distance = 2;                         // from there, in widths of the area
    std::array<float, 3> direction = {0, 0, 1}; // from there to the light, of length 1: right, down, towards the viewer
    float spread = float(std::numbers::pi / 2); // half the angle of its cone
    float brightness = 1;
    uint32_t colour = 0xFFFFFF; // 0x00RRGGBB

    bool operator==(const SpotLight&) const = default;
};

struct Lighting {
    float exposure = 1;
    std::array<float, 3> ambient = {0.3f, 0.3f, 0.3f}; // red, green, blue
    std::vector<SpotLight> lights;

    bool operator==(const Lighting&) const = default;
};

void set_direction(SpotLight& light, float x, float y, float z); // of any length

// Lights over an area, ready for its rows. At the point that it is aimed at, each adds its own colour.
class LitArea
{
public:
    LitArea(const Lighting& lighting, const Rect& area);
    void Light(int v, int h, std::span<uint32_t> pixels) const; // from any thread; the top byte stays

private:
    struct Placed {
        float h, v, height; // in pixels
        std::array<float, 3> direction;
        float distance;
        float edge;   // cosine of the spread
        float factor; // 1 in the middle of the cone
        std::array<float, 3> colour;
    };
    struct Levels;
    static void Add(const Placed& light, int v, int h, size_t count, Levels& levels);

    std::vector<Placed> m_lights;
    const std::array<float, 3> m_ambient;
    const float m_exposure;
};

EffectWork light_with(const Lighting& lighting);

// As libraries keep it: written with high bytes first, read in the machine's order.
std::vector<uint8_t> write_lighting(const Lighting& lighting);
std::optional<Lighting> read_lighting(std::span<const uint8_t> record); // nothing when it is damaged
