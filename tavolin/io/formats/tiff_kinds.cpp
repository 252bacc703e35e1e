#include "tavolin/io/formats/tiff_kinds.h"

#include <algorithm>
#include <initializer_list>

namespace
{

enum Message : int16_t {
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

uint32_t tiff_colour_samples(const TiffDirectory& picture)
{
    const uint32_t wanted = picture.colours == TiffColours::rgb ? 3 : picture.colours == TiffColours::cmyk ? 4 : 1;
    return picture.samples >= wanted ? wanted : 1;
}

bool tiff_has_alpha(const TiffDirectory& picture)
{
    const uint32_t colours = tiff_colour_samples(picture);
    return colours > 1 && picture.samples > colours;
}

int16_t tiff_obstacle(const TiffDirectory& picture)
{
    const bool is_grey = tiff_colour_samples(picture) == 1 && picture.colours != TiffColours::palette;
    if (picture.compression == jpeg_compression)
        return old_jpeg;
    if (!is_one_of(picture.compression, {1, 2, 5, 32773, 32809}) || picture.is_in_tiles ||
        (picture.compression == 5 && picture.predictor > 2))
        return unknown_compression;
    if (picture.colours == TiffColours::mask || picture.colours > TiffColours::cmyk)
        return unknown_colours;
    if (!(is_grey ? is_one_of(picture.bits, {1, 4, 6, 8}) : is_one_of(picture.bits, {4, 8})) || picture.samples < 1 ||
        picture.samples > most_samples)
        return unknown_bits;
    if (picture.colours == TiffColours::palette && picture.colour_map.size() < size_t(3) << picture.bits)
        return unknown_bits;
    if (!is_one_of(picture.planes, {1, 2}) || (picture.planes == 2 && is_grey))
        return unknown_planes;
    return picture.rows_per_strip == 0 ? damaged : 0;
}
