#pragma once

// Every pixel of the current layer, or of what is selected of it, takes the nearest colour of the colour set.
void posterize_using_color_set();
