#pragma once

#include "tavolin/colour/cmyk_converter.h"
#include "tavolin/io/psd/rows.h"

#include <optional>
#include <vector>

// The channels that make up the pixels of a layer, or of the merged image.
struct psd_planes {
    int64_t width = 0;
    std::vector<std::optional<psd_rows>> colours; // in the order of their numbers; a file may lack some
    std::optional<psd_rows> transparency;
};

psd_planes planes_of_layer(psd_input& file, const psd_layer& layer, int colour_channels);

psd_planes planes_of_merged_image(std::vector<psd_rows> channels, const psd_contents& contents);

class psd_pixels
{
public:
    psd_pixels(const psd_contents& contents, const CMYKConverter& inks); // which it uses for pictures in inks

    // 0xTTRRGGBB, valid until the next call.
    std::span<uint32_t> Read(psd_planes& planes, int64_t row);

private:
    const CMYKConverter* const inks_; // null: the picture is in light
    std::vector<uint32_t> pixels_;
    std::vector<uint8_t> values_;
};
