#pragma once

#include <string>

class PrintedColours;
struct cruiser;

// Shapes as PostScript: closed or open outlines that are filled and stroked, in the order in which they lie.

// What a page shows: its colours, greys, or the amounts of one ink from 0, cyan, to 3, black.
namespace page_plate
{
inline constexpr int greys = -2, colours = -1;
}

struct VectorScale {
    double across, down; // units of the page for each pixel
    int plate = page_plate::colours;
    const PrintedColours* printed = nullptr; // null: colours as they are
};

// What the rest needs in front of it.
extern const char* const shape_procedures;

// Groups give their members; what is no shape gives nothing.
std::string shapes_as_postscript(const cruiser& item, const VectorScale& scale);
