#pragma once

#include "tavolin/document/layer.h"

#include <array>
#include <string>
#include <vector>

// Bits of `cruiser_plugin::plugin_flags`.
namespace plugin_layer_flag
{
inline constexpr uint32_t holds_image_layer = 0x1; // `held` is an inner image layer
inline constexpr uint32_t fixed_size = 0x8;
} // namespace plugin_layer_flag

// A layer whose pixels a plug-in makes.
struct cruiser_plugin : layer {
    cruiser_plugin() { type = CruiserType::PlugIn; }
    void CopyMedium(const layer& source, int dh, int dv) override;

    std::string plugin;            // its identifier; it may not be installed
    std::vector<uint8_t> settings; // what it keeps of the layer
    std::array<uint8_t, 8> places = {};
    uint32_t plugin_flags = 0;
    cruiser* held = nullptr; // one use is held
    Rect pending_update = {};

protected:
    ~cruiser_plugin() override;
};
