#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>

struct CBrush;

namespace bristlon
{

// The colours that a dynamic brush meets: on its target, in the clone source, and its own ones varied.

// A pixel of the target as a person sees it: on what lies below, or on white.
uint32_t seen_on_target(const CBrush& brush, uint32_t pixel, int h, int v);

// The target's colour at a position (16.16), as a brush of the colour `own` takes it up. One that smears a layer gets
// its transparency in the top byte, too.
uint32_t target_color_at(const CBrush& brush, Fixed x, Fixed y, uint32_t own);

// The paint at a pixel of the target: its colour, and in the top byte how much there is, 255 where it covers. Nothing
// outside.
uint32_t paint_at(const CBrush& brush, int h, int v);

// What an element with the colour `own` takes up where it touches down: a part of what lies there, by the variant's
// resaturation, or the clone source's pixel.
uint32_t pick_up_color(const CBrush& brush, Fixed x, Fixed y, uint32_t own);

bool takes_clone_color(); // the variant clones, and there is a source

// The clone source's colour for a position of the target, through the clone mapping.
uint32_t mapped_clone_color(float x, float y);

// The clone source as a pattern, from 0 to 1 down and across; `fallback` without one.
uint32_t sample_source_image(float down, float across, uint32_t fallback);

// The same for a pattern that is painted smaller: `halvings` times half as large.
uint32_t sample_source_frame(float down, float across, float halvings, uint32_t fallback);

// The colour changed as the variant's colour variability says.
uint32_t vary_color(uint32_t color);

// The painter's own, varied likewise, as the painter wants colours to be laid.
uint32_t varied_own_color();

} // namespace bristlon
