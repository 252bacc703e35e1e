#pragma once

#include "tavolin/colour/profile_changes.h"

// What the painter does about the profile of the current document, with a record for scripts. It holds the profile, for
// whoever plays it without having that.
void assign_told_profile(canvas& document, const DocumentProfile& profile);
bool convert_to_told_profile(canvas& document, const std::shared_ptr<const CMProfile>& profile, uint32_t intent,
                             ConvertedLayers layers);

// The default profiles and the rendering intent. New pictures, pictures in inks and placed photographs depend on them,
// so recordings begin with them, and hear of others.
void tell_colour_settings();

// What the painter answered about a photograph that is placed into a picture without a profile: its numbers fit those
// of the picture, or stay.
void tell_placed_colours_are_converted(bool converted);
bool placed_colours_are_converted(); // as the script that plays has told
