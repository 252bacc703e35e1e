#include "tavolin/materials/tracing_paper.h"

#include "tavolin/base/binding/source_registry.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/canvas_grid.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/tracing_paper.h"

#include <algorithm>
#include <cmath>
#include <set>

namespace
{

constexpr char opacity_name[] = "tracing-paper-opacity"; // percent

// The documents that it was put on, by their numbers: another one may get the address of one that was closed.
std::set<uint64_t>& traced_documents()
{
    static std::set<uint64_t> numbers;
    return numbers;
}

} // namespace

bool tracing_paper_shown(const canvas* document)
{
    if (!document)
        document = current_document();
    return document && tracing_paper_on() && (document->frame_of || traced_documents().contains(document->number)) &&
           tracing_paper_available(document);
}

void toggle_tracing_paper(bool on)
{
    if (on ? tracing_paper_shown() || !tracing_paper_available() : !tracing_paper_on())
        return;
    if (!on || !tracing_paper_on())
        traced_documents().clear();
    if (on)
        traced_documents().insert(current_document()->number);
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

void show_tracing_paper(bool shown)
{
    if (shown != tracing_paper_shown())
        toggle_tracing_paper(shown);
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
