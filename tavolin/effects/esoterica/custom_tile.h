#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

// A picture as tiles with grout between them: each tile has the mean colour of what it covers.

enum class TileSource : int16_t { // stored numbers; 2 to 7 are those of TilePattern
    Bricks = 1,
    CloneSource = 8, // grout where it is dark
    Paper = 9,
    FirstChannel = 11, // and those behind it
};

struct TileOptions {
    int16_t source = int16_t(TileSource::Bricks);
    uint32_t grout_colour = 0;
    int16_t paints_grout = 1;
    Fixed blur_radius = 0x20000;                         // 1 to 20 pixels: how far tiles run into the grout
    Fixed blur_passes = 0x20000;                         // 0 to 5
    Fixed thickness = 0x10000;                           // 1 to 20 pixels
    Fixed brick_width = 0xC0000, brick_height = 0x60000; // 2 to 100 pixels
    Fixed angle = 0;                                     // degrees, of the other patterns
    Fixed scale = 0xA0000;                               // 1 to 100
    Fixed threshold = 0x800000;                          // 1 to 255: what is darker becomes grout
};

// A part of a picture, row by row, and where it lies in the document: tiles meet from one layer to the next.
struct TiledPart {
    Rect area = {};
    Point middle = {}; // from which patterns spread
    std::vector<uint32_t> pixels;
    bool has_transparency = false; // in the top bytes: what is clear gives no colour

    int Width() const { return area.right - area.left; }
    int Height() const { return area.bottom - area.top; }
};

// Gives the brightness below a run of pixels, for tiles that follow a picture.
using TileValues = std::function<void(int row, int column, std::span<uint8_t> values)>;

// Top bytes stay. False: `go_on`, which learns from 0 to 1 how far it is, has stopped it.
bool lay_tiles(TiledPart& part, const TileOptions& options, const TileValues& values,
               const std::function<bool(float done)>& go_on);

// Asks for the options.
void custom_tile_command();
