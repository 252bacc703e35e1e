#pragma once

#include "tavolin/document/cruiser.h"
#include "tavolin/text/baseline_curve.h"
#include "tavolin/text/text_block.h"
#include "tavolin/text/text_placement.h"

// All of a text layer's text: what documents, drawing and the text tool work on.

struct TextEffect {
    uint32_t colour = 0; // 0x00RRGGBB
    float opacity = 1;
    float blur = 0;             // pixels of the document
    float motion_direction = 0; // radians
    int32_t blur_method = 0;    // 0 all around, else along the direction
    int16_t composite_method = 0;

    bool IsBlurred() const { return blur != 0; }
    friend bool operator==(const TextEffect&, const TextEffect&) = default;
};

enum class TextShadow : int32_t {
    None = 0,
    Below = 1,  // a copy beside the letters, under them
    Inside = 2, // falls into the letters, as if they were cut out
};

// What the painter sets.
struct LetterStyle {
    TNxFont* font = nullptr;
    int32_t justification = 0; // a TextJustification; greater ones are right
    float point_size = 24;
    float ratio = 0.5f; // share of the size that the width gets; more than half makes wide letters
    float angle = 0;    // radians
    float slant = 0;
    float tracking = 0; // ems
    float leading = 1;  // ems
    TextShadow shadow_method = TextShadow::None;
    CurveMode curve_mode = CurveMode::Straight;
    float centering = 0; // where the text stands on its curve, as a part of the curve's length
    TextEffect fill;
    TextEffect shadow;
    float shadow_x = 4, shadow_y = 4;

    void Justify(int32_t how); // also on the curve

    // Width and height share the size, and mirrored letters have one of them below 0: their sum tells nothing then.
    bool IsMirrored() const { return ratio < 0 || ratio > 1; }
    float LetterSize() const; // to write with, and to show
    void SetLetterSize(float size);

    friend bool operator==(const LetterStyle&, const LetterStyle&) = default;
};

// A letter as it stands in the document.
struct DrawnLetter {
    wchar_t code = 0;
    TextRect bounds;
    std::vector<LetterContour> contours;
};

struct text_block {
    LetterStyle style; // changed by set_text_style
    DTCurveTransformation curve;
    CTextPlacement placement;
    text_cruiser* layer = nullptr;
    canvas* document = nullptr;

    std::vector<DrawnLetter> drawn;
    TextRect outline_bounds; // of all letters, without blur
    uint64_t layout = 0;     // another number whenever they were laid out anew

    // While it is edited
    bool takes_keys = true;      // until Escape; a click returns to it, as does choosing the layer or its tool
    size_t selection_anchor = 0; // the end of what is selected that stays when keys move the other one
    bool caret_shown = true;
    uint32_t next_blink = 0;  // ticks
    uint32_t message_due = 0; // ticks; 0: nothing was typed since the last one

    // Kept as they were stored
    uint8_t setting_a = 0, setting_b = 0, flag_j = 1, flag_k = 0;
};

// Letters, style and curve stay as they are then; letters can still be selected and copied.
inline bool text_is_locked(const text_cruiser& layer)
{
    return layer.flags & cruiser_flag::locked;
}

// Values that no text can have are left out. False: nothing changed.
bool set_text_style(text_block& text, const LetterStyle& wanted);

// After the letters or the curve changed: where everything is now, and the layer's bounds.
void lay_text_out(text_block& text);

void move_text_to(text_block& text, PlanePoint origin); // where its first line, or its curve, begins
double pixels_per_point(const text_block& text);        // of its size

// --- From letters to the document. `reference` is the point that keeps its neighbours around it on a curve.
DrawingTransform text_matrix(const text_block& text);
PlanePoint place_in_document(const text_block& text, PlanePoint in_text, PlanePoint reference = {});

// --- What it covers, in pixels of the document
TextRect text_fill_bounds(const text_block& text);
TextRect text_shadow_bounds(const text_block& text); // empty without a shadow
bool has_shadow(const text_block& text);             // that can be seen
TextRect layer_rect(const text_cruiser& layer);      // its bounds

// From 0 to 0xFFFF, as layers have it.
inline uint16_t fixed_opacity(float opacity)
{
    return opacity >= 1 ? 0xFFFF : uint16_t(opacity * 65536 + 0.5f);
}

// One part of a text as a mask: its letters with their blur, without their opacity.
enum class TextPart { Fill, Shadow };
void write_text_coverage(const text_block& text, TextPart part, uint32_t* pixels, int row_length, const Rect& area);

// The letters in the colours that a shadow inside leaves them.
void write_shaded_letters(const text_block& text, uint32_t* pixels, int row_length, const Rect& area);

// Without line ends but that of texts, and without other signs that are no letters.
std::wstring letters_of(std::wstring_view text);

// The same of a text that was stored when soft hyphens were seen, and signs that end lines elsewhere weren't.
std::wstring letters_of_stored_text(std::wstring text);
