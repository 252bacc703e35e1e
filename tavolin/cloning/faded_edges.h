#pragma once

#include "tavolin/document/pixels/box_blur.h"
#include "tavolin/effects/effect_surface.h"

#include <cstdint>

// The outline within which a picture stays when its edges fade.
enum class FadedEdge : int16_t { None = 0, Rectangle = 1, Oval = 2, Jagged = 3 };

// How much of each pixel of a document stays, 255: all. The amount goes from 0 to 1.
ByteArea mask_of_edge(const Rect& document, FadedEdge edge, double amount);

// The same for an outline that the painter made; `mask` is 255 inside of it.
void soften_edge(ByteArea& mask, double amount);

// Clears what the mask does not keep: to the paper, or on a layer to nothing.
EffectWork fade_by_mask(const ByteArea& mask, uint32_t paper_colour);
