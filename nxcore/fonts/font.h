#pragma once

#include "nxcore/memory/counted_object.h"
#include "nxcore/memory/result.h"
#include "nxcore/strings/wide_string.h"

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

class TNxKerning;
struct FontFace;
struct LaidGlyph;

// In the font's size unit; y grows upward.
struct TOutlinePoint {
    float x = 0;
    float y = 0;
};

struct TNxCharacterMetrics {
    int32_t unused = 0; // left as it is
    float horizontalAdvance = 0;
    float verticalAdvance = 0;
};

// Pixels.
struct TNxFontMetrics {
    int32_t ascent = 0;
    int32_t descent = 0;
    int32_t widestCharacter = 0;
    int32_t externalLeading = 0;
};

// Each receives the caller's pointer; an answer other than 0 ends the contour.
struct TNxOutlineCallbacks {
    int32_t (*moveTo)(const TOutlinePoint& point, bool unused, void* user) = nullptr;
    int32_t (*lineTo)(const TOutlinePoint& point, void* user) = nullptr;
    int32_t (*quadraticTo)(const TOutlinePoint& control, const TOutlinePoint& end, void* user) = nullptr;
    int32_t (*cubicTo)(const TOutlinePoint& control1, const TOutlinePoint& control2, const TOutlinePoint& end,
                       void* user) = nullptr;
    int32_t (*close)(void* user) = nullptr;
};

enum NxFontType : int32_t { kNxFontTypeNone = -1, kNxFontTypeSystem = 0 };
constexpr int32_t kNxOutlineFontKind = 10;

// Style bits. No bit means weight 400; kNxFontAnyStyle is for searches and new fonts.
enum NxFontStyle : uint32_t {
    kNxFontBold = 0x1, // weight 700
    kNxFontItalic = 0x2,
    kNxFontWeight200 = 0x100,
    kNxFontWeight500 = 0x400,
    kNxFontWeight600 = 0x800,
    kNxFontWeight800 = 0x1000,
    kNxFontWeight900 = 0x2000,
    kNxFontWeight100 = 0x4000,
    kNxFontOtherWeight = 0x10000000, // the weight field has it
    kNxFontPreferred = 0x20000000,   // among fonts of the same names
    kNxFontAnyStyle = 0x80000000,
};

uint32_t nx_font_style_from_weight(int32_t weight);
int32_t nx_font_weight_from_style(uint32_t style, int32_t otherWeight);

// An installed font: names, style, size, and what text needs to turn characters into paths. One thread at a time.
class TNxFont final : public TNxCountedObject
{
public:
    TNxFont();
    ~TNxFont() override;

    // Traces the outline of a character and fills in its advances. kNxNoOutlineFont for other fonts.
    int32_t BuildOutline(wchar_t character, TNxCharacterMetrics& metrics, void* user);
    int32_t BuildOutlineWith(const TNxOutlineCallbacks& callbacks, wchar_t character, TNxCharacterMetrics& metrics,
                             void* user);
    void SetCallBacks(const TNxOutlineCallbacks& callbacks) { m_callbacks = callbacks; }

    // The glyphs of a line of text from left to right, in the size unit; none for other fonts. They are traced by their
    // number; false: the font cannot.
    std::vector<LaidGlyph> LayLine(std::u32string_view line) const;
    bool BuildGlyphWith(const TNxOutlineCallbacks& callbacks, uint32_t number, TNxCharacterMetrics& metrics,
                        void* user) const;

    // How much closer or wider two characters stand, in the size unit.
    float FindKerning(wchar_t first, wchar_t second);

    int32_t GetMetrics(TNxFontMetrics& out) const; // left as it is without such a font

    void GetFullName(TNxStringUTF8& out) const { out = fullName; }
    void GetFaceName(TNxStringUTF8& out) const { out = faceName; }
    void GetStyleName(TNxStringUTF8& out) const { out = styleName; }
    void GetExtraName(TNxStringUTF8& out) const { out = extraName; }
    uint16_t GetNumber() const { return number; }
    NxFontType GetType() const { return type; }
    int32_t GetKind() const { return kind; }
    uint32_t GetStyle() const { return style; }
    float GetSize() const { return size; }
    int32_t GetWeight() const { return weight; }

    void SetFullName(const TNxStringUTF8& name) { fullName = name; }
    void SetFaceName(const TNxStringUTF8& name) { faceName = name; }
    void SetStyleName(const TNxStringUTF8& name) { styleName = name; }
    void SetExtraName(const TNxStringUTF8& name) { extraName = name; }
    void SetNumber(uint16_t value) { number = value; }
    void SetType(NxFontType value) { type = value; }
    void SetKind(int32_t value) { kind = value; }
    void SetStyle(uint32_t value) { style = value; }
    void SetSize(float value) { size = value; }
    void SetWeight(int32_t value) { weight = value; }

    // Releases what `out` holds and stores a copy there. Copies carry neither style name nor extra name.
    void Clone(TNxFont** out) const;
    void CopyInto(TNxFont* target) const;

    TNxStringUTF8 fullName; // family and style
    TNxStringUTF8 faceName; // family
    TNxStringUTF8 styleName;
    TNxStringUTF8 extraName;
    uint16_t number = 0;
    NxFontType type = kNxFontTypeNone;
    int32_t kind = 0;
    uint32_t style = kNxFontAnyStyle;
    float size = 72;
    int32_t weight = 400;
    int32_t pitchAndFamily = 0;

private:
    struct Realised;
    const FontFace& Face() const; // the installed face for the names and style of the moment

    mutable std::unique_ptr<Realised> m_realised;
    std::unique_ptr<TNxKerning> m_kerning; // made on the first request
    TNxOutlineCallbacks m_callbacks;
};
