#pragma once

#include "tavolin/effects/vintrel/vintrel_apply.h"

#include <cstdint>
#include <optional>

// Puts a program together, shows what it does and tries it on the pictures that `find` gives. Nothing: cancelled, or
// there are none.
struct VintrelChoice {
    VintrelTokens program; // ends with an end token
    uint32_t noise;        // of what the preview showed
};
std::optional<VintrelChoice> vintrel_dialog(std::optional<VintrelTargets> (*find)());

void vintrel_remember(const VintrelTokens& program); // for the next time
