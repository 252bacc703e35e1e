#pragma once

#include "tavolin/document/layer.h"

struct plugin_record;

// Bits of `cruiser_plugin::plugin_flags`.
namespace plugin_layer_flag
{
inline constexpr uint32_t holds_image_layer = 0x1; // `held` is an inner image layer
inline constexpr uint32_t counted = 0x4;           // among the program's live plug-in layers
inline constexpr uint32_t fixed_size = 0x8;
inline constexpr uint32_t uses_plugin = 0x84; // either bit: one use of the plug-in is held
} // namespace plugin_layer_flag

// A layer whose pixels a plug-in makes.
struct cruiser_plugin : layer {
    cruiser_plugin() { type = CruiserType::PlugIn; }

    plugin_record* plugin = nullptr;
    Handle settings = nullptr; // both owned
    Handle state = nullptr;
    uint32_t plugin_flags = 0;
    cruiser* held = nullptr; // one use is held
    Rect pending_update = {};

protected:
    ~cruiser_plugin() override;
};
