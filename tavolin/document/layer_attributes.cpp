#include "tavolin/document/layer_attributes.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers_panel.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/view_compositing.h"
#include "tavolin/scripts/undo_changes.h"
#include "tavolin/scripts/undo_steps.h"
#include "tavolin/selection/layer_changes.h"

namespace
{

constexpr int16_t opacity_step = 212, methods_step = 99;

// Sets one attribute of every selected layer that has it.
template <class Value>
void change_selected_layers(canvas& document, Value layer::*attribute, Value value, UndoKind kind, int16_t name_id)
{
    std::vector<layer*> changed;
    for_each_selected_layer_in(
        document,
        [&](cruiser& object) {
            if (layer* const blended = as_blended_layer(&object); blended && blended->*attribute != value)
                changed.push_back(blended);
        },
        false);
    if (changed.empty())
        return;
    const bool has_step = prepare_undo_kind(&document, kind, name_id, false);
    for (layer* const one : changed) {
        if (has_step)
            undo_entry_remember(one->*attribute, [&document, one] {
                note_layer_changed(&document, one);
                update_layer_controls(false);
            });
        one->*attribute = value;
        note_layer_changed(&document, one);
    }
    finish_undo_step();
    mark_document_modified(&document, true);
    update_layer_controls(false);
}

void set_flag(cruiser& object, uint32_t flag, bool on)
{
    object.flags = on ? object.flags | flag : object.flags & ~flag;
}

void set_flag_with_members(cruiser& object, uint32_t flag, bool on)
{
    set_flag(object, flag, on);
    if (is_container(object))
        for (cruiser& member : list_members<cruiser>(static_cast<cruiser_group&>(object).members))
            set_flag_with_members(member, flag, on);
}

} // namespace

layer* as_blended_layer(cruiser* object)
{
    if (!object || object->is_canvas)
        return nullptr;
    const bool blended = object->type == CruiserType::Image || object->type == CruiserType::WaterColor ||
                         object->type == CruiserType::LiquidInk || object->type == CruiserType::PlugIn;
    return blended ? static_cast<layer*>(object) : nullptr;
}

void set_selected_layers_opacity(canvas& document, uint16_t opacity)
{
    change_selected_layers(document, &layer::opacity, opacity, UndoKind::LayerOpacity, opacity_step);
}

void set_selected_layers_method(canvas& document, int16_t composite_method)
{
    change_selected_layers(document, &layer::composite_method, composite_method, UndoKind::LayerMethods, methods_step);
}

void show_layer(canvas& document, cruiser& object, bool shown)
{
    if (object.is_canvas)
        set_flag(object, cruiser_flag::hidden, !shown);
    else
        set_flag_with_members(object, cruiser_flag::hidden, !shown);
    invalidate_picture_rect(&document, nullptr);
    mark_document_modified(&document, true);
    refresh_layers_panel_row(object);
}

void lock_layer(canvas& document, cruiser& object, bool locked)
{
    set_flag_with_members(object, cruiser_flag::locked, locked);
    mark_document_modified(&document, true);
    refresh_layers_panel_row(object);
}

void open_group(canvas& document, cruiser& group, bool open)
{
    group.open = open;
    if (!open)
        update_group_bounds(static_cast<cruiser_group&>(group));
    mark_document_modified(&document, true);
    layers_changed();
}
