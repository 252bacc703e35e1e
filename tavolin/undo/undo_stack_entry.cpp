#include "tavolin/undo/undo_stack_entry.h"

#include "platform/toolbox/events.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/marquee.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/memory_shortage.h"
#include "tavolin/undo/selection_change.h"
#include "tavolin/upcalls/document_looks.h"
#include "tavolin/upcalls/drawn_layers.h"

#include <algorithm>

namespace
{

// Shapes reach as far as their holes, and groups as far as their members, which came or went.
void fit_holders(canvas& document)
{
    for_each_layer_in(document, [](cruiser& item) {
        if (item.type == CruiserType::Shape)
            get_layer_bounds(item);
    });
    for (cruiser& item : list_members<cruiser>(document.members))
        if (item.type == CruiserType::Group)
            get_layer_bounds(item);
}

} // namespace

undo_stack_entry::undo_stack_entry(canvas* owner, picture* changed_picture, UndoKind step_kind, int16_t name)
    : kind(step_kind), document(owner), target(changed_picture), created_ticks(TickCount())
{
    name_id = name;
}

undo_stack_entry::~undo_stack_entry()
{
    forget_undo_step(*this);
    // A change may hold a layer whose tiles an earlier one keeps.
    while (!m_changes.empty())
        m_changes.pop_back();
}

// To its end in any case: half of a step could neither be undone nor done again.
void undo_stack_entry::Swap()
{
    in_use = true;
    m_undone = !m_undone;
    m_changed = {};
    std::optional<ChosenLayers> layers_now; // before any of them goes
    if (other_layers)
        show_within_memory([&] { layers_now.emplace(*document); });
    if (pixels)
        pixels->Swap(m_changed);
    SwapChanges();
    show_within_memory([&] {
        if (selection_changes)
            retrace_selection(*document);
    });
    show_within_memory([&] {
        if (!other_layers)
            return;
        if (layers_now)
            std::swap(*other_layers, *layers_now);
        (layers_now ? *layers_now : *other_layers).Choose(*document);
        refresh_channels_palette();
    });
    show_within_memory([&] {
        if (document && (!document->current_layer || document_of(*document->current_layer) != document)) // it left
            choose_next_layer(*document);
    });
    in_use = false;
}

void undo_stack_entry::SwapChanges()
{
    if (m_undone) {
        for (size_t i = m_changes.size(); i-- > 0;)
            show_within_memory([&] { m_changes[i]->Swap(true, m_changed); });
    } else {
        for (const auto& change : m_changes)
            show_within_memory([&] { change->Swap(false, m_changed); });
    }
    if (std::ranges::none_of(m_changes, [](const auto& change) { return change->ChangesStack(); }))
        return;
    show_within_memory([this] {
        if (document)
            fit_holders(*document);
        layers_changed();
    });
}

bool undo_stack_entry::ChangesOtherPictures() const
{
    return std::ranges::any_of(m_changes, [](const auto& change) { return change->ChangesPixels(); });
}

bool undo_stack_entry::KeepsAllOf(const cruiser& object) const
{
    return std::ranges::any_of(m_changes, [&](const auto& change) { return change->KeepsAllOf() == &object; });
}

void undo_stack_entry::Undo()
{
    Swap();
    show_within_memory([this] {
        FitLayer();
        ShowChange();
    });
}

void undo_stack_entry::Redo()
{
    Undo();
}

// Effects work within a layer's bounds, which strokes leave wider than the paint: done again after Undo, they have to
// find those that they found before.
void undo_stack_entry::FitLayer()
{
    if (target == document)
        return;
    if (pixels) { // which gave the bounds back; a mask leaves them alone
        sync_layer_mask_geometry(target, document->bounds, false);
        light_ink_anew(*target);
    } else if (auto* changed_layer = dynamic_cast<layer*>(target))
        include_layer_content(*changed_layer);
    if (cruiser* const holder = find_top_level_ancestor(*document, target))
        get_layer_bounds(*holder); // a group takes those of its members
}

void undo_stack_entry::ShowChange()
{
    update_plugin_layers_rect(document, target == document ? nullptr : target, &m_changed, false, false);
    invalidate_picture_rect(document, m_changes.empty() ? &m_changed : nullptr);
    if (!m_changes.empty() && document->view)
        document->view->Invalidate(); // the marks of texts and shapes lie beside the picture, too
    note_document_changed(*document);
    invalidate_marquee_bitmap();
}

void undo_stack_entry::ReleaseSnapshots()
{
    int32_t failures = pixels ? pixels->Release() : 0;
    for (const auto& change : m_changes)
        failures += change->ReleaseSnapshots();
    count_tiles_without_undo_copy(failures);
    in_use = false;
}

void group_undo_stack_entry::Swap()
{
    m_undone = !m_undone;
    if (m_undone) {
        for (const auto& member : members)
            member->Swap();
    } else {
        for (auto member = members.rbegin(); member != members.rend(); ++member)
            (*member)->Swap();
    }
}

void group_undo_stack_entry::Undo()
{
    m_undone = true;
    for (const auto& member : members)
        member->Undo();
}

void group_undo_stack_entry::Redo()
{
    m_undone = false;
    for (auto member = members.rbegin(); member != members.rend(); ++member)
        (*member)->Redo();
}

void group_undo_stack_entry::ReleaseSnapshots()
{
    for (const auto& member : members)
        member->ReleaseSnapshots();
}
