#include "tavolin/painting/ink_eraser.h"

#include "tavolin/brushes/current_brush.h"
#include "tavolin/document/canvas.h"
#include "tavolin/painting/variant_swap.h"

#include <utility>

namespace
{

bool erases_ink = false;

} // namespace

void begin_ink_eraser()
{
    const canvas* const document = current_document();
    BrushVariant& brush = get_variant_swap().ToolVariantOrCurrent();
    const cruiser* const target = document ? document->current_layer : nullptr;
    if (!target || target->type != CruiserType::LiquidInk || brush.dab_type != DabType::Eraser)
        return;
    brush.dab_type = DabType::LiquidInkCamelHair;
    erases_ink = true;
}

void end_ink_eraser()
{
    if (!std::exchange(erases_ink, false))
        return;
    VariantSwap& swap = get_variant_swap();
    swap.ToolVariantOrCurrent().dab_type = DabType::Eraser;
    if (!swap.ToolVariant())
        apply_current_variant(false);
}
