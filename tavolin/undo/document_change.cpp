#include "tavolin/undo/document_change.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/plugin_layer.h"
#include "tavolin/document/rects.h"
#include "tavolin/undo/chosen_layers.h"
#include "tavolin/undo/unchanged_steps.h"
#include "tavolin/undo/undo_stack_entry.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/document_looks.h"
#include "tavolin/upcalls/drawn_layers.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/layers_panel.h"
#include "tavolin/upcalls/position_readouts.h"

namespace
{

// Changes that are parts of another one leave it to that to tell.
int open_changes = 0;
bool is_untold = false;

void show_lists()
{
    if (open_changes > 0) {
        is_untold = true;
        return;
    }
    is_untold = false;
    update_layer_controls(true);
    update_selection_origin_readout(true);
    update_last_effect_items();
}

// Layers of plug-ins may show what has changed below them.
void redraw_waiting_layers(canvas& document)
{
    for_each_layer_in(document, [&](cruiser& item) {
        if (item.type != CruiserType::PlugIn)
            return;
        const Rect& area = static_cast<const cruiser_plugin&>(item).pending_update;
        if (!is_empty_rect(area))
            invalidate_in_view(document, area);
    });
}

} // namespace

DocumentChange::DocumentChange(canvas& document)
    : m_document(document), m_newest_before(document.history.NewestSerial())
{
    ++open_changes;
}

void DocumentChange::Redraw(const Rect& area)
{
    m_area = m_area ? united_rects(*m_area, area) : area;
}

void DocumentChange::Finish()
{
    if (!std::exchange(m_is_open, false))
        return;
    --open_changes;
    finish_undo_step();
    if (open_changes == 0)
        settle_chosen_layers(m_document);
    m_document.clone_document_stale = true;
    note_document_changed(m_document);
    if (m_area || m_is_drawn)
        update_plugin_layers_rect(&m_document, nullptr, m_area ? &*m_area : nullptr, false, true);
    if (m_area)
        m_document.RefreshViewRect(*m_area);
    else if (m_is_drawn)
        redraw_waiting_layers(m_document);
    else {
        invalidate_picture_rect(&m_document, nullptr);
        m_document.UpdateView(); // also around the picture, whose size may be another one
    }
    show_document_state();
}

DocumentChange::~DocumentChange()
{
    if (!m_is_open)
        return;
    --open_changes;
    try {
        TakeBack();
    } catch (const std::bad_alloc&) { // exchanging needs next to nothing, but this may run because there is nothing
        update_last_effect_items();
    }
}

void DocumentChange::TakeBack()
{
    finish_undo_step();
    if (m_document.history.NewestSerial() <= m_newest_before) {
        if (is_untold)
            show_lists();
        return;
    }
    UndoQueue& steps = m_document.history.Active();
    while (m_document.history.NewestSerial() > m_newest_before) {
        const std::unique_ptr<base_undo_stack_entry> step = std::move(steps.front());
        steps.pop_front();
        step->Undo();
    }
    m_document.clone_document_stale = true;
    publish_undo_state();
    show_document_state();
}

void finish_painting(canvas& document)
{
    finish_undo_step();
    if (document.current_layer && document.current_layer->flags & cruiser_flag::clone_source)
        document.clone_document_stale = true; // brushes clone from what was painted on
    if (open_changes > 0)
        is_untold = true;
    else
        update_last_effect_items();
}

void drop_step_without_change()
{
    if (const undo_stack_entry* const step = open_undo_step(); step && step->in_use)
        drop_newest_step_without_change(*step->document);
}

bool drop_newest_step_without_change(canvas& document)
{
    if (document.history.InGroup())
        return false;
    UndoQueue& steps = document.history.undo;
    const auto* const step = steps.empty() ? nullptr : dynamic_cast<undo_stack_entry*>(steps.front().get());
    if (!step || !step->pixels || step->target->type == CruiserType::WaterColor) // on it, water may flow on
        return false;
    finish_undo_step();
    const bool keeps_all = step->pixels->IsMask() || step->pixels->KeepsAllOf(*step->target);
    if (!keeps_all || !step->pixels->IsAsItWas())
        return false;
    const std::unique_ptr<base_undo_stack_entry> dropped = std::move(steps.front());
    steps.pop_front();
    dropped->Undo();
    publish_undo_state();
    return true;
}

void tell_document_changed(canvas& document)
{
    settle_chosen_layers(document);
    deselect_points_of_others(document);
    note_document_changed(document);
    if (&document == current_document())
        show_document_state();
}

void note_document_changed(canvas& document)
{
    mark_document_modified(&document, true);
}

void show_document_state()
{
    refresh_channels_palette(); // whose items commands ask for
    show_lists();
}
