#pragma once

// Adjusts colours that lie near one colour of the picture; the others stay.
void adjust_selected_colors_command();
