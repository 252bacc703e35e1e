#pragma once

#include <cstdint>

// The composition guides that a document keeps. Positions are fractions of the picture from its middle, angles
// radians from 0 to 2 pi, colours 0x00RRGGBB, sizes and opacities percent.

struct GoldenGridParam {
    uint8_t orientation = 2; // 0 to 7: where the first square lies and which way the spiral turns
    double size = 100;
    double angle = 0;
    bool grid_shown = true;
    uint32_t grid_color = 0x0176BC;
    bool spiral_shown = true;
    uint32_t spiral_color = 0x02993C;
    bool axis_shown = true;
    uint32_t axis_color = 0xE11E2E;
    double offset_x = 0;
    double offset_y = 0;
    int16_t opacity = 75;
    int16_t levels = 15;
    bool shown = false;

    friend bool operator==(const GoldenGridParam&, const GoldenGridParam&) = default;
};

struct LayoutGridParam {
    bool divisions_linked = false;
    int16_t vertical_divisions = 3;   // columns
    int16_t horizontal_divisions = 3; // rows
    bool sizes_linked = false;
    double vertical_size = 100; // of the picture's height
    double horizontal_size = 100;
    double offset_x = 0;
    double offset_y = 0;
    double angle = 0;
    bool vertical_shown = true;
    uint32_t vertical_color = 0x45398C;
    bool horizontal_shown = true;
    uint32_t horizontal_color = 0x016F3E;
    int16_t opacity = 100;
    bool shown = false;

    friend bool operator==(const LayoutGridParam&, const LayoutGridParam&) = default;
};

// Into 0 to 2 pi; 0 for what is no number.
double normalised_angle(double radians);

// Copy the current document's guide into the controls that show it, and redraw the guide.
void update_divine_proportion_controls(bool reset_preset);
void update_layout_grid_controls(bool reset_preset);
