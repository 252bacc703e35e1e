#pragma once

#include "bristlon/host/brush_variant.h"
#include "tavolin/brushes/variant_xml.h"

#include <functional>
#include <vector>

// One attribute of brush definitions.
struct VariantField {
    int section = 0;
    const char* name = nullptr;
    std::function<std::string(const BrushVariant&)> write; // none: only read, from older definitions
    std::function<VariantXmlError(BrushVariant&, const std::string&)> read;
    std::function<void(BrushVariant&)> set_missing;                                  // none: the attribute is required
    std::function<bool(const BrushVariant&, const BrushVariant&)> differs = nullptr; // none: it is no value
};

// In the order in which they are written.
const std::vector<VariantField>& variant_fields();
const std::vector<const char*>& variant_section_names();

// Whether a painter can tell the two apart: floats count as equal within 0.00001, the plug-in blocks are left out.
bool variant_differs(const BrushVariant& one, const BrushVariant& other);

// A number with at most that many digits behind the point, and at least one.
std::string format_number_trimmed(double value, int digits);
