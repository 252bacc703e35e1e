#pragma once

#include "platform/toolbox/types.h"

#include <array>
#include <cstdint>

struct canvas;
struct cruiser;

// More or less room at the sides of layers.

// What a canvas or a layer gets at each side; below 0 is cut off.
struct CanvasMargins {
    int top = 0, left = 0, bottom = 0, right = 0;

    bool operator==(const CanvasMargins&) const = default;
};

Rect area_with_margins(const Rect& area, const CanvasMargins& margins);

// A layer, or all members of a group that have pixels. False: nothing was changed.
bool resize_layer_by_margins(canvas& document, cruiser& target, const CanvasMargins& margins);

// The steps and script records of layers and documents that get another size. The record holds top, left, bottom and
// right: what is added, or for a cropped canvas what is cut off.
inline constexpr uint16_t canvas_size_opcode = 135, crop_opcode = 265;
void record_canvas_area(const std::array<int, 4>& added, bool grows);
