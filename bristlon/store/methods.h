#pragma once

// Chooses the procedures that lay the variant's dabs, by its method, dab type, depth method and clone type and
// by what is painted on. To be called when one of these changes.
void set_pen_type();

// Works out the dab's transform from the variant's angle and thinness.
void update_transform();
