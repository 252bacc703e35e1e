#include "tavolin/masks/layer_mask_commands.h"

#include "riplib/picture_database.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/compositing/relief_weight.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/picture_queries.h"
#include "tavolin/document/pixels/colour_blending.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/plugin_layers.h"
#include "tavolin/masks/channel_records.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/undo/chosen_layers.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/recorded_group.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/selections.h"

#include <vector>

namespace
{

constexpr BareScriptCommand create_record = {"new_layer_mask", 329, ScriptNeeds::Picture};
constexpr BareScriptCommand delete_record = {"delete_layer_mask", 330, ScriptNeeds::Picture};
constexpr BareScriptCommand apply_record = {"apply_layer_mask", 331, ScriptNeeds::Picture};
constexpr BareScriptCommand from_transparency_record = {"new_layer_mask_from_trans", 332, ScriptNeeds::Picture};

bool create_command(const ScriptCall& call)
{
    return run_bare_script_command(call, create_record, create_command, create_layer_mask);
}

bool delete_command(const ScriptCall& call)
{
    return run_bare_script_command(call, delete_record, delete_command, delete_layer_mask);
}

bool apply_command(const ScriptCall& call)
{
    return run_bare_script_command(call, apply_record, apply_command, apply_layer_mask);
}

bool from_transparency_command(const ScriptCall& call)
{
    return run_bare_script_command(call, from_transparency_record, from_transparency_command,
                                   create_layer_mask_from_transparency);
}

const ScriptCommands commands = {create_command, delete_command, apply_command, from_transparency_command};

// The layer that the commands are about, or null.
cruiser* masked_layer(const canvas& document, bool has_mask)
{
    cruiser* current = has_current_layer(&document) ? document.current_layer : nullptr;
    return current && (current->layer_mask != nullptr) == has_mask ? current : nullptr;
}

// Calls `change` (pixels, mask values, count) for each row of a layer's bounds; it may change both.
template <class Change>
void for_each_masked_row(picture& object, layer_mask_channel& mask, const Rect& area, Change&& change)
{
    const Rect covered = mask_channel_get_bounds(mask);
    const int count = rect_width(area);
    std::vector<uint32_t> pixels(count);
    std::vector<uint8_t> values(count);
    for (int v = area.top; v < area.bottom; ++v) {
        object.pixels->pb_get_extended(v - object.origin_v, area.left - object.origin_h, count, pixels.data());
        read_layer_mask_block(mask, {int16_t(v), area.left, int16_t(v + 1), area.right}, values.data());
        change(pixels, values);
        object.pixels->pb_put(v - object.origin_v, area.left - object.origin_h, count, pixels.data());
        mask.database->pb_put_mask_packed(v - covered.top, area.left - covered.left, count, values.data());
    }
}

// Masks also weaken the relief that shows.
void apply_mask_to_relief(layer& object, const layer_mask_channel& mask)
{
    if (object.type != CruiserType::Image || !database_ref_is_valid(object.depth_plane))
        return;
    ReliefWeight weight(object);
    weight.opacity = 0xFFFF; // the layer keeps it
    if (weight.by_coverage)
        return;
    const Rect& area = object.bounds;
    const int count = rect_width(area);
    std::vector<uint32_t> heights(static_cast<size_t>(std::max(count, 0)));
    std::vector<uint8_t> values(heights.size());
    for (int v = area.top; v < area.bottom; ++v) {
        read_layer_mask_block(mask, {int16_t(v), area.left, int16_t(v + 1), area.right}, values.data());
        object.depth_plane->pb_get_extended(v - object.origin_v, area.left - object.origin_h, count, heights.data());
        weight.Apply(values.data(), heights.data(), nullptr, count);
        object.depth_plane->pb_put(v - object.origin_v, area.left - object.origin_h, count, heights.data());
    }
}

} // namespace

void create_layer_mask(canvas& document)
{
    cruiser* owner = masked_layer(document, false);
    if (!owner || refuse_locked_layer(owner))
        return;
    DocumentChange change(document);
    prepare_undo_kind(&document, UndoKind::LayerMaskAdded, create_record.opcode, false);
    if (!create_layer_mask_covering(owner, document.bounds, 255))
        return;
    undo_entry_add_layer_mask(owner);
    change.Redraw(owner->bounds);
    change.Finish();
    record_script_opcode(create_record.opcode);
}

void create_layer_mask_from_transparency(canvas& document)
{
    cruiser* current = has_current_layer(&document) ? document.current_layer : nullptr;
    if (!current || current->type != CruiserType::Image || refuse_locked_layer(current))
        return;
    auto* owner = static_cast<layer*>(current);
    DocumentChange change(document);
    prepare_undo_given_layer_rect(&document, owner, nullptr, from_transparency_record.opcode);
    dry_within_step(*owner);
    // The step keeps the mask that was there; its copy takes the new values.
    const bool had_mask = owner->layer_mask;
    layer_mask_channel* copy = had_mask ? duplicate_layer_mask(*owner->layer_mask) : nullptr;
    if (had_mask) {
        undo_entry_take_layer_mask(owner);
        owner->layer_mask = copy;
    }
    if ((had_mask && !copy) || !layer_mask_from_transparency(owner, owner, document.bounds, true)) {
        show_alert_message(message_out_of_memory);
        return;
    }
    if (!had_mask)
        undo_entry_add_layer_mask(owner);
    change.Redraw(owner->bounds);
    change.Finish();
    record_script_opcode(from_transparency_record.opcode);
}

void delete_layer_mask(canvas& document)
{
    cruiser* owner = masked_layer(document, true);
    if (!owner || refuse_locked_layer(owner))
        return;
    DocumentChange change(document);
    prepare_undo_kind(&document, UndoKind::LayerMaskDeleted, delete_record.opcode, false);
    undo_entry_take_layer_mask(owner);
    change.Finish();
    record_script_opcode(delete_record.opcode);
}

namespace
{

// The current layer becomes pixels first.
bool apply_mask_of(canvas& document, cruiser* owner)
{
    const bool is_dynamic = owner->type != CruiserType::Image || is_reference_layer(static_cast<layer&>(*owner));
    DocumentChange change(document);
    if (is_dynamic && !confirm_commit_dynamic_layer(owner))
        return false;
    owner = document.current_layer; // a committed layer is another object
    if (!owner || !owner->layer_mask)
        return false;
    prepare_undo_given_layer_rect(&document, owner, nullptr, apply_record.opcode);
    dry_within_step(static_cast<layer&>(*owner));
    if (!apply_layer_mask_pixels(owner)) {
        show_alert_message(message_out_of_memory);
        return false;
    }
    undo_entry_take_layer_mask(owner);
    change.Redraw(owner->bounds);
    change.Finish();
    return true;
}

} // namespace

void apply_layer_mask(canvas& document)
{
    cruiser* const owner = masked_layer(document, true);
    if (!owner || refuse_locked_layer(owner))
        return;
    const ChosenLayers left(document);
    const JoinedSteps steps(document, apply_record.opcode);
    {
        const ScriptRecordingPause pause;
        if (!apply_mask_of(document, owner))
            return;
    }
    steps.Join([] { record_script_opcode(apply_record.opcode); });
    let_undo_return_to(document, left);
}

void toggle_layer_mask_enabled(canvas& document)
{
    cruiser* owner = masked_layer(document, true);
    if (!owner)
        return;
    DocumentChange change(document);
    owner->layer_mask->mask_enabled = !owner->layer_mask->mask_enabled;
    change.Redraw(owner->bounds);
    change.Finish();
    if (const channel_item* const item = find_channel_item(document, ChannelKind::LayerMask, 1))
        record_mask_attributes(*item);
}

bool apply_layer_mask_pixels(cruiser* owner)
{
    auto* object = dynamic_cast<layer*>(owner);
    if (!object || !database_ref_is_valid(object->pixels))
        return false;
    apply_mask_to_relief(*object, *owner->layer_mask);
    for_each_masked_row(*object, *owner->layer_mask, object->bounds,
                        [](std::vector<uint32_t>& pixels, const std::vector<uint8_t>& values) {
                            for (size_t i = 0; i < pixels.size(); ++i)
                                pixels[i] = masked_pixel(pixels[i], values[i]);
                        });
    return true;
}

bool layer_mask_from_transparency(layer* source, layer* destination, const Rect& container, bool move)
{
    if (destination != source)
        free_layer_mask(destination);
    if (!destination->layer_mask && !create_layer_mask_channel(destination, source->bounds, container, 0))
        return false;
    sync_layer_mask_geometry(destination, container, false);
    for_each_masked_row(*source, *destination->layer_mask, source->bounds,
                        [move](std::vector<uint32_t>& pixels, std::vector<uint8_t>& values) {
                            for (size_t i = 0; i < pixels.size(); ++i) {
                                const uint32_t transparency = pixels[i] >> 24;
                                values[i] = uint8_t(255 - transparency);
                                if (move && transparency != 255)
                                    pixels[i] &= 0x00FFFFFF;
                            }
                        });
    return true;
}
