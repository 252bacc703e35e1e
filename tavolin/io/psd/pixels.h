#pragma once

#include "tavolin/colour/cmyk_converter.h"
#include "tavolin/io/psd/rows.h"

#include <optional>
#include <vector>

// The channels that make up the pixels of a layer, or of the merged image.
struct PsdPlanes {
    int64_t width = 0;
    std::vector<std::optional<PsdRows>> colours; // in the order of their numbers; a file may lack some
    std::optional<PsdRows> transparency;
};

PsdPlanes planes_of_layer(PsdInput& file, const PsdLayer& layer, int colour_channels);

PsdPlanes planes_of_merged_image(std::vector<PsdRows> channels, const PsdContents& contents);

class PsdPixels
{
public:
    PsdPixels(const PsdContents& contents, const CMYKConverter& inks); // which it uses for pictures in inks

    // 0xTTRRGGBB, valid until the next call.
    std::span<uint32_t> Read(PsdPlanes& planes, int64_t row);

private:
    const CMYKConverter* const m_inks; // null: the picture is in light
    std::vector<uint32_t> m_pixels;
    std::vector<uint8_t> m_values;
};
