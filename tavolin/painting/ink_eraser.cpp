#include "tavolin/painting/ink_eraser.h"

#include "tavolin/brushes/applied_brush.h"
#include "tavolin/brushes/variant_swap.h"
#include "tavolin/document/canvas.h"
#include "tavolin/upcalls/brush_feedback.h"

#include <algorithm>
#include <optional>

namespace
{

// What the eraser had before; only while it erases ink.
struct ReplacedValues {
    float feature_size, bristle_fraction;
    LiquidInkType liquid_ink_type;
};
std::optional<ReplacedValues> replaced;

} // namespace

void begin_ink_eraser()
{
    const canvas* const document = current_document();
    BrushVariant& brush = get_variant_swap().ToolVariantOrCurrent();
    const cruiser* const target = document ? document->current_layer : nullptr;
    if (!target || target->type != CruiserType::LiquidInk || brush.dab_type != DabType::Eraser ||
        brush_creator_is_active()) // where it erases whatever is seen
        return;
    replaced = {brush.feature_size, brush.bristle_fraction, brush.liquid_ink_type};
    brush.dab_type = DabType::LiquidInkCamelHair;
    // Broad bristles, which overlap: the fine ones of an eraser would leave ink between them.
    brush.feature_size = std::max(brush.feature_size, brush.radius / 8);
    brush.bristle_fraction = std::max(brush.bristle_fraction, 0.7f);
    if (brush.liquid_ink_type != LiquidInkType::Resist) // most brushes lay ink
        brush.liquid_ink_type = LiquidInkType::Erase;
    if (!get_variant_swap().ToolVariant())
        apply_current_variant(false); // the bristles are still those of the last ink brush
}

void end_ink_eraser()
{
    if (!replaced)
        return;
    VariantSwap& swap = get_variant_swap();
    BrushVariant& brush = swap.ToolVariantOrCurrent();
    brush.dab_type = DabType::Eraser;
    brush.feature_size = replaced->feature_size;
    brush.bristle_fraction = replaced->bristle_fraction;
    brush.liquid_ink_type = replaced->liquid_ink_type;
    replaced.reset();
    if (!swap.ToolVariant())
        apply_current_variant(false);
}
