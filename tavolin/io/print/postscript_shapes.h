#pragma once

#include <string>

struct cruiser;

// Shapes as PostScript: closed or open outlines that are filled and stroked, in the order in which they lie.

// Units of the page for each pixel, and the ink that the page is for: 0 cyan to 3 black, -1 for all colours.
struct VectorScale {
    double across, down;
    int plate = -1;
};

// What the rest needs in front of it.
extern const char* const shape_procedures;

// Groups give their members; what is no shape gives nothing.
std::string shapes_as_postscript(const cruiser& item, const VectorScale& scale);
