#pragma once

#include "tavolin/text/letter_outlines.h"

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

class TNxFont;

inline constexpr wchar_t line_break = 13;

enum class TextJustification : int32_t { Left = 0, Centre = 1, Right = 2 };

struct PlacedLetter {
    wchar_t code = 0;
    PlanePoint position; // on the baseline, at its left
    double advance = 0;
    bool leftwards = false; // as in Hebrew and Arabic: the next one stands to its left

    bool IsBreak() const { return code == line_break; }
    PlanePoint Centre() const { return {position.x + advance / 2, position.y}; }
};

// What is drawn of a letter. Accents may be letters of their own, and letters that join may have one glyph.
struct PlacedGlyph {
    size_t letter = 0;
    size_t carrier = 0; // the letter with which it turns on curves
    uint32_t number = 0;
    PlanePoint offset; // from its letter
};

// The letters of a text, each in its place on flat lines that start at (0, 0); 36 units are an em. Among them stands
// the caret, or some are selected.
class CTextPlacement
{
public:
    struct Spacing {
        TNxFont* font = nullptr;
        float tracking = 0; // ems behind every letter
        float leading = 1;  // ems from line to line
        TextJustification justification = TextJustification::Left;

        friend bool operator==(const Spacing&, const Spacing&) = default;
    };
    void SetSpacing(const Spacing& spacing);

    // --- The text
    const std::vector<PlacedLetter>& Letters() const { return m_letters; }
    const std::vector<PlacedGlyph>& Glyphs() const { return m_glyphs; } // in the order of the letters
    size_t Count() const { return m_letters.size(); }
    bool IsEmpty() const { return m_letters.empty(); }
    std::wstring Text(size_t from, size_t to) const;
    std::wstring Text() const { return Text(0, Count()); }

    // Both lay the text out anew and leave the caret where the change was. What makes the text too long is left out.
    static constexpr size_t most_letters = 32767; // that scripts can count
    void Insert(size_t at, std::wstring_view codes);
    void Erase(size_t from, size_t to);

    // True once when there are letters that the font does not have, until there is another font.
    bool TellMissingLetter();

    // --- Caret and selection
    struct Selection {
        size_t start = 0, end = 0;

        bool IsCaret() const { return start == end; }
        size_t First() const { return start < end ? start : end; }
        size_t Last() const { return start < end ? end : start; }
        friend bool operator==(const Selection&, const Selection&) = default;
    };
    const Selection& Selected() const { return m_selection; }
    void Select(size_t start, size_t end); // no further than the text goes
    PlanePoint CaretPosition() const { return PlaceOf(m_selection.start); }
    PlanePoint PlaceOf(size_t index) const; // of the caret there
    Selection WordAround(size_t index) const;
    size_t WordBefore(size_t index) const; // where it begins
    size_t WordAfter(size_t index) const;
    Selection LineAround(size_t index) const;                    // without the break that ends it
    size_t NearestInLine(const Selection& line, double x) const; // place of the caret

    // --- Cells: the room of letters in their lines
    double LineHeight() const { return m_spacing.leading * units_per_em; }
    TextRect Cell(size_t index) const;
    TextRect CellOfCaret() const; // without width
    TextRect CellBounds() const;  // of all lines, also an empty last one

private:
    void Layout();
    void LayLine(const Selection& line, double baseline);
    double Tracking() const { return m_spacing.tracking * units_per_em; }
    double BehindLetter(const PlacedLetter& letter) const; // where the caret stands then

    Spacing m_spacing;
    std::vector<PlacedLetter> m_letters;
    std::vector<PlacedGlyph> m_glyphs;
    double m_last_baseline = 0;
    Selection m_selection;
    bool m_missing_letter = false;
    bool m_missing_is_told = false;
};
