#include "tavolin/layers/layer_flattening.h"

#include "platform/renderer/depth.h"
#include "riplib/picture_database.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/rects.h"
#include "tavolin/layers/current_layer.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_conversion.h"
#include "tavolin/layers/layer_rows.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/painting/impasto.h"
#include "tavolin/plugins/plugin_layers.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/layers_panel.h"

#include <algorithm>
#include <vector>

namespace
{

constexpr int16_t message_out_of_memory = 11;
constexpr int16_t adding_depth = 1;
constexpr BareScriptCommand collapse_record = {"collapse", 136, ScriptNeeds::Picture | ScriptNeeds::CurrentLayer};

bool has_relief(const cruiser& item)
{
    if (item.type != CruiserType::Image)
        return false;
    const auto& pixels = static_cast<const layer&>(item);
    return pixels.depth_method != 0 && database_ref_is_valid(pixels.depth_plane);
}

// Calls `visit` for an item and all that it holds, from the bottom up, without hidden ones.
template <class Visit>
void for_each_shown(cruiser& item, const Visit& visit)
{
    visit(item);
    if (!is_container(item))
        return;
    for (cruiser& member : list_members<cruiser>(static_cast<cruiser_group&>(item).members))
        if (!member.IsHidden())
            for_each_shown(member, visit);
}

Rect document_area_of(const picture& target)
{
    return moved_rect(target.Whole(), target.origin_h, target.origin_v);
}

void flatten_colours(canvas& document, const cruiser& item, picture& target, const Rect& area, OwnMask mask)
{
    const bool on_document = &target == &document;
    const item_options options = {mask == OwnMask::Applied, !on_document};
    const int count = rect_width(area);
    std::vector<uint32_t> row(count);
    for (int v = area.top; v < area.bottom; ++v) {
        target.pixels->pb_get(v - target.origin_v, area.left - target.origin_h, count, row.data());
        if (on_document)
            set_transparency_bytes(row.data(), 0, count);
        composite_item_row(&document, item, v, area.left, count, row.data(), options);
        if (on_document)
            target.pixels->pb_put_nomask(v, area.left, count, row.data());
        else
            target.pixels->pb_put(v - target.origin_v, area.left - target.origin_h, count, row.data());
    }
}

void flatten_depth(const layer& item, picture& target)
{
    const Rect area = common_rect(document_area_of(target), item.bounds);
    if (!database_ref_is_valid(target.depth_plane) || is_empty_rect(area))
        return;
    depth_combine_setup(item.depth_method);
    const int count = rect_width(area);
    std::vector<uint32_t> depth(count), added(count), pixels(count);
    for (int v = area.top; v < area.bottom; ++v) {
        target.depth_plane->pb_get(v - target.origin_v, area.left - target.origin_h, count, depth.data());
        item.depth_plane->pb_get_extended(v - item.origin_v, area.left - item.origin_h, count, added.data());
        item.pixels->pb_get_extended(v - item.origin_v, area.left - item.origin_h, count, pixels.data());
        call_depth_combine_proc(depth.data(), added.data(), pixels.data(), 0, count);
        target.depth_plane->pb_put(v - target.origin_v, area.left - target.origin_h, count, depth.data());
    }
}

void flatten_item(canvas& document, cruiser& item, picture& target, OwnMask mask)
{
    const Rect area = common_rect(document_area_of(target), get_layer_bounds(item));
    if (is_empty_rect(area))
        return;
    flatten_colours(document, item, target, area, mask);
    for_each_shown(item, [&](const cruiser& member) {
        if (has_relief(member))
            flatten_depth(static_cast<const layer&>(member), target);
    });
}

bool holds_water_color(const cruiser& item)
{
    return item.type == CruiserType::WaterColor ||
           (is_container(item) && !contains_no_water_color_layer(static_cast<const cruiser_group&>(item)));
}

bool collapse_command(const ScriptCall& call)
{
    return run_bare_script_command(call, collapse_record, collapse_command, [] { collapse_layers(); });
}

const ScriptCommands commands = {collapse_command};

} // namespace

void flatten_into(canvas& document, cruiser& item, picture& target)
{
    flatten_item(document, item, target, OwnMask::Applied);
}

layer* flatten_to_layer(canvas& document, std::span<cruiser* const> items, OwnMask mask)
{
    if (items.empty())
        return nullptr;
    const busy_cursor busy;
    Rect area = get_layer_bounds(*items.front());
    bool needs_depth = false;
    for (cruiser* const item : items) {
        const Rect bounds = get_layer_bounds(*item);
        if (!is_empty_rect(bounds))
            area = is_empty_rect(area) ? bounds : united_rects(area, bounds);
        for_each_shown(*item, [&](const cruiser& member) { needs_depth = needs_depth || has_relief(member); });
    }
    layer* const made = new_layer_for_rect(&document, area, clear_pixel);
    if (!made)
        return nullptr;
    made->opacity = 0xFFFF;
    made->masking_on = true;
    if (needs_depth) {
        if (!ensure_impasto_depth_database(made)) {
            release_cruiser(made);
            return nullptr;
        }
        made->depth_method = adding_depth;
    }
    for (cruiser* const item : items)
        flatten_item(document, *item, *made, mask);
    return made;
}

bool collapse_layers()
{
    canvas* const document = current_document();
    if (!document || !document->current_layer)
        return false;
    const std::vector<cruiser*> rows = selected_layer_rows(*document);
    if (rows.empty() || (rows.size() == 1 && rows.front()->type != CruiserType::Group) ||
        std::ranges::any_of(rows, [](const cruiser* row) { return holds_water_color(*row); }))
        return false;
    if (std::ranges::any_of(rows, [](const cruiser* row) { return contains_special_layers(row); }) &&
        !confirm_collapse())
        return false;
    layer* const made = flatten_to_layer(*document, rows);
    if (!made) {
        show_alert_message(message_out_of_memory);
        return false;
    }
    made->name = rows.back()->name;
    prepare_undo_layers(int16_t(collapse_record.opcode), document);
    if (!set_current_layer(document, rows.back())) // whose place the new one takes
        document->current_layer = rows.back();
    const std::span<cruiser* const> lower(rows.data(), rows.size() - 1);
    for (cruiser* const row : lower) {
        note_layer_changed(document, row);
        row->selected = false;
        undo_entry_add_removed_layer(row);
    }
    put_in_place_of(*document, *rows.back(), *made);
    finish_undo_step();
    record_script_opcode(collapse_record.opcode);
    return true;
}
