#include "tavolin/undo/document_change.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/rects.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/document_looks.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/layers_panel.h"
#include "tavolin/upcalls/position_readouts.h"

namespace
{

uint64_t newest_serial(canvas& document)
{
    const base_undo_stack_entry* const step = document.history.Newest();
    return step ? step->serial : 0;
}

void tell_everybody()
{
    refresh_channels_palette();
    update_layer_controls(true);
    update_selection_origin_readout(true);
    update_last_effect_items();
}

} // namespace

DocumentChange::DocumentChange(canvas& document) : m_document(document), m_newest_before(newest_serial(document)) {}

void DocumentChange::Redraw(const Rect& area)
{
    m_area = m_area ? united_rects(*m_area, area) : area;
}

void DocumentChange::Finish()
{
    if (!std::exchange(m_is_open, false))
        return;
    finish_undo_step();
    m_document.clone_document_stale = true;
    mark_document_modified(&m_document, true);
    if (m_area)
        m_document.RefreshViewRect(*m_area);
    else if (!m_is_drawn) {
        invalidate_picture_rect(&m_document, nullptr);
        m_document.UpdateView(); // also around the picture, whose size may be another one
    }
    tell_everybody();
}

DocumentChange::~DocumentChange()
{
    if (!m_is_open)
        return;
    try {
        TakeBack();
    } catch (const std::bad_alloc&) { // exchanging needs next to nothing, but this may run because there is nothing
        update_last_effect_items();
    }
}

void DocumentChange::TakeBack()
{
    finish_undo_step();
    if (newest_serial(m_document) <= m_newest_before)
        return;
    UndoQueue& steps = m_document.history.Active();
    while (newest_serial(m_document) > m_newest_before) {
        const std::unique_ptr<base_undo_stack_entry> step = std::move(steps.front());
        steps.pop_front();
        step->Undo();
    }
    m_document.clone_document_stale = true;
    publish_undo_state();
    tell_everybody();
}

void finish_painting()
{
    finish_undo_step();
    update_last_effect_items();
}
