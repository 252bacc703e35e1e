#pragma once

#include "nxcore/strings/wide_string.h"

#include <cstdint>
#include <vector>

// Names as PSD files have them, cut at a character.

// A length byte and characters of the old 8-bit set.
std::vector<uint8_t> psd_old_name(const TNxStringUTF8& name, size_t longest = 255);

// Their number and at most 32 units of UTF-16.
std::vector<uint8_t> psd_unicode_name(const TNxStringUTF8& name);
