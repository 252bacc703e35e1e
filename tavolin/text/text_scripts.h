#pragma once

#include "tavolin/text/text_geometry.h"
#include "tavolin/text/text_placement.h"

#include <cstdint>
#include <string>

struct text_cruiser;

// Records of what is done to texts. Undo steps have the names of the same commands.
enum class TextOpcode : uint16_t {
    Create = 309,
    Char = 310,
    Delete = 311,
    ToLayers = 312,
    ToShapes = 313,
    Parameters = 314,
    Curve = 315,
    Cut = 316,
    Paste = 317,
    Clear = 318,
};

void record_text_create(TNxPoint place); // 16.16
void record_text_char(const CTextPlacement::Selection& replaced, wchar_t code);
void record_text_range(TextOpcode what, const CTextPlacement::Selection& range); // delete, cut, clear
void record_text_paste(const CTextPlacement::Selection& replaced, const std::wstring& text);

// All of the text's style, or all of its curve. Handles take the text's mask along; when it stands on a curve, what
// becomes of that is recorded next and belongs to the same step.
enum class TextChangeBy { Settings, Handles };
void record_text_parameter_change(const text_cruiser& layer, TextChangeBy by = TextChangeBy::Settings);
void record_text_curve_change(const text_cruiser& layer);

// Stands before a new text, so that it does not come out as the painter writes at the moment. Those of older scripts
// begin on the left.
void record_style_of_new_text(const text_cruiser& layer);
enum class TextAlignment;
TextAlignment played_text_alignment(); // of the one that is made now
