#include "tavolin/layers/layer_margins.h"

#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/plugin_layer.h"
#include "tavolin/document/rects.h"
#include "tavolin/layers/dynamic_layers.h"
#include "tavolin/layers/layer_databases.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/drawn_layers.h"

#include <algorithm>
#include <iterator>
#include <vector>

namespace
{

bool has_pixels(const cruiser& item)
{
    return item.type == CruiserType::Image || item.type == CruiserType::WaterColor ||
           item.type == CruiserType::LiquidInk;
}

std::vector<layer*> layers_with_pixels(cruiser& item)
{
    std::vector<layer*> found;
    if (has_pixels(item))
        found.push_back(&static_cast<layer&>(item));
    else if (item.type == CruiserType::Group)
        for (cruiser& member : list_members<cruiser>(static_cast<cruiser_group&>(item).members))
            std::ranges::copy(layers_with_pixels(member), std::back_inserter(found));
    return found;
}

void update_bounds_of_groups(cruiser& item)
{
    if (item.type != CruiserType::Group)
        return;
    auto& group = static_cast<cruiser_group&>(item);
    for (cruiser& member : list_members<cruiser>(group.members))
        update_bounds_of_groups(member);
    update_group_bounds(group);
}

// A plug-in may have more than the pixels that show.
std::vector<layer*> layers_of_plugin(cruiser_plugin& object)
{
    std::vector<layer*> found = {&object};
    if (object.held && object.plugin_flags & plugin_layer_flag::holds_image_layer)
        found.push_back(static_cast<layer*>(object.held));
    return found;
}

} // namespace

Rect area_with_margins(const Rect& area, const CanvasMargins& margins)
{
    return {to_short(area.top - margins.top), to_short(area.left - margins.left),
            to_short(area.bottom + margins.bottom), to_short(area.right + margins.right)};
}

bool resize_layer_by_margins(canvas& document, cruiser& target, const CanvasMargins& margins)
{
    constexpr int16_t fixed_by_plug_in = 574;
    auto* const plugin = dynamic_cast<cruiser_plugin*>(&target);
    if ((plugin && plugin->plugin_flags & plugin_layer_flag::fixed_size) ||
        (target.type == CruiserType::Image && is_reference_layer(static_cast<const layer&>(target)))) {
        show_alert_message(fixed_by_plug_in);
        return false;
    }
    const std::vector<layer*> layers = plugin ? layers_of_plugin(*plugin) : layers_with_pixels(target);
    const auto resized = [&](const layer& object) {
        return area_with_margins(plugin ? moved_rect(object.Whole(), object.origin_h, object.origin_v) : object.bounds,
                                 margins);
    };
    const auto fits = [&](const layer* object) {
        const Rect area = resized(*object);
        return !is_empty_rect(area) && std::max(rect_height(area), rect_width(area)) <= max_picture_side;
    };
    if (layers.empty())
        return false;
    if (!std::ranges::all_of(layers, fits)) {
        show_alert_message(message_out_of_memory);
        return false;
    }
    const bool grows = std::max({margins.top, margins.left, margins.bottom, margins.right}) > 0;
    const BusyCursor busy;
    DocumentChange change(document);
    prepare_undo_kind(&document, UndoKind::CanvasSize, grows ? canvas_size_opcode : crop_opcode, false);
    if (target.type == CruiserType::Group)
        undo_entry_add_group_refresh(static_cast<cruiser_group*>(&target));
    note_layer_changed(&document, &target);
    const bool done = std::ranges::all_of(layers, [&](layer* object) {
        const Rect extent = area_with_margins(object->bounds, margins);
        if (!set_layer_area(*object, resized(*object)))
            return false;
        if (plugin && object != plugin && !is_empty_rect(extent))
            object->bounds = extent; // which it has again when the plug-in gives it back
        return true;
    });
    if (done && plugin)
        plugin_floater_resize(
            document, *plugin,
            {to_short(margins.top), to_short(margins.left), to_short(margins.bottom), to_short(margins.right)});
    if (!done) {
        show_alert_message(message_nothing_changed);
        return false;
    }
    update_bounds_of_groups(target);
    note_layer_changed(&document, &target);
    change.IsDrawn();
    change.Finish();
    record_canvas_area({margins.top, margins.left, margins.bottom, margins.right}, grows);
    return true;
}

void record_canvas_area(const std::array<int, 4>& added, bool grows)
{
    record_script_header({grows ? canvas_size_opcode : crop_opcode, 0, 16});
    for (const int margin : added)
        record_script_short(to_short(grows ? margin : -margin));
}
