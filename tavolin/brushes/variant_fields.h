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
    std::function<void(BrushVariant&)> set_missing; // none: the attribute is required
};

// In the order in which they are written.
const std::vector<VariantField>& variant_fields();
const std::vector<const char*>& variant_section_names();

// A number with at most that many digits behind the point, and at least one.
std::string format_number_trimmed(double value, int digits);
