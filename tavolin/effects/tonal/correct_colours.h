#pragma once

// Maps red, green and blue through curves that the painter bends.
void correct_colors_command();
