#pragma once

#include "nxcore/strings/wide_string.h"

#include <cstdint>

struct new_document_settings;

struct new_document_choice {
    TNxStringUTF8 name;
    uint32_t paper = 0xFFFFFF; // 0x00RRGGBB
};

// Asks for the size, the paper and the name of a new document. False, and nothing changed, when it is cancelled.
bool ask_for_new_document(new_document_settings& settings, new_document_choice& choice);
