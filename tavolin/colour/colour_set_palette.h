#pragma once

#include "tavolin/interface/list_palette.h"

// The open colour set: squares, or a list with names.
class ColourSetPalette : public ListPalette
{
public:
    ColourSetPalette();
};
