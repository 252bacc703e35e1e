#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

class NativeBitmap;

// A paper as libraries keep it: grey or coloured pixels that tile without seams.
struct PaperTexture {
    int width = 0;
    int height = 0;
    bool colour = false;         // 32-bit pixels 0x00RRGGBB instead of grey bytes
    std::vector<uint8_t> pixels; // rows without gaps

    uint8_t Grey(int row, int column) const;
    bool operator==(const PaperTexture&) const = default;
};

// The block of a library record 'QWPG' (grey) or 'QWFP' (coloured); nothing when it does not hold what it claims.
std::optional<PaperTexture> read_paper_texture(std::span<const uint8_t> block, bool colour);
std::vector<uint8_t> write_paper_texture(const PaperTexture& texture); // with high bytes first, as files have it

PaperTexture in_colour(const PaperTexture& texture); // the same greys as coloured pixels
PaperTexture in_grey(const PaperTexture& texture);

// In another size, still seamless.
PaperTexture scale_paper_texture(const PaperTexture& texture, Fixed factor);

std::shared_ptr<const NativeBitmap> grain_picture(const PaperTexture& texture, int width, int height);
