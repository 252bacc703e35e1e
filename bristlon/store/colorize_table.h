#pragma once

namespace bristlon
{

// The ramp from the second colour to the first that the colourise methods take their colours from.
void build_colorize_table();

} // namespace bristlon
