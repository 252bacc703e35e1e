#pragma once

// Reads the image that the current variant's dab was captured as; without one the dab is empty.
void load_current_dab_image();
