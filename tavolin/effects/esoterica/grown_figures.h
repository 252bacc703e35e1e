#pragma once

#include "tavolin/effects/esoterica/growth.h"
#include "tavolin/effects/esoterica/tapered_stroke.h"

#include <functional>
#include <optional>
#include <vector>

class EffectTarget;

// What a painter dragged out in the dialog of Growth, as scripts keep it. Places are 16.16 pixels of the document.
struct GrownFigure {
    GrowthSettings settings;
    Fixed middle_h = 0;
    Fixed middle_v = 0;
    Fixed radius = 0;
    int32_t random_state = 1; // before it: the same numbers grow the same figure
    uint32_t colour = 0;
};

// The name of their step of Undo.
inline constexpr int16_t growth_step = 147;

enum class Grown {
    Painted,
    Outside, // of all that could change
    Stopped, // by the painter, or after a message; nothing has changed
};
Grown paint_figure(const EffectTarget& target, const GrownFigure& figure);

void record_figures(std::vector<GrownFigure> figures);

// A layer's area ends where its paint does; figures may stand beside that.
std::optional<EffectTarget> target_of_growth();

// Threads draw bands of the map. False: `goes_on`, which hears how much is done, has stopped it.
bool draw_branches(CoverageMap& map, const std::vector<Branch>& branches, const GrowthSettings& settings,
                   DabProfile tip, const std::function<bool(float done)>& goes_on);
