#pragma once

#include "tavolin/colour/indexed_colours.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <vector>

class ColourHistogram;
struct GifExportOptions;

// Documents in few colours, as GIF files hold them.

struct IndexedPalette {
    int bits = 0;
    std::vector<uint32_t> colours;            // 0x00RRGGBB, as many as the bits tell
    std::optional<uint8_t> transparent_index; // the last one
};

// `see_picture` shows the histogram all pixels; it is only asked where they matter.
IndexedPalette choose_indexed_palette(const GifExportOptions& options,
                                      const std::function<void(ColourHistogram&)>& see_picture);

// Finds the palette's colours for the rows of one picture, from top to bottom.
class IndexedRows
{
public:
    IndexedRows(const IndexedPalette& palette, const GifExportOptions& options, int width);
    IndexedRows(const IndexedRows&) = delete;
    IndexedRows& operator=(const IndexedRows&) = delete;

    // The top bytes of pixels are those of the selection.
    void MapRow(std::span<const uint32_t> pixels, uint8_t* indices);

private:
    const std::optional<uint8_t> m_transparent_index;
    const uint8_t m_least_protected;
    const NearestColours m_colours;
    std::optional<ColourDither> m_dither;
};

// A picture in which nothing is selected counts as wholly selected: it is no clear picture.
void select_all_if_none(std::span<uint32_t> picture);

// While there is one, pictures that are saved take their colours from it, so that the parts of a picture look alike.
std::unique_ptr<ColourHistogram>& shared_colours();
