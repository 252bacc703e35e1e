#pragma once

#include "platform/toolbox/types.h"

#include <optional>

class BrushVariant;
struct BrushSavePnt;

// How hard a painter presses and how fast they draw, as the brushes take it. A value from `scale` up counts as full;
// `power` bends the curve below it. All 16.16; speeds are in pixels from one report of the pen to the next.

struct BrushTrackingSettings {
    Fixed velocity_scale = 0x40000;
    Fixed velocity_power = 91012;
    Fixed pressure_scale = 18350;
    Fixed pressure_power = 146145;

    bool operator==(const BrushTrackingSettings&) const = default;
};

struct BrushTrackingValue {
    Fixed BrushTrackingSettings::*value;
    Fixed minimum, maximum, step;
};
inline constexpr BrushTrackingValue brush_tracking_values[] = {
    {&BrushTrackingSettings::velocity_scale, 0x199A, 100 * 0x10000, 0x10000},
    {&BrushTrackingSettings::velocity_power, -4 * 0x10000, 4 * 0x10000, 0x199A},
    {&BrushTrackingSettings::pressure_scale, 0x28F, 0x10000, 0x28F},
    {&BrushTrackingSettings::pressure_power, -4 * 0x10000, 4 * 0x10000, 0x199A}};

void brush_tracking_load(); // from the workspace's settings; without them the defaults
BrushTrackingSettings brush_tracking_get();
void brush_tracking_apply(const BrushTrackingSettings& settings); // at once, and for the next start

// The pen's curve: that of the variant when it has its own, else the painter's.
void set_pen_pressure_curve(const BrushVariant& variant);

// Finds the settings from strokes as the painter usually draws: their average becomes a half, the greatest value full.
// The pen's curve has to be straight meanwhile.
class StrokeMeasure
{
public:
    // The speed up to this sample; nothing when it does not count.
    std::optional<double> Add(const BrushSavePnt& sample);
    void Lift() { m_before.reset(); } // the way to the next stroke does not count

    bool IsEmpty() const { return m_count == 0; }
    void Adjust(BrushTrackingSettings& settings) const; // what cannot be told stays

private:
    struct Average {
        double sum = 0, greatest = -1;

        void Add(double value);
        void Adjust(int count, Fixed& scale, Fixed& power) const;
    };

    struct Place {
        Fixed x, y;
    };
    std::optional<Place> m_before;
    Average m_speed, m_pressure;
    int m_count = 0;
};
