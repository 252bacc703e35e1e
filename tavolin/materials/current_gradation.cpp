#include "tavolin/materials/current_gradation.h"

#include "tavolin/colour/current_colours.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"

namespace
{

Gradation of_current_colours()
{
    Gradation gradation;
    gradation.of_current_colours = true;
    gradation.colours = {0, 0};
    return gradation;
}

struct Current {
    Gradation gradation = of_current_colours();
    GradationRamp ramp;
    bool ramp_is_built = false;
};

Current& current()
{
    static Current state;
    return state;
}

void follow_current_colours()
{
    Gradation& gradation = current().gradation;
    const std::vector<uint32_t> colours = {current_colors().additional.rgb, current_colors().main.rgb};
    if (!gradation.of_current_colours || gradation.colours == colours)
        return;
    gradation.colours = colours;
    current().ramp_is_built = false;
}

} // namespace

const Gradation& current_gradation()
{
    follow_current_colours();
    return current().gradation;
}

void set_current_gradation(const Gradation& gradation)
{
    current().gradation = gradation;
    current().ramp_is_built = false;
    for (const int16_t object : {objects::fill_preview, objects::current_grad, objects::grad_angle, objects::grad_order,
                                 objects::grad_type, objects::fill_selector})
        RedrawObjects(object, false);
}

uint32_t*& gradation_ramp()
{
    static uint32_t* ramp = nullptr;
    return ramp;
}

void build_gradation_ramp()
{
    follow_current_colours();
    Current& state = current();
    if (state.ramp_is_built)
        return;
    fill_gradation_ramp(state.gradation, state.ramp);
    state.ramp_is_built = true;
    gradation_ramp() = state.ramp.data();
}

const GradationRamp& current_gradation_ramp()
{
    build_gradation_ramp();
    return current().ramp;
}
