#pragma once

#include "nxcore/geometry/rect.h"

#include <cstdint>
#include <string>
#include <vector>

// The grid over the documents: even lines to measure and to snap to, or lines in perspective.

enum class GridKind : int16_t { Lines = 1, Vertical = 2, Horizontal = 3, Dots = 4 };

struct GridSpec {
    float offset_x = 0, offset_y = 0; // pixels of the picture, as the next three
    float spacing_x = 12, spacing_y = 12;
    float thickness = 1;
    uint32_t color = 0x8080FF; // 0x00RRGGBB
    uint32_t background_color = 0xFFFFFF;
    GridKind kind = GridKind::Lines;
    int16_t units_x = 1, units_y = 1, thickness_units = 1; // in which the lengths are told
    bool transparent = false;                              // grid paper: what is there stays between the lines

    bool IsSound() const;
};

// In pixels of the picture, and perhaps beyond it. When it is switched on in a picture of quite another size than that
// in which its points were placed, they find new places.
struct PerspectiveGrid {
    int16_t vanishing_v = 100, vanishing_h = 400; // on the horizon
    int16_t corner_v = 400, corner_h = 100;       // the near one
    bool horizontal_plane = true;
    bool vertical_plane = true;
    int16_t size = 100; // between its lines, at the near corner
    uint32_t horizontal_color = 0x8080FF;
    uint32_t vertical_color = 0x8000FF;
};

struct GridSettings {
    GridSpec lines;
    bool perspective = false; // which of the two is shown
    PerspectiveGrid perspective_grid;
    int16_t placed_height = 0, placed_width = 0; // of the picture in which its points were placed; 0: not known
};
GridSettings& current_grid();

bool grid_is_shown();
inline bool perspective_grid_is_shown()
{
    return grid_is_shown() && current_grid().perspective;
}
bool snaps_to_grid(); // when it is shown

void toggle_grid();
void toggle_perspective_grid(); // with its tool
void show_grid(bool show);      // whichever of them it was
void show_perspective_grid();
void toggle_snap_to_grid();

// Kept with the settings from one run to the next. What makes no sense becomes the default.
void load_grid_settings();
void save_grid_settings();

// Moves a picture point, 16.16, to the nearest line. False: points do not snap to the grid now.
bool snap_point_to_grid(TNxPoint& point);

// Shows it in documents and on the property bar.
void set_perspective_grid(const PerspectiveGrid& grid);

// Settings of the perspective grid under a name of their own; false when there are none.
std::vector<std::string> perspective_preset_names();
bool apply_perspective_preset(const std::string& name);
bool save_perspective_preset(const std::string& name);
bool delete_perspective_preset(const std::string& name);
