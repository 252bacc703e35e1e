#pragma once

#include "tavolin/colour/mixer_bristles.h"

#include <cstdint>

// What the mixer and the brushes on the canvas give each other: a strip of 100 colours, one for each bristle, and a
// grid of 100 x 100 colours that spread over a dab.

// The brush engine's side.
void mixer_colours_off();
bool mixer_colours_get(void* first_copy, void* second_copy, uint8_t* flag); // 400 bytes each; false: none
void mixer_colours_put(const void* pickup, uint8_t flag);                   // with a dirty brush only
void mixer_colours_grid(const uint32_t* colours);                           // 100 x 100
bool mixer_colours_active();
uint32_t mixer_colour_at(float u, float v); // -1 to 1

// The mixer's side.
bool mixer_strip(BristleColours& colours, bool& reversed); // false, and no change: none
void sample_pad_grid(PadPoint centre, float radius);       // loads the brush with the pad's colours there
void publish_bristles(const BristleColours& colours, bool reversed, PadPoint direction);

// A dirty brush keeps its paint between the canvas and the mixer.
bool dirty_brush_mode();
void toggle_dirty_brush();
