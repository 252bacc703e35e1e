#include "tavolin/brushes/variant_swap.h"

#include "bristlon/engine/engine.h"
#include "tavolin/brushes/applied_brush.h"
#include "tavolin/brushes/brush_controls.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/brushes/dab_preview.h"
#include "tavolin/brushes/tool_brush_sources.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"

VariantSwap& get_variant_swap()
{
    static VariantSwap swap;
    return swap;
}

void VariantSwap::Bind(BrushVariant* tool_variant)
{
    const bool was_in = swapped_in;
    SwapOut();
    if (m_bound != tool_variant)
        m_waiting.applied_variant = {}; // dabs of another tool
    m_bound = tool_variant;
    if (m_bound && was_in)
        SwapIn();
    show_brush_size(ToolVariantOrCurrent().radius);
    RedrawObjects(objects::brush_opacity, false);
    show_brush_controls();
    tell_brush_listeners();
    publish_tool_brush();
    refresh_dab_preview(false);
}

void VariantSwap::ExchangeDabs()
{
    EngineState& engine = engine_state();
    std::swap(engine.dabs, m_waiting.dabs);
    std::swap(engine.captured_dab, m_waiting.captured_dab);
    std::swap(engine.well_rect, m_waiting.well_rect);
    std::swap(engine.applied_variant, m_waiting.applied_variant);
}

void VariantSwap::SwapIn()
{
    if (swapped_in || !m_bound)
        return;
    m_user_variant = current_variant();
    current_variant() = *m_bound;
    ExchangeDabs();
    swapped_in = true;
    apply_current_variant(false);
}

void VariantSwap::SwapOut()
{
    if (!std::exchange(swapped_in, false))
        return;
    *m_bound = current_variant();
    current_variant() = m_user_variant;
    ExchangeDabs();
    apply_current_variant(false);
    allocate_brush_buffers();
}

BrushVariant* VariantSwap::ToolVariant()
{
    return swapped_in ? &current_variant() : m_bound;
}

BrushVariant& VariantSwap::ToolVariantOrCurrent()
{
    return m_bound && !swapped_in ? *m_bound : current_variant();
}

BrushVariant& VariantSwap::SavedUserVariant()
{
    return swapped_in ? m_user_variant : current_variant();
}

BrushVariant& brush_in_hand()
{
    return get_variant_swap().ToolVariantOrCurrent();
}
