#include "tavolin/views/brush_ghost.h"

#include "tavolin/base/content/features.h"
#include "tavolin/upcalls/brush_feedback.h"
#include "tavolin/views/floating_ghost.h"
#include "tavolin/views/outline_ghost.h"

bool& brush_ghost_enabled()
{
    static bool enabled = true;
    return enabled;
}

bool& enhanced_brush_ghost()
{
    static bool enhanced = true;
    return enhanced;
}

GhostKind wanted_brush_ghost()
{
    if (!brush_ghost_enabled())
        return GhostKind::None;
    return enhanced_brush_ghost() && !feature_enabled("DisableBrushGhost") ? GhostKind::Enhanced : GhostKind::Outline;
}

std::unique_ptr<CBrushGhost> new_brush_ghost(DbryEditArea& area, GhostKind kind)
{
    switch (kind) {
    case GhostKind::Enhanced:
        return std::make_unique<FloatingGhost>(area);
    case GhostKind::Outline:
        return std::make_unique<OutlineGhost>(area);
    default:
        return nullptr;
    }
}

// The tips that the engine bends leave the outline where the pen is.
void brush_ghost_call(int, int, int, int, int, int) {}
