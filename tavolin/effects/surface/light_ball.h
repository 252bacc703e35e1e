#pragma once

#include "platform/toolbox/types.h"

#include <array>
#include <cstdint>

class CEmap;
class Graphics;
struct MapLight;

// The mark of a light, on whatever shows it; colour 0x00RRGGBB.
void draw_light_mark(Graphics& graphics, float h, float v, float radius, uint32_t colour, bool chosen);

// A ball in the light of a map. Each light has a mark where its highlight falls.
class LightBall
{
public:
    LightBall(const Rect& place, const CEmap& map) : m_place(place), m_map(map) {}

    // `chosen` is a light, or -1; without marks only the ball is drawn.
    void Draw(Graphics& graphics, float exposure, bool with_marks, int chosen) const;

    int LightAt(Point place) const;                      // -1: none
    std::array<float, 3> DirectionAt(Point place) const; // of a light whose highlight falls there
    Point MarkOf(const MapLight& light) const;

    // With this exposure the brightest direction shows white.
    static float BestExposure(const CEmap& map);

private:
    void DrawBall(Graphics& graphics, float exposure) const;

    const Rect m_place;
    const CEmap& m_map;
};
