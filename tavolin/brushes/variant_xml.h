#pragma once

#include "bristlon/host/brush_variant.h"

#include <bitset>
#include <iosfwd>
#include <string>

// Brush definitions: the form of a variant in brush files.

// The document, or with `inside_another` only its element.
void write_brush_variant_xml(std::ostream& out, const BrushVariant& variant, bool inside_another = false);

// The variant stays as it was when the definition cannot be used: false, after a message that names `source`.
bool read_brush_variant_xml(BrushVariant& variant, std::istream& in, const std::wstring& source);

// Whatever definitions hold and that differs between the last two goes into `variant`.
void take_variant_changes(BrushVariant& variant, const BrushVariant& before, const BrushVariant& now);

// Item of string list 502 that tells what is wrong; 0: the XML itself.
enum class VariantXmlError : int16_t {
    None = -1,
    NotWellFormed = 0,
    NoSection = 4,
    BadBoolean = 5,
    UnknownAttribute = 6, // plus the number of the section, at most 10
    BadDabType = 17,
    BadDabFlags = 18, // of flag sets, one more: text behind the names
    BadBrushSource = 20,
    BadPluginStroke = 21, // one more: the number is too large
    BadStrokeType = 23,
    BadPluginMethod = 24,
    BadMethod = 26,
    BadLiquidInkType = 27,
    BadBehaviorFlags = 28,
    BadPenControlFlags = 30,
    BadProfile = 32,
    BadDepthMethod = 33,
    BadDrawFlags = 34,
    BadColorVariability = 36,
    BadExpression = 37,
    BadCloneType = 38,
    BadCloneFlags = 39,
    BadHexDigit = 41,
    HexTooLong = 42,
    BadCode = 43,
    CodeTooLong = 44,
    BadControlFlags = 45,
    BadControlFlags2 = 47,
    BadColour = 49,
    ExponentTooLarge = 50,
    BadNumber = 51,
    IntegerTooLarge = 52,
    BadInteger = 53,
    AttributeMissing = 54,
};

// Fills a variant from the elements of a definition, also of one that stands inside another document.
class BrushVariantXmlReader
{
public:
    void StartElement(const char* name, const char* const* attributes); // pairs of name and value, then null
    void EndElement();

    // The variant, once everything was read; false when anything was wrong.
    bool Finish(BrushVariant& result);

    VariantXmlError Error() const { return m_error; } // the first one

private:
    void ReadAttribute(int section, const std::string& name, const std::string& value);
    void Fail(VariantXmlError what);
    bool FillMissing();

    static constexpr size_t most_fields = 200;

    BrushVariant m_variant;
    std::bitset<most_fields> m_seen;
    int m_depth = 0; // of elements that count: 1 in the root, 2 in a section
    int m_skipped = 0;
    bool m_section_seen = false;
    VariantXmlError m_error = VariantXmlError::None;
};
