#pragma once

#include "tavolin/engine/clone_points.h"
#include "tavolin/materials/current_pattern.h"
#include "tavolin/materials/fill_source.h"
#include "tavolin/materials/gradation.h"
#include "tavolin/materials/material_libraries.h"
#include "tavolin/upcalls/tracing_paper.h"

#include <string>

// The painter's materials, which come back after others were tried or played.

// Also where it is not what is cloned from.
struct KeptPattern {
    LibraryItemPlace place;
    Fixed scale = 0;
    PatternTiles tiles;

    friend bool operator==(const KeptPattern&, const KeptPattern&) = default;
};
KeptPattern pattern_in_use();
void bring_back_pattern(const KeptPattern& kept);          // whatever is cloned from stays
void bring_back_pattern_settings(const KeptPattern& kept); // after it was loaded once more

// What fills pour, as it was when this was made. Recordings that have others by now end with it again.
class FillMaterials
{
public:
    FillMaterials();
    void BringBack() const;

private:
    void BringBackCloneSource() const;

    const FillSource m_source = fill_source();
    const std::string m_gradient, m_weave;
    const Gradation m_gradation;
    const KeptPattern m_pattern = pattern_in_use();
    const ClonePointState m_cloning = clone_points();
    const bool m_clones_pattern = m_cloning.clone_source && m_cloning.clone_source == get_current_pattern();
    const bool m_traces = tracing_paper_shown();
};
