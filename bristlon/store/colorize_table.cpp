#include "bristlon/store/colorize_table.h"

#include "bristlon/engine/state.h"
#include "bristlon/shared/pixels.h"
#include "platform/toolbox/fixed.h"

#include <array>

namespace bristlon
{

void build_colorize_table()
{
    static std::array<uint32_t, 256> ramp;
    BrushStateRec& state = brush_state();
    for (int i = 0; i < 255; ++i)
        ramp[size_t(i)] =
            blend_pixels(state.background_color, state.current_color, uint16_t(FixRatio(int16_t(i), 255)));
    ramp[255] = blend_pixels(state.background_color, state.current_color, 0xFFFF);
    state.colorize_table = ramp.data();
}

} // namespace bristlon
