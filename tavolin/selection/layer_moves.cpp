#include "tavolin/selection/floating.h"

#include "tavolin/commands/interface_state.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers_panel.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/rects.h"
#include "tavolin/plugins/plugin_layers.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/undo_recorders.h"
#include "tavolin/scripts/undo_steps.h"
#include "tavolin/selection/channels.h"
#include "tavolin/selection/layer_changes.h"

namespace
{

constexpr uint16_t float_move_opcode = 32;
constexpr int16_t delta_record_length = 12; // a record with four sides is longer

void record_move(int dh, int dv)
{
    record_script_header({float_move_opcode, 0, delta_record_length});
    record_script_short(int16_t(dh));
    record_script_short(int16_t(dv));
}

// Without what they hold: that moves with them.
void collect_uppermost_selected(const cruiser_group& holder, std::vector<cruiser*>& found)
{
    for (cruiser& member : list_members<cruiser>(holder.members)) {
        if (member.selected)
            found.push_back(&member);
        else if (is_container(member))
            collect_uppermost_selected(static_cast<const cruiser_group&>(member), found);
    }
}

} // namespace

void move_selected_layers(int dh, int dv, bool same_step)
{
    canvas* document = current_document();
    std::vector<cruiser*> moved;
    if (document)
        collect_uppermost_selected(*document, moved);
    if (moved.empty())
        return;
    Rect old_area = get_layer_bounds(*moved.front());
    const bool can_undo = (same_step && newest_undo_step_is(UndoKind::LayersChanged, float_move_opcode)) ||
                          prepare_undo_layers(float_move_opcode, document);
    for (cruiser* object : moved) {
        old_area = united_rects(old_area, get_layer_bounds(*object));
        note_layer_changed(document, object);
        offset_layer(object, dh, dv);
        if (can_undo)
            undo_entry_add_layer_offset(object, int16_t(dh), int16_t(dv));
        if (cruiser_group* parent = find_parent_group(*document, object); parent && parent != document) {
            update_group_bounds(*parent);
            if (can_undo)
                undo_entry_add_group_refresh(parent);
        }
        note_layer_changed(document, object);
    }
    finish_undo_step();
    update_plugin_layers_rect(document, nullptr, &old_area, true, true);
    mark_document_modified(document, true);
    refresh_channels_palette();
    update_layer_controls(true);
    update_last_effect_items();
    record_move(dh, dv);
}
