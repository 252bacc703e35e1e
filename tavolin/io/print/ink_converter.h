#pragma once

#include "tavolin/colour/document_colours.h"

#include <cstdint>
#include <span>

// Ink as light: by profiles where there are some, else by the plain rule.
class ink_converter
{
public:
    // The profile that came with the inks; without one the program's own counts.
    explicit ink_converter(std::span<const uint8_t> profile);

    // 0xCCMMYYKK, 255 being full ink, becomes 0x00RRGGBB.
    void Convert(std::span<uint32_t> inks) const;

private:
    CMTransform transform_;
};
