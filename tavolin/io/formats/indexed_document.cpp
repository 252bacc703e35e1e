#include "tavolin/io/formats/indexed_document.h"

#include "tavolin/base/files/gif_options.h"
#include "tavolin/colour/colour_histogram.h"
#include "tavolin/colour/colour_set.h"
#include "tavolin/colour/current_colours.h"

#include <algorithm>
#include <bit>

namespace
{

constexpr int most_bits = 8;
constexpr uint32_t grey = 0xC0C0C0;

// Colours of the dark half count up from the front, the others down from the back.
std::vector<uint32_t> arrange(const std::vector<uint32_t>& colours, size_t size)
{
    constexpr size_t half = 128;
    std::vector<uint32_t> arranged(size);
    for (size_t i = 0; i < colours.size(); i++)
        arranged[i < half ? i : size - 1 - (i - half)] = colours[i];
    return arranged;
}

std::vector<uint32_t> colours_of_set(size_t most)
{
    std::vector<uint32_t> colours;
    for (const ColourSquare& square : color_set().squares)
        if (colours.size() < most)
            colours.push_back(square.rgb);
    return colours;
}

} // namespace

std::unique_ptr<ColourHistogram>& shared_colours()
{
    static std::unique_ptr<ColourHistogram> colours;
    return colours;
}

IndexedPalette choose_indexed_palette(const GifExportOptions& options,
                                      const std::function<void(ColourHistogram&)>& see_picture)
{
    const size_t set_size = color_set().squares.size();
    const bool use_set = options.use_colour_set && set_size > 1;
    const size_t reserved = options.transparent ? 1 : 0;
    IndexedPalette palette;
    palette.bits = use_set                  ? std::min(int(std::bit_width(set_size + reserved - 1)), most_bits)
                   : options.use_colour_set ? most_bits
                                            : std::clamp(options.bits, 1, most_bits);
    const size_t free_places = (size_t(1) << palette.bits) - reserved;
    if (use_set)
        palette.colours = colours_of_set(free_places);
    else if (options.shared_colours && shared_colours())
        palette.colours = arrange(shared_colours()->Palette(free_places), free_places);
    else {
        ColourHistogram seen;
        see_picture(seen);
        palette.colours = arrange(seen.Palette(free_places), free_places);
    }
    palette.colours.resize(free_places + reserved);
    if (options.transparent) {
        palette.transparent_index = uint8_t(free_places);
        palette.colours.back() = options.grey_background ? grey : current_colors().additional.rgb;
    }
    return palette;
}

// Pixels that are not transparent never take the place of those that are.
IndexedRows::IndexedRows(const IndexedPalette& palette, const GifExportOptions& options, int width)
    : m_transparent_index(palette.transparent_index),
      m_least_protected(options.least_protected),
      m_colours(std::span(palette.colours).first(palette.colours.size() - (m_transparent_index ? 1 : 0)))
{
    if (options.dither)
        m_dither.emplace(m_colours, width);
}

void select_all_if_none(std::span<uint32_t> picture)
{
    if (std::ranges::all_of(picture, [](uint32_t pixel) { return pixel >> 24 == 0xFF; }))
        for (uint32_t& pixel : picture)
            pixel &= 0xFFFFFF;
}

void IndexedRows::MapRow(std::span<const uint32_t> pixels, uint8_t* indices)
{
    if (m_dither)
        m_dither->MapRow(pixels, indices);
    else
        std::ranges::transform(pixels, indices, [this](uint32_t pixel) { return m_colours.IndexOf(pixel); });
    if (m_transparent_index)
        for (size_t i = 0; i < pixels.size(); i++)
            if (pixels[i] >> 24 >= m_least_protected)
                indices[i] = *m_transparent_index;
}
