#pragma once

#include <cstdint>

struct GifTiming {
    int delay = 0; // hundredths of a second
    int disposal = 0;
};

// How documents become GIF files; kept while the program runs.
struct GifExportOptions {
    int bits = 6;                // of a pixel, 2 to 8: 4 to 256 colours
    bool use_colour_set = false; // instead of the picture's own colours, when the set has at least two
    bool shared_colours = true;  // instead, while there are some; see io/formats/indexed_document.h
    bool dither = false;
    bool transparent = false;     // where nothing is selected
    bool grey_background = true;  // what transparent pixels look like where they are shown; else the additional colour
    uint8_t least_protected = 64; // selection values from here on count as not selected
    bool interlaced = false;

    // Of animations
    GifTiming timing;
    bool loop = false;
    int loop_count = 0; // 0: for ever
};
GifExportOptions& gif_options();
