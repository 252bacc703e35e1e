#pragma once

#include "tavolin/engine/engine_state.h"
#include "tavolin/upcalls/brush_feedback.h"

// Tools with a brush of their own, like the eraser, paint with it in place of the user's. The engine knows one variant
// only: the tool's is swapped in while it paints or while controls change it, together with its dabs.
class VariantSwap
{
public:
    // `tool_variant` belongs to the tool and gets its changes; null leaves the user's variant alone.
    void Bind(BrushVariant* tool_variant);
    void Unbind() { Bind(nullptr); }

    void SwapIn();
    void SwapOut();

    BrushVariant* ToolVariant();          // null: no tool is bound
    BrushVariant& ToolVariantOrCurrent(); // what the next stroke will use
    BrushVariant& SavedUserVariant();     // the one that the user picked

    bool IsSwappedIn() const { return swapped_in; }

private:
    // Everything of a variant that the engine made. What is not in use waits here.
    struct Waiting {
        BuiltDabs dabs;
        CapturedDab captured_dab;
        Rect well_rect = {};
        BrushVariant applied_variant;
    };
    void ExchangeDabs();

    BrushVariant* m_bound = nullptr;
    BrushVariant m_user_variant;
    Waiting m_waiting;
    bool swapped_in = false;
};

VariantSwap& get_variant_swap();

// Until the end of the scope, the tool's variant is current, if it has one.
class ToolVariantInUse
{
public:
    ToolVariantInUse() : m_was_swapped_in(get_variant_swap().IsSwappedIn()) { get_variant_swap().SwapIn(); }
    ~ToolVariantInUse()
    {
        if (!m_was_swapped_in)
            get_variant_swap().SwapOut();
    }
    ToolVariantInUse(const ToolVariantInUse&) = delete;
    ToolVariantInUse& operator=(const ToolVariantInUse&) = delete;

private:
    const bool m_was_swapped_in;
};
