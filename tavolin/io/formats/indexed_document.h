#pragma once

#include "tavolin/colour/indexed_colours.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <vector>

class ColourHistogram;
struct gif_export_options;

// Documents in few colours, as GIF files hold them.

struct indexed_palette {
    int bits = 0;
    std::vector<uint32_t> colours;            // 0x00RRGGBB, as many as the bits tell
    std::optional<uint8_t> transparent_index; // the last one
};

// `see_picture` shows the histogram all pixels; it is only asked where they matter.
indexed_palette choose_indexed_palette(const gif_export_options& options,
                                       const std::function<void(ColourHistogram&)>& see_picture);

// Finds the palette's colours for the rows of one picture, from top to bottom.
class indexed_rows
{
public:
    indexed_rows(const indexed_palette& palette, const gif_export_options& options, int width);
    indexed_rows(const indexed_rows&) = delete;
    indexed_rows& operator=(const indexed_rows&) = delete;

    // The top bytes of pixels are those of the selection.
    void MapRow(std::span<const uint32_t> pixels, uint8_t* indices);

private:
    const std::optional<uint8_t> transparent_index_;
    const uint8_t least_protected_;
    const NearestColours colours_;
    std::optional<ColourDither> dither_;
};

// A picture in which nothing is selected counts as wholly selected: it is no clear picture.
void select_all_if_none(std::span<uint32_t> picture);

// While there is one, pictures that are saved take their colours from it, so that the parts of a picture look alike.
std::unique_ptr<ColourHistogram>& shared_colours();
