#pragma once

#include <cstdint>

// Between what a painter sets a control of the brush (see brush_controls.h), with its slider or in a recorded script.
// Brushes and scripts may hold other values.
struct ControlRange {
    float least = 0, greatest = 1;
};
ControlRange control_range(uint16_t id);
