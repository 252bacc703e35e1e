#pragma once

// Lets the painter push parts of the picture about.
void image_warp_command();
