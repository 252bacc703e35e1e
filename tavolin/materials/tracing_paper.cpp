#include "tavolin/materials/tracing_paper.h"

#include "tavolin/base/binding/source_registry.h"
#include "tavolin/document/canvas_grid.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/tracing_paper.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr char opacity_name[] = "tracing-paper-opacity"; // percent

} // namespace

void toggle_tracing_paper(bool on)
{
    if (on == tracing_paper_on() || (on && !tracing_paper_available()))
        return;
    tracing_paper_on() = on;
    set_ui_state(kTracingPaperOn, on);
    set_ui_state(kTracingPaperShown, on);
    SetObjectsState(objects::cs_tracing_paper_update, on, true);
    RedrawObjects(objects::cs_palette_update, true);
    if (on) // one of them at a time
        show_grid(false);
    movie_refresh_current_frame();
    redraw_all_documents();
}

float get_tracing_paper_opacity()
{
    const auto* const percent = DataBinding::find_source<int16_t>(opacity_name);
    return percent ? float(percent->GetValue()) / 100 : 0.5f;
}

void set_tracing_paper_opacity(float wanted)
{
    DataBinding::set_source_value(opacity_name, int16_t(std::lround(std::clamp(wanted, 0.0f, 1.0f) * 100)));
    if (tracing_paper_on())
        redraw_all_documents();
}
