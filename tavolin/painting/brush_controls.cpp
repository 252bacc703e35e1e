#include "tavolin/painting/brush_controls.h"

#include "bristlon/engine/engine.h"
#include "bristlon/engine/pen_stroke.h"
#include "bristlon/store/methods.h"
#include "tavolin/painting/engine_state.h"

namespace
{

Fixed to_cell(float field)
{
    return Fixed(double(field) * 65536 + 0.5);
}

} // namespace

void apply_variant_to_controls()
{
    const BrushVariant& variant = current_variant();
    update_transform();
    set_brush_state_grain(to_cell(variant.grain));
    set_brush_state_opacity(to_cell(variant.opacity));
    set_pen_type();
    set_standard_store_level_procs();
    select_dynamic_brush();
}
