#pragma once

#include "nxcore/strings/wide_string.h"

#include <cstdint>

// The New command.

// What the last new document was made with; the next one starts from it, also after the next start.
struct NewDocumentSettings {
    int16_t width = 800; // pixels
    int16_t height = 600;
    double resolution = 96; // pixels per inch
    int16_t width_unit = 1; // 1 pixels, 2 inches, 3 centimetres
    int16_t height_unit = 1;
    int16_t resolution_unit = 1; // 1 per inch, 2 per centimetre
    bool movie = false;
    int16_t frame_count = 1;
};
NewDocumentSettings& last_new_document();

void new_document_command();
