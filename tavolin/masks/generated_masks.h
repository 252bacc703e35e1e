#pragma once

#include <cstdint>

struct canvas;

// Masks that are computed from what a picture or its surroundings look like.

enum class MaskSource : int16_t {
    Paper = 1,           // its grain
    CloneDifference = 2, // from the clone source
    CloneMask = 3,       // what is selected there
    Luminance = 4,
    CloneLuminance = 5,
    ColourDistance = 6, // from the current colour
};

// Of the document's current layer, or its own pixels. Without a clone source, what needs one takes the luminance.
void generate_mask(canvas& document, MaskSource source, bool inverted);      // into the current channel, or a new one
void generate_selection(canvas& document, MaskSource source, bool inverted); // dark is selected

// They ask for the source.
void generate_mask_command(canvas& document);
void generate_selection_command(canvas& document);
