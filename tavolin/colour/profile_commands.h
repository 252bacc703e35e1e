#pragma once

// What the painter does about the colour profile of the current document.

void assign_profile_dialog();
void convert_to_profile_dialog();
void color_proofing_dialog(); // also without a document

// It shows how it would look when it is printed, or no longer.
void toggle_color_proofing();
