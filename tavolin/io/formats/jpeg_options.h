#pragma once

#include "platform/drawing/jpeg_codec.h"

#include <span>

struct canvas;

// How documents become JPEG files; kept while the program runs.
JpegSettings& jpeg_options();

// What users choose from, the best first; `text` is a key of the category "SaveOpen Dialog".
struct JpegQuality {
    const wchar_t* text;
    float value;
};
std::span<const JpegQuality> jpeg_qualities();

// The user's choice for a document. False: cancelled, and the settings stay.
bool jpeg_options_dialog(canvas& document, JpegSettings& settings);
