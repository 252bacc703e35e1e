#pragma once

#include "tavolin/colour/mixer_bristles.h"

#include <array>
#include <cstdint>

// What the mixer and the brushes on the canvas give each other: a strip of 100 colours, one for each bristle, and a
// grid of 100 x 100 colours that spread over a dab.

struct MixerPaint {
    BristleColours strip{};
    bool has_strip = false;
    bool reversed = false;
    std::array<BristleColours, bristle_count> grid{}; // by x, then by y
    bool has_grid = false;                            // that the brushes don't know yet
    bool dirty_brush = false;                         // keeps its paint between the canvas and the mixer
};
const MixerPaint& mixer_paint();
void set_mixer_paint(const MixerPaint& paint);
bool take_mixer_change(); // whether anybody but the strokes on a canvas has changed it since this was asked last

// The brush engine's side.
void mixer_colours_off();
bool mixer_colours_get(void* first_copy, void* second_copy, uint8_t* flag); // 400 bytes each; false: none
void mixer_colours_put(const void* pickup, uint8_t flag);                   // with a dirty brush only
void mixer_colours_grid(const uint32_t* colours);                           // 100 x 100
bool mixer_colours_active();
uint32_t mixer_colour_at(float u, float v); // -1 to 1

// The mixer's side.
bool mixer_strip(BristleColours& colours, bool& reversed); // false, and no change: none
void sample_pad_grid(FloatPoint centre, float radius);     // loads the brush with the pad's colours there
void publish_bristles(const BristleColours& colours, bool reversed, FloatPoint direction);

bool dirty_brush_mode();
void toggle_dirty_brush();
