// The shipped lightings.

#include "content/materials/library_sources.h"
#include "tavolin/effects/surface/spot_lights.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

namespace
{

constexpr double one_degree = std::numbers::pi / 180;

struct Lamp {
    float x, y;    // what it is aimed at, from the top left to (1, 1)
    int from;      // where it stands, in degrees clockwise from the right
    int elevation; // degrees above the picture
    float distance;
    int spread; // degrees from the middle to the edge of its light
    float brightness;
    uint32_t colour;
};

struct Scene {
    const char* name;
    float exposure;
    uint32_t shade; // the light that is everywhere
    std::vector<Lamp> lamps;
};

const Scene scenes[] = {
    {"Daylight", 1, 0x606468, {{0.45f, 0.4f, 225, 62, 3, 34, 0.72f, 0xFFF8EC}}},
    {"Gallery", 1, 0x484644, {{0.5f, 0.3f, 270, 48, 1.1f, 44, 0.95f, 0xFFF4E0}}},
    {"Desk Lamp", 1, 0x2C2824, {{0.34f, 0.4f, 215, 60, 0.75f, 42, 1.2f, 0xFFE6B8}}},
    {"Spotlight", 1.05f, 0x1C1C24, {{0.5f, 0.5f, 250, 70, 2, 12, 1.5f, 0xFFFFFF}}},
    {"Sunrise",
     1,
     0x585070,
     {{0.25f, 0.7f, 165, 40, 2.2f, 30, 1.2f, 0xFFB070}, {0.75f, 0.2f, 300, 60, 2, 30, 0.35f, 0x90A8FF}}},
    {"Late Sun", 1, 0x544C58, {{0.65f, 0.5f, 350, 38, 2.4f, 26, 1.15f, 0xFFC868}}},
    {"Moonlight", 0.95f, 0x242C48, {{0.62f, 0.32f, 305, 55, 1.7f, 36, 0.8f, 0xA8C4FF}}},
    {"Candle", 1, 0x20140E, {{0.5f, 0.62f, 90, 72, 0.42f, 78, 1.15f, 0xFFB45A}}},
    {"Fireside",
     1,
     0x341C28,
     {{0.4f, 0.75f, 100, 50, 1.3f, 36, 1.2f, 0xFF9848}, {0.7f, 0.7f, 60, 50, 1.3f, 26, 0.5f, 0xFFC050}}},
    {"Forest",
     1,
     0x2C3C2C,
     {{0.35f, 0.25f, 250, 52, 1.2f, 22, 1.0f, 0xF4FFB0}, {0.68f, 0.6f, 250, 52, 1.2f, 18, 0.9f, 0xD8FF9C}}},
    {"Under Water", 1, 0x205058, {{0.5f, 0.25f, 270, 52, 1.6f, 34, 0.95f, 0x80FFE8}}},
    {"Winter", 1.05f, 0x687890, {{0.5f, 0.35f, 240, 50, 2.2f, 38, 0.55f, 0xF0F6FF}}},
    {"Two Lamps",
     1,
     0x242020,
     {{0.28f, 0.45f, 205, 55, 1.2f, 22, 1.1f, 0xFFD8A0}, {0.74f, 0.45f, 335, 55, 1.2f, 22, 1.1f, 0xA8D0FF}}},
    {"Stage",
     1,
     0x181420,
     {{0.25f, 0.5f, 255, 60, 1.8f, 14, 1.2f, 0xFF5858},
      {0.5f, 0.5f, 270, 60, 1.8f, 14, 1.2f, 0xFFE878},
      {0.75f, 0.5f, 285, 60, 1.8f, 14, 1.2f, 0x6890FF}}},
    {"Three Colors",
     1,
     0x101010,
     {{0.38f, 0.38f, 225, 65, 1.6f, 22, 1.1f, 0xFF3030},
      {0.62f, 0.38f, 315, 65, 1.6f, 22, 1.1f, 0x30FF30},
      {0.5f, 0.64f, 90, 65, 1.6f, 22, 1.1f, 0x4040FF}}},
    {"Neon",
     1.05f,
     0x30203C,
     {{0.2f, 0.5f, 180, 52, 1.6f, 24, 1.1f, 0xFF40C0}, {0.8f, 0.5f, 0, 52, 1.6f, 24, 1.1f, 0x30D8FF}}},
    {"Old Photo", 1, 0x584830, {{0.5f, 0.48f, 270, 80, 0.85f, 50, 0.75f, 0xFFE4B4}}},
    {"Dark Corners", 1, 0x484848, {{0.5f, 0.5f, 270, 88, 0.95f, 46, 0.85f, 0xFFFFFF}}},
};

SpotLight light_of(const Lamp& lamp)
{
    SpotLight light;
    light.x = lamp.x;
    light.y = lamp.y;
    light.distance = lamp.distance;
    const double up = lamp.elevation * one_degree, turn = lamp.from * one_degree;
    set_direction(light, float(std::cos(up) * std::cos(turn)), float(std::cos(up) * std::sin(turn)),
                  float(std::sin(up)));
    light.spread = float(lamp.spread * one_degree);
    light.brightness = lamp.brightness;
    light.colour = lamp.colour;
    return light;
}

// How much light there is at the brightest place of a picture of the usual shape.
float peak_of(const Lighting& lighting)
{
    constexpr int width = 96, height = 72;
    constexpr uint32_t dark = 24;
    const LitArea lit(lighting, {0, 0, height, width});
    uint32_t most = 0;
    for (int v = 0; v < height; ++v) {
        std::vector<uint32_t> row(width, dark * 0x010101);
        lit.Light(v, 0, row);
        for (const uint32_t pixel : row)
            most = std::max({most, pixel >> 16 & 0xFF, pixel >> 8 & 0xFF, pixel & 0xFF});
    }
    return float(most) / float(dark);
}

// Bright, but no lamp bleaches the picture.
Lighting lighting_of(const Scene& scene)
{
    Lighting lighting;
    lighting.exposure = scene.exposure;
    for (size_t i = 0; i < 3; ++i)
        lighting.ambient[i] = float(scene.shade >> (16 - 8 * i) & 0xFF) / 255;
    for (const Lamp& lamp : scene.lamps)
        lighting.lights.push_back(light_of(lamp));
    constexpr float bright = 1.3f;
    const float shade = *std::ranges::max_element(lighting.ambient), peak = peak_of(lighting);
    for (SpotLight& light : lighting.lights)
        light.brightness *= std::min(1.0f, (bright - shade) / (peak - shade));
    return lighting;
}

} // namespace

int main(int, char** arguments)
{
    LibrarySources library(arguments[1], "Lights.LIT", "LITE");
    for (const Scene& scene : scenes)
        library.Add(scene.name, write_lighting(lighting_of(scene)));
    return library.Finish() ? 0 : 1;
}
