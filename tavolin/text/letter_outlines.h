#pragma once

#include "tavolin/text/text_geometry.h"

#include <cstdint>
#include <vector>

class TNxFont;

// Letters are laid out in units of which an em has 36, whatever the size of the text.
inline constexpr double units_per_em = 36;

struct OutlinePiece {
    PlanePoint c1, c2, end;
};
struct LetterContour {
    PlanePoint start; // and end
    std::vector<OutlinePiece> pieces;
};

// Of a glyph, from its place on the baseline.
struct LetterOutline {
    std::vector<LetterContour> contours; // none for a blank
    TextRect bounds;                     // of all points, control points too
    bool is_missing = false;             // the font cannot draw it
};

// Traced once for each font. Valid for as long as the program runs.
const LetterOutline& outline_of_glyph(const TNxFont& font, uint32_t number);
