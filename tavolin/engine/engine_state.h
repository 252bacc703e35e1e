#pragma once

#include "bristlon/host/brush_variant.h"
#include "bristlon/host/context.h"

#include <vector>

// What the program keeps for the brush engine. The engine holds pointers to all of it and writes most of it.

// The prebuilt dabs of a variant.
struct BuiltDabs {
    DabRecord** table = nullptr;
    int16_t count = 0;
    int16_t size_steps = 0;
    int16_t angle_steps = 0;
    int16_t squeeze_steps = 0;
    int16_t height = 0; // of the largest
    int16_t width = 0;
};

// A dab that was captured from a picture: 8-bit rows without gaps.
struct CapturedDab {
    std::vector<uint8_t> pixels;
    int16_t height = 0;
    int16_t width = 0;

    bool operator==(const CapturedDab&) const = default;
};

struct EngineState {
    BrushVariant current_variant; // what the brush tools paint with
    BrushVariant applied_variant; // what the dabs were built for
    BuiltDabs dabs;
    CapturedDab captured_dab;

    BrushStateRec brush_state;
    Rect well_rect = {};
    Fixed dab_size = 0;
    ColorVariabilityProc color_variability_proc_saved = nullptr;
    ColorVariabilityProc color_variability_proc = nullptr;
    StoreDabProc store_dab_proc = nullptr;
    DynamicBrushShared* dynamic_brush = nullptr;
    DynamicBrushTable* dynamic_brushes = nullptr;

    bool use_mmx = true;
    bool preserve_transparency = false;
    bool pick_up_underlying_color = false;
    bool offset_by_direction = false;
    int16_t paper_offset_h = 0; // of the current dab
    int16_t paper_offset_v = 0;

    // How pen speed and pressure reach the brush, unless the variant has its own way.
    Fixed tracking_power = 0x10000;
    Fixed tracking_scale = 0x10000;
    Fixed pressure_scale = 0x10000;
    Fixed pressure_power = 0x10000;
};

EngineState& engine_state();

inline BrushVariant& current_variant()
{
    return engine_state().current_variant;
}
