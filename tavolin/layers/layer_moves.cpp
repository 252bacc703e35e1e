#include "tavolin/layers/layer_moves.h"

#include "riplib/picture_database.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/fitted_bounds.h"
#include "tavolin/document/hidden_layers.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/rects.h"
#include "tavolin/layers/layer_rows.h"
#include "tavolin/layers/pattern_rolls.h"
#include "tavolin/scripts/number_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/settings_commands.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/recorded_group.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/drawn_layers.h"

#include <algorithm>

namespace
{

// In a pattern, older scripts take paint away over the edges.
enum class PatternEdges : int16_t { TakeAway = 0, RollOver = 1 };

void move_layers(canvas& document, int dh, int dv, PatternEdges edges, bool same_step = false);

// --- float_move_delta x H y V, and in older scripts float_move top T left L bottom B right R: one number, two lengths

constexpr uint16_t float_move_opcode = 32, move_needs = ScriptNeeds::Picture | ScriptNeeds::CurrentLayer;
constexpr SettingsCommand delta_record = {"float_move_delta", float_move_opcode, move_needs};

struct Way {
    int16_t dh = 0, dv = 0;
    int16_t edges = int16_t(PatternEdges::TakeAway);
};

std::vector<ScriptSetting> settings_of(Way& way)
{
    constexpr SettingLimits farthest = {-32767, 32767};
    return {short_setting("x", way.dh, farthest), short_setting("y", way.dv, farthest),
            short_setting("over_edges", way.edges, {0, 1}).MayBeMissing()};
}

void record_move(int dh, int dv, PatternEdges edges)
{
    Way told = {int16_t(dh), int16_t(dv), int16_t(edges)};
    record_settings(delta_record, settings_of(told));
}

constexpr ScriptNumberField place_fields[] = {{"top", ScriptNumber::Short, -32767, 32767},
                                              {"left", ScriptNumber::Short, -32767, 32767},
                                              {"bottom", ScriptNumber::Short, -32767, 32767},
                                              {"right", ScriptNumber::Short, -32767, 32767}};
constexpr NumberScriptCommand place_record = {"float_move", float_move_opcode, move_needs, place_fields};

bool move_command(const ScriptCall& call)
{
    constexpr int32_t place_length = 16;
    if (call.mode == ScriptMode::Register) {
        register_script_keyword_unique(place_record.keyword, move_command, true);
        register_script_keyword_unique(delta_record.keyword, move_command, false);
        register_script_opcode(float_move_opcode, move_command, move_needs);
        return true;
    }
    const bool to_place = call.mode == ScriptMode::ParseText ? call.first_mark : call.header.length >= place_length;
    Way told;
    if (!to_place)
        return run_settings_command(call, delta_record, move_command, settings_of(told), [&] {
            const Point way = played_way(call, told.dh, told.dv);
            move_layers(*current_document(), way.h, way.v,
                        told.edges ? PatternEdges::RollOver : PatternEdges::TakeAway);
        });
    return run_number_script_command(call, place_record, move_command, [&](ScriptNumbers sides) {
        Point corner = {int16_t(sides[0]), int16_t(sides[1])}, opposite = {int16_t(sides[2]), int16_t(sides[3])};
        rect_mapping_map_corner(playback_mapping(call), corner);
        rect_mapping_map_corner(playback_mapping(call), opposite);
        const Rect place = {corner.v, corner.h, opposite.v, opposite.h};
        canvas& document = *current_document();
        const Rect before = document.op_rect;
        move_layers(document, place.left - before.left, place.top - before.top, PatternEdges::TakeAway);
        if (!document.selection_active)
            document.op_rect = place; // from which the next one counts
    });
}

const ScriptCommands commands = {move_command};

// Its place can't be seen, before something is painted on it.
bool is_clear(const cruiser* item)
{
    const auto* const painted = dynamic_cast<const layer*>(item);
    return painted && has_content_bounds(*painted) && !painted->layer_mask && list_is_empty(&painted->members) &&
           !content_area(*painted) && painted->pixels->GetConstValue() >> 24 == 0xFF;
}

void offset_with_group(canvas& document, cruiser& object, int dh, int dv)
{
    offset_layer(&document, &object, dh, dv);
    undo_entry_add_layer_offset(&object, int16_t(dh), int16_t(dv));
    if (cruiser_group* const parent = group_around(object)) {
        update_group_bounds(*parent);
        undo_entry_add_group_refresh(parent);
    }
}

void move_layers(canvas& document, int dh, int dv, PatternEdges edges, bool same_step)
{
    std::vector<cruiser*> moved = uppermost_selected(document);
    if (moved.empty() || !leave_out_locked_layers(moved))
        return;
    if (!is_script_playing() && std::ranges::all_of(moved, is_clear)) {
        if (!same_step)
            message_box_by_key("Nothing To Transform");
        return;
    }
    limit_layer_move(moved, dh, dv);
    Rect old_area = get_layer_bounds(*moved.front());
    DocumentChange change(document);
    if (!same_step || !newest_undo_step_is(document, UndoKind::LayersChanged, float_move_opcode))
        prepare_undo_layers(float_move_opcode, &document);
    for (cruiser* object : moved) {
        old_area = united_rects(old_area, get_layer_bounds(*object));
        note_layer_changed(&document, object);
        if (edges == PatternEdges::RollOver && rolls_over_edges(document, *object, dh, dv))
            roll_in_pattern(document, *object, dh, dv);
        else
            offset_with_group(document, *object, dh, dv);
        note_layer_changed(&document, object);
    }
    change.Redraw(old_area);
    change.Finish();
    record_move(dh, dv, edges);
    remind_of_hidden_layer(*moved.front());
}

// The shortest move that brings all that is selected into the tile; none where it doesn't fit.
Point way_into_tile(canvas& document)
{
    std::vector<cruiser*> moved = uppermost_selected(document);
    std::erase_if(moved, [](const cruiser* item) { return layer_is_locked(*item); });
    Rect area = {};
    for (cruiser* const item : moved)
        area = united_areas(area, painted_bounds(document, *item));
    if (is_empty_rect(area) || rect_width(area) > document.width || rect_height(area) > document.height)
        return {};
    const Rect whole = document.Whole();
    int dh = std::max(whole.left - area.left, 0) + std::min(whole.right - area.right, 0);
    int dv = std::max(whole.top - area.top, 0) + std::min(whole.bottom - area.bottom, 0);
    limit_layer_move(moved, dh, dv);
    return {int16_t(dv), int16_t(dh)};
}

} // namespace

void limit_layer_move(std::span<cruiser* const> moved, int& dh, int& dv)
{
    constexpr int least = -INT16_MAX + tile_size; // databases begin in whole tiles
    dh = std::clamp<int>(dh, -INT16_MAX, INT16_MAX);
    dv = std::clamp<int>(dv, -INT16_MAX, INT16_MAX);
    const auto limit = [&dh, &dv](cruiser& item) {
        Rect bounds = get_layer_bounds(item);
        if (item.layer_mask)
            bounds = united_areas(bounds, layer_mask_painted_area(*item.layer_mask));
        dh = std::clamp(dh, std::min(least - bounds.left, 0), std::max(INT16_MAX - bounds.right, 0));
        dv = std::clamp(dv, std::min(least - bounds.top, 0), std::max(INT16_MAX - bounds.bottom, 0));
    };
    for (cruiser* const object : moved) {
        limit(*object);
        if (is_container(*object))
            for_each_layer_in(static_cast<cruiser_group&>(*object), limit);
    }
}

void move_selected_layers(canvas& document, int dh, int dv, bool same_step)
{
    move_layers(document, dh, dv, PatternEdges::RollOver, same_step);
}

bool reshape_in_pattern(canvas& document, int16_t name_id, const std::function<bool()>& change,
                        const std::function<void()>& record)
{
    const JoinedSteps steps(document, name_id);
    if (!change())
        return false;
    const Point way = document.wrap_on && !is_script_playing() ? way_into_tile(document) : Point{};
    if (way.h == 0 && way.v == 0) {
        record();
        return true;
    }
    {
        const ScriptRecordingPause pause;
        move_layers(document, way.h, way.v, PatternEdges::TakeAway);
        move_layers(document, -way.h, -way.v, PatternEdges::RollOver);
    }
    steps.Join([&] { // older scripts have no such moves
        record();
        record_move(way.h, way.v, PatternEdges::TakeAway);
        record_move(-way.h, -way.v, PatternEdges::RollOver);
    });
    return true;
}
