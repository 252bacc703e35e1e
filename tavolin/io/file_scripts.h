#pragma once

#include "nxcore/strings/wide_string.h"

struct canvas;

// What scripts tell about files. The commands "open", "save", "save_as", "revert" and "close" play it back.

void record_open(const TNxStringUTF8& path);
void record_save();
void record_revert();
void record_save_as(canvas& document, bool keep_alpha); // under its present name
