#pragma once

#include "tavolin/effects/tonal/tone_tables.h"

// Both are 0 for no change; the dialog goes to about 1.4 on either side, scripts as far as they like.
ToneTable brightness_contrast_table(double brightness, double contrast);

void brightness_contrast_command(); // asks for the settings
