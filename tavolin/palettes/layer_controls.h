#pragma once

#include <cstdint>

// Interface objects that show the current layer.
enum LayerObject : int16_t {
    kAutoSelectLayer = 3,
    kDepthMethod = 185,
    kCompositeMethod = 186,
    kLayerOpacity = 195,
    kPickUpUnderlyingColor = 274,
    kPreserveTransparency = 279,
    kLayerLockBox = 389,
    kLayerButtons = 183, // enabled with a layer
};
