#include "tavolin/materials/kept_materials.h"

#include "bristlon/store/clone.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/materials/current_gradation.h"
#include "tavolin/materials/gradient_library.h"
#include "tavolin/materials/pattern_script.h"
#include "tavolin/materials/weave_library.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/scripted_work.h"

KeptPattern pattern_in_use()
{
    return {current_pattern_place(), get_pattern_scale(), get_pattern_tiles()};
}

void bring_back_pattern_settings(const KeptPattern& kept)
{
    if (kept == pattern_in_use() || kept.place != current_pattern_place())
        return;
    set_pattern_scale(kept.scale);
    set_pattern_tiles(kept.tiles);
}

void bring_back_pattern(const KeptPattern& kept)
{
    if (kept == pattern_in_use())
        return;
    if (!kept.place.library)
        return forget_pattern();
    if (kept.place != current_pattern_place())
        select_pattern_entry(kept.place, true);
    bring_back_pattern_settings(kept);
}

FillMaterials::FillMaterials()
    : m_gradient(current_gradation_name()), m_weave(current_weave()), m_gradation(current_gradation())
{
}

void FillMaterials::BringBack() const
{
    if (m_gradient != current_gradation_name() || m_gradation != current_gradation()) {
        select_gradation_by_name(m_gradient);
        set_current_gradation(m_gradation);
        record_current_gradation();
    }
    if (m_weave != current_weave())
        select_weave(m_weave);
    BringBackCloneSource();
    set_fill_source(m_source);
}

// A pattern that was chosen, be it the same one, has become the clone source.
void FillMaterials::BringBackCloneSource() const
{
    bring_back_pattern(m_pattern);
    ClonePointState cloning = m_cloning;
    if (m_clones_pattern)
        cloning.clone_source = get_current_pattern();
    if (cloning == clone_points())
        return;
    clone_points() = cloning;
    refigure_clone_mapping();
    rebuild_window_menu();
    if (m_clones_pattern)
        record_whole_pattern();
    else
        record_clone_source();
    record_clone_points();
    show_tracing_paper(m_traces);
}
