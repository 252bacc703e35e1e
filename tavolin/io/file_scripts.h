#pragma once

#include "nxcore/strings/wide_string.h"

#include <cstdint>

struct canvas;

// What scripts tell about files. The commands "open", "save", "save_as", "revert" and "close" play it back.

void record_open(const TNxStringUTF8& path);
void record_save();
void record_save_as(canvas& document, bool keep_alpha); // under its present name

// The last answer to whether the paths of a file become shapes. 0: no, 1: yes, 2: the file stays closed.
int16_t& stored_paths_answer();
