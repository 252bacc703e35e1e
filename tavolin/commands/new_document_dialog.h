#pragma once

#include "nxcore/strings/wide_string.h"

#include <cstdint>

struct NewDocumentSettings;

struct NewDocumentChoice {
    TNxStringUTF8 name;
    uint32_t paper = 0xFFFFFF; // 0x00RRGGBB
};

// Asks for the size, the paper and the name of a new document. False, and nothing changed, when it is cancelled.
bool ask_for_new_document(NewDocumentSettings& settings, NewDocumentChoice& choice);
