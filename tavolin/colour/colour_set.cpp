#include "tavolin/colour/colour_set.h"

CurrentColourSet& current_colour_set()
{
    static CurrentColourSet set;
    return set;
}
