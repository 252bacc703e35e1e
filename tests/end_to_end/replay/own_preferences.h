#pragma once

#include "tests/end_to_end/replay/chance.h"

struct canvas;

// Each painter has set up the program otherwise, and looks at the picture from another place.
void choose_own_preferences(Chance& chance, canvas& document);
