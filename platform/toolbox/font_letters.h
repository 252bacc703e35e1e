#pragma once

#include "platform/toolbox/port_graphics.h"

#include <map>

// A character as ports write it: how far it moves the pen, and what it covers (as alpha).
struct Letter {
    int width = 0;
    NativeBitmap mask; // begins `Room` pixels left of the pen, its top at the ascent
};

// The letters of one font, drawn once and kept: ports write the same few again and again.
class FontLetters
{
public:
    explicit FontLetters(const NativeFont& font);

    const Letter& operator[](wchar_t character);
    int Ascent() const { return int(m_metrics.ascent); }
    int Height() const { return int(m_metrics.ascent) + int(m_metrics.descent); }
    int Room() const { return Ascent() / 2; }   // slanted letters reach out of their width
    int64_t Pixels() const { return m_pixels; } // of all letters so far

private:
    NativeFont m_font;
    FontMetrics m_metrics;
    std::map<wchar_t, Letter> m_letters;
    int64_t m_pixels = 0;
};

FontLetters& port_letters(const GrafPort& port); // until the next call
