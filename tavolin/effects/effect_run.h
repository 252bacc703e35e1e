#pragma once

#include "tavolin/effects/effect_surface.h"

#include <cstdint>

struct EffectName {
    uint16_t opcode;        // of its script command; names the undo step, too
    int16_t progress_title; // a numbered text
    int16_t title_list = 1;
};

// Applies an effect to what the painter edits in the current document: a layer, the canvas, a channel or a mask, there
// to the selected part. It becomes one step of Undo. Texts, shapes and the like become pixels first, if the painter
// agrees. False: nothing has changed, and nothing is to be recorded.
bool run_effect(const EffectName& name, const EffectWork& work);
