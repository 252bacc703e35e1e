#pragma once

#include "nxcore/fonts/font.h"

#include <cstdint>
#include <vector>

// The installed outline fonts, sorted by full name, with one default font. Built on the first request and kept.
// One thread must make the first request; afterwards the list only answers.
class TFontList
{
public:
    static TFontList* GetFontList();

    // The first font with that full name (a leading underscore does not count, nor case), type, style and pitch.
    // kNxFontTypeNone, kNxFontAnyStyle and 0 match any; style 0 matches only regular fonts. Answers its position from
    // 1; without a match -1 and the default font. `out` gets no reference.
    int32_t FindFont(const TNxStringUTF8& name, NxFontType type, uint32_t style, int32_t pitch, TNxFont*& out,
                     int32_t unused = -1) const;

    uint32_t GetCount() const { return uint32_t(m_fonts.size()); }

    // These release what `out` holds and add a reference to what they store.
    void GetFont(uint32_t index, TNxFont** out) const; // null behind the last
    void GetDefaultFont(TNxFont** out) const;
    int32_t FindSystemFont(TNxFont** out) const; // the interface's font
    int32_t FindFontEx(const TNxStringUTF8& name, NxFontType type, uint32_t style, int32_t pitch, TNxFont** out,
                       int32_t unused = -1) const;
    int32_t FindFontByName(const TNxStringUTF8& name, TNxFont** out) const;
    int32_t FindFontByNumber(int16_t number, TNxFont** out) const; // position from 0; without a match 0 and the default

    // False for a font that the list has already; the better of two such fonts stays.
    bool Add(const NxRef<TNxFont>& font);

    TFontList() = default;

private:
    void Enumerate();
    void ChooseDefault();

    std::vector<NxRef<TNxFont>> m_fonts;
    NxRef<TNxFont> m_default;
};
