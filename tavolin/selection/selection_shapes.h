#pragma once

#include "tavolin/selection/selection_mode.h"
#include "tavolin/selection/selection_paths.h"

#include <cstdint>
#include <functional>
#include <span>

class Path;
struct canvas;

// Selecting the inside of an outline, or any other pixels. Each call makes one undo step.

// How much of each pixel of a row is meant, 0 to 255; called from the top row down.
using CoverageRow = std::function<void(int row, int column, int count, uint8_t* coverage)>;

// False: nothing was selected.
bool select_covered(canvas* document, const Rect& area, const CoverageRow& read, SelectionMode mode);
bool select_shape(canvas* document, const Path& outline, SelectionMode mode); // in pixels; its edge is soft

// These make selection paths, and are recorded in scripts. Outlines are polygons of 16.16 points of the document.
void make_rectangle_selection(canvas* document, const Rect& area, SelectionMode mode);
void make_oval_selection(canvas* document, const Rect& area, SelectionMode mode);
void select_outline(canvas* document, std::span<const TNxPoint> corners, SelectionMode mode,
                    PathStep step = PathStep::Lasso);

// What tools do without a modifier key; the property bar sets it.
SelectionMode& usual_selection_mode();
SelectionMode& usual_wand_selection_mode();
