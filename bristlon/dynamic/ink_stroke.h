#pragma once

#include "bristlon/dynamic/bristles/bristle_set.h"
#include "bristlon/dynamic/brush.h"

#include <vector>

namespace bristlon
{

// Where a bristle laid its last stamp of ink, and how far it goes before the next.
struct InkTrail {
    float x = 0, y = 0;
    float pressure = 0;
    float spacing = 0; // pixels
};

// Radius of the stamps that a bristle lays, pixels.
float ink_stamp_radius(const BrushBristle& bristle);

// One round stamp on a layer of liquid ink, with a soft edge, or a line of them.
struct InkStamp {
    float x = 0, y = 0;
    float radius = 0;
    float softness = 0; // width of the edge, in radii
    float strength = 0; // amount of ink
    uint32_t color = 0;
    float opacity = 0;                  // of the colour
    float ink_blur = 0, color_blur = 0; // how far stamps that soften reach, pixels

    // Stamps that lie closer together than shows make an even line from here.
    float way_x = 0, way_y = 0;
    float end_strength = 0;
    float spacing = 0;
};

// The stamps that a brush lays on its ink layer in one step, by the variant's type of liquid ink.
class InkStroke
{
public:
    explicit InkStroke(const CBrush& brush);
    ~InkStroke();
    InkStroke(const InkStroke&) = delete;
    InkStroke& operator=(const InkStroke&) = delete;

    // Lays stamps along the way of a bristle since its last one.
    void Follow(const BrushBristle& bristle, InkTrail& trail, const BrushTrackingState& current);

    void Drop(float x, float y, float radius, uint32_t color, float opacity);

    void Paint(TNxRect& dirty) const;

private:
    InkStamp BristleStamp(const BrushBristle& bristle, float size, const BrushTrackingState& at) const;
    void LayLine(InkStamp from, const InkStamp& to, float spacing);
    bool IsNearPicture(const InkStamp& stamp) const;

    const CBrush& m_brush;
    std::vector<InkStamp> m_stamps;
};

} // namespace bristlon
