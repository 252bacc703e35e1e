#pragma once

// Lays the main colour over the picture, like paint that covers it or like a dye.
void color_overlay_command();
