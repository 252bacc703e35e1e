#pragma once

#include "platform/drawing/jpeg_codec.h"

#include <span>

struct canvas;

// How documents become JPEG files; kept while the program runs.
jpeg_settings& jpeg_options();

// What users choose from, the best first; `text` is a key of the category "SaveOpen Dialog".
struct jpeg_quality {
    const wchar_t* text;
    float value;
};
std::span<const jpeg_quality> jpeg_qualities();

// The user's choice for a document. False: cancelled, and the settings stay.
bool jpeg_options_dialog(canvas& document, jpeg_settings& settings);
