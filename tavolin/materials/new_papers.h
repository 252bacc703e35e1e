#pragma once

#include "platform/toolbox/types.h"
#include "tavolin/engine/paper_texture.h"

#include <optional>

struct canvas;

// Papers that the painter makes for the open library.

// A part of the document in grey; its edges run into each other over `blend` pixels, by which it gets smaller.
std::optional<PaperTexture> capture_paper_texture(canvas& document, const Rect& area, int blend);

// The dots of a screen: a lattice of cells, `spacing` pixels wide, turned by an angle in radians. The texture has as
// many greys as cells, in the order that the shape gives them.
enum class ScreenShape : int16_t {
    Waves = 1,
    Rings = 2,
    Lines = 3,
    Diamonds = 4,
    Squares = 5,
    Dots = 6,
    Ellipses = 7,
    Diagonals = 8,
};
std::optional<PaperTexture> make_paper_texture(ScreenShape shape, float spacing, float angle);

// --- Commands
void capture_paper_command();
void make_paper();
