#include "tavolin/painting/dab_painting.h"

#include "bristlon/store/methods.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/rects.h"
#include "tavolin/engine/stroke_state.h"
#include "tavolin/materials/nozzle.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/scripts/script_playback.h"

DabPainting::DabPainting(int16_t undo_name, int16_t title_list, int16_t title)
{
    if (!check_stroke_preconditions(is_script_playing() ? StrokeCaller::Script : StrokeCaller::Pen))
        return;
    m_change.emplace(*stroke_state().stroke_document);
    prepare_stroke_undo(undo_name);
    m_ready = true;
    set_pen_type();
    TNxStringUTF8 text;
    get_ind_string_utf8(text, title_list, title);
    progress_begin(text.GetUTF8());
}

DabPainting::~DabPainting()
{
    if (m_ready)
        EndStep();
}

bool DabPainting::Lay(TNxPoint place, const SingleDab& dab, float progress)
{
    const Fixed position[2] = {place.x, place.y};
    Rect covered = {};
    dab_of_paint(position, &covered, dab, current_nozzle());
    if (!is_empty_rect(covered))
        m_painted = is_empty_rect(m_painted) ? covered : united_rects(m_painted, covered);
    return !progress_update(progress, true);
}

void DabPainting::Finish()
{
    EndStep();
    m_change->IsDrawn();
    m_change->Finish();
}

void DabPainting::EndStep()
{
    m_ready = false;
    dry_marker_paint();
    progress_end();
    StrokeState& stroke = stroke_state();
    const Rect shown = moved_rect(m_painted, paint_target_origin_h(stroke.paint_picture),
                                  paint_target_origin_v(stroke.paint_picture)); // a mask may be fitted next
    if (auto* const painted = dynamic_cast<layer*>(stroke.paint_picture); painted && !painted->is_canvas)
        include_layer_content(*painted);
    stroke.undo_prepared = false;
    stroke.stroke_document->RefreshViewRect(shown);
}
