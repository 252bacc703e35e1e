#pragma once

#include "tavolin/text/text_geometry.h"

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

// From the letter's place on its baseline.
struct LetterOutline {
    std::vector<LetterContour> contours; // none for a blank
    TextRect bounds;                     // of all points, control points too
    double advance = 0;
    bool is_missing = false; // the font does not have it
};

// Traced once for each font. Valid for as long as the program runs.
const LetterOutline& outline_of_letter(TNxFont& font, wchar_t letter);

// What a pair of letters adds to the distance between them, in ems.
double kerning_between(TNxFont& font, wchar_t first, wchar_t second);
