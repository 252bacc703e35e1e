#pragma once

#include "tavolin/colour/colour_set.h"

// What brushes and effects paint with beside the painter's two colours: the open set, what a brush took up in the
// mixer, and the exact tone that is varied. Scripts tell them, but only when something is painted with them.

const ColorSet& painted_color_set(); // while a script plays that tells one: that
void tell_painted_color_set();       // before what is painted with it is recorded

void tell_mixer_paint(); // before a stroke
void tell_color_tone();  // likewise
