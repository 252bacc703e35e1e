#pragma once

#include "tavolin/effects/vintrel/vintrel_dialog.h"

// The colour transform: programs of the painter's own that compute new colours, here for the current picture.
void vintrel_command();

// What was chosen, ready to run; it is there again the next time. Nothing, after a message, when it has nothing to
// compute with.
std::optional<VintrelProgram> compile_choice(const VintrelChoice& choice, bool has_second);
