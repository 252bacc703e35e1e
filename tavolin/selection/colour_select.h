#pragma once

#include "tavolin/colour/colour_range.h"

struct canvas;

// Selecting by colour, or making a channel so; the darkest values stand for the middle of the range.
void select_colour_range(canvas& document, const ColourRange& range, bool inverted);
void mask_colour_range(canvas& document, const ColourRange& range, bool inverted); // a new channel

// They ask for the range, and let the painter pick its colour from the picture.
void select_colour_range_command(canvas& document);
void mask_colour_range_command(canvas& document);
