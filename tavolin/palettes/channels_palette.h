#pragma once

#include "tavolin/interface/list_palette.h"

// The channels, and what can be done with them and the selection.
class ChannelsPalette : public ListPalette
{
public:
    ChannelsPalette();
};
