#pragma once

// Leaves a few evenly spaced levels of each channel. Asks how many.
void posterize_command();
