#include "tavolin/io/formats/tiff_kinds.h"

#include <algorithm>
#include <initializer_list>

namespace
{

enum message : int16_t {
    unknown_compression = 37,
    unknown_bits = 38,
    unknown_planes = 39,
    old_jpeg = 41,
    damaged = 42,
    unknown_colours = 211,
};

constexpr uint32_t jpeg_compression = 32865;
constexpr uint32_t most_samples = 32;

bool is_one_of(uint32_t value, std::initializer_list<uint32_t> values)
{
    return std::ranges::find(values, value) != values.end();
}

} // namespace

uint32_t tiff_colour_samples(const tiff_directory& picture)
{
    const uint32_t wanted = picture.colours == tiff_colours::rgb ? 3 : picture.colours == tiff_colours::cmyk ? 4 : 1;
    return picture.samples >= wanted ? wanted : 1;
}

bool tiff_has_alpha(const tiff_directory& picture)
{
    const uint32_t colours = tiff_colour_samples(picture);
    return picture.colours == tiff_colours::palette || (colours > 1 && picture.samples > colours);
}

int16_t tiff_obstacle(const tiff_directory& picture)
{
    const bool is_grey = tiff_colour_samples(picture) == 1 && picture.colours != tiff_colours::palette;
    if (picture.compression == jpeg_compression)
        return old_jpeg;
    if (!is_one_of(picture.compression, {1, 2, 5, 32773, 32809}) || picture.is_in_tiles ||
        (picture.compression == 5 && picture.predictor > 2))
        return unknown_compression;
    if (picture.colours == tiff_colours::mask || picture.colours > tiff_colours::cmyk)
        return unknown_colours;
    if (!(is_grey ? is_one_of(picture.bits, {1, 4, 6, 8}) : is_one_of(picture.bits, {4, 8})) || picture.samples < 1 ||
        picture.samples > most_samples)
        return unknown_bits;
    if (picture.colours == tiff_colours::palette && picture.colour_map.size() < size_t(3) << picture.bits)
        return unknown_bits;
    if (!is_one_of(picture.planes, {1, 2}) || (picture.planes == 2 && is_grey))
        return unknown_planes;
    return picture.rows_per_strip == 0 ? damaged : 0;
}
