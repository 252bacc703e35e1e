#pragma once

#include <cstdint>

// Masks that are computed from what a picture or its surroundings look like.

enum class MaskSource : int16_t {
    Paper = 1,           // its grain
    CloneDifference = 2, // from the clone source
    CloneMask = 3,       // what is selected there
    Luminance = 4,
    CloneLuminance = 5,
    ColourDistance = 6, // from the current colour
};

// On the current layer, or the document. Without a clone source, what needs one takes the luminance.
void generate_mask(MaskSource source, bool inverted);      // into the current channel, or a new one
void generate_selection(MaskSource source, bool inverted); // dark is selected

// They ask for the source.
void generate_mask_command();
void generate_selection_command();
