#pragma once

#include "tavolin/effects/effect_surface.h"

#include <cstdint>
#include <functional>

class EffectTarget;

struct EffectName {
    uint16_t opcode;        // of its script command; names the undo step, too
    int16_t progress_title; // a numbered text
    int16_t title_list = 1;
};

// Applies an effect to what the painter edits in the current document: a layer, the canvas, a channel or a mask, there
// to the selected part. It becomes one step of Undo. Texts, shapes and the like become pixels first, if the painter
// agrees. False: nothing has changed, and nothing is to be recorded.
bool run_effect(const EffectName& name, const EffectWork& work);

// For effects that carry colours to where a layer is clear: as far as `spread` says of an area.
using EffectSpread = std::function<Rect(const EffectTarget& target)>;
bool run_effect(const EffectName& name, const EffectWork& work, const EffectSpread& spread);
EffectSpread spread_by(int pixels); // on all sides

// The same on a target that the effect has chosen. If it changes other pictures, too, it may leave this one clear.
enum class EffectReach { Target, OthersToo };
bool run_effect(const EffectName& name, const EffectWork& work, const EffectTarget& target,
                EffectReach reach = EffectReach::Target);
