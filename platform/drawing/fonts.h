#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// Installed outline fonts: their faces, metrics, glyph outlines, kerning and lines of text. Sizes are pixels per em.

struct FontFace {
    std::wstring full_name;   // "DejaVu Sans Bold"
    std::wstring family_name; // "DejaVu Sans"
    std::wstring style_name;  // "Bold"
    int32_t weight = 400;     // 100 to 900
    bool italic = false;
    bool fixed_pitch = false;
    std::string file;
    int32_t index = 0; // of the face within its file
};

struct FontMetrics {
    float ascent = 0;
    float descent = 0; // positive, below the baseline
    float widest = 0;
    float leading = 0; // between the descent of a line and the ascent of the next
    int32_t em = 0;    // font units per em
};

struct OutlinePoint {
    float x, y; // y grows upwards from the baseline
};

struct OutlineSegment {
    enum class Kind : uint8_t { Line, Quadratic, Cubic } kind;
    OutlinePoint points[3]; // 1, 2 or 3 of them; the last is where the segment ends
};

struct OutlineContour {
    OutlinePoint start;
    std::vector<OutlineSegment> segments; // closed: ends at `start`
};

struct GlyphOutline {
    float advance = 0;
    std::vector<OutlineContour> contours; // empty for a blank
};

// One glyph of a line of text. The next one follows behind its advance.
struct LaidGlyph {
    uint32_t letter = 0;  // that it stands for: the first one, where it stands for several
    uint32_t carrier = 0; // that letter, or the one that it is a mark of
    uint32_t number = 0;  // in the font; 0: the font lacks the letter
    float advance = 0;
    OutlinePoint offset = {0, 0}; // from where it would stand by itself
    bool leftwards = false;       // the letters behind it stand to its left
};

struct KernPair {
    char32_t first, second;
    float amount; // added to the first character's advance
};

// Sorted by full name without regard to case. Faces that cannot be scaled are left out.
std::vector<FontFace> enumerate_fonts();

// The styles of a variable font share its full name, by which files know them: all but the plainest one get their own.
void name_styles_apart(std::vector<FontFace>& faces);

// The face that stands for a name: full name first, then family; the interface's font when there is none.
FontFace find_font(const std::wstring& name, int32_t weight = 400, bool italic = false);

// All zero for a file that cannot be read.
FontMetrics font_metrics(const FontFace& face, float size);

// False when the face has no glyph for the character.
bool glyph_outline(const FontFace& face, char32_t character, float size, GlyphOutline* outline);
bool numbered_glyph_outline(const FontFace& face, uint32_t number, float size, GlyphOutline* outline);

// By the rules of the font and of the writing: from left to right, though Hebrew and Arabic run the other way. Letters
// stay apart where no writing needs them joined. Empty for a file that cannot be read.
std::vector<LaidGlyph> lay_line(const FontFace& face, std::u32string_view line, float size);

std::vector<KernPair> kerning_pairs(const FontFace& face, float size);
