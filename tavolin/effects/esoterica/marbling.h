#pragma once

#include "nxcore/geometry/plane_point.h"
#include "tavolin/effects/effect_surface.h"

#include <cstdint>
#include <vector>

// Marbled paper: rakes that are dragged through wet paint, one after the other.

// Lengths are parts of the picture's side.
struct Rake {
    bool horizontal = true; // drags along the rows; its teeth stand one below the other
    float spacing = 10923 / 65536.0f;
    float offset = 0;      // of the first tooth, in spacings
    float pull = 0.5f;     // below 0: to the left or upwards
    float waviness = 0.5f; // how far the teeth swing, in spacings
    float wavelength = 0.25f;
    float phase = 0; // in waves

    bool operator==(const Rake&) const = default;
};

struct MarblingRecipe {
    std::vector<Rake> rakes;
    int16_t quality = 1; // 1 to 4: nearest pixel, between pixels, and two that also look at what is pressed together
};

// Where its teeth go. Places run along the drag, from 0 to 1.
double rake_wave(const Rake& rake, double along);
double first_tooth(const Rake& rake); // across the drag

// A rake with what it needs to be fast.
class DraggedRake
{
public:
    explicit DraggedRake(const Rake& rake);

    PlanePoint SourceOf(PlanePoint place) const; // in a picture from 0 to 1

private:
    double WaveAt(double along) const;

    const bool m_horizontal, m_forwards;
    const double m_first_tooth, m_teeth; // in the picture
    std::vector<float> m_pull, m_wave;
};

// The rakes that can be dragged.
std::vector<DraggedRake> dragged_rakes(const MarblingRecipe& recipe);

EffectWork marble_with(const MarblingRecipe& recipe);

// Records of recipes, in the machine's byte order.
std::vector<uint8_t> marbling_record(const MarblingRecipe& recipe);
MarblingRecipe read_marbling_record(const std::vector<uint8_t>& record); // as far as rakes are whole
