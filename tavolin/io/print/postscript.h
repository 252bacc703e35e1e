#pragma once

#include "nxcore/strings/wide_string.h"

#include <cstdint>
#include <span>
#include <string>

// Pieces of PostScript, in print and in EPS files.

// A text for a comment or between parentheses: no character of it ends the line or the text.
std::string ps_comment_text(const TNxStringUTF8& text);
std::string ps_string(const TNxStringUTF8& text); // with the parentheses

// Two digits a byte, 32 bytes a line.
void append_hex_rows(std::string& out, std::span<const uint8_t> bytes);

// What paints a picture into the unit square. The data of its rows follows directly.
struct PsImage {
    int width, height;
    enum Colours { grey, ink, rgb, inks } colours; // ink: more of it is darker; inks: black, yellow, magenta, cyan
    bool hexadecimal;
};
std::string ps_image_head(const PsImage& image);
int ps_bytes_per_pixel(const PsImage& image);
