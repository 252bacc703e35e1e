#pragma once

#include <cstdint>

// Takes one colour of a picture out, as a layer of ink, like a print from several screens.
void spot_color_command();
