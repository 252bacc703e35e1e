#include "tavolin/layers/wet/water_color_commands.h"

#include "platform/renderer/density_tables.h"
#include "platform/toolbox/events.h"
#include "riplib/picture_database.h"
#include "riplib/tile_manager.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/view_rendering.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/thumbnail_cache.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/engine/stroke_state.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/layers/wet/packed_density.h"
#include "tavolin/layers/wet/spare_processors.h"
#include "tavolin/layers/wet/water_color_draft.h"
#include "tavolin/layers/wet/water_color_layer.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_stack_entry.h"
#include "tavolin/upcalls/drawn_layers.h"
#include "tavolin/upcalls/layers_panel.h"

#include <bit>
#include <chrono>
#include <functional>
#include <memory>

namespace
{

constexpr int16_t stroke_name = 1, playback_name = 72, path_stroke_name = 151;

constexpr BareScriptCommand create_record = {"create_new_water_color_layer", 307, ScriptNeeds::Picture};
constexpr BareScriptCommand dry_record = {"dry_water_color_layer", 321, ScriptNeeds::Picture};
constexpr BareScriptCommand wet_record = {"wet_entire_water_color_layer", 322, ScriptNeeds::Picture};
constexpr BareScriptCommand lift_record = {"load_background_into_water_color_layer", 323, ScriptNeeds::Picture};
constexpr BareScriptCommand diffuse_record = {"diffuse_water_color_layer", 324, ScriptNeeds::Picture};

water_color_layer* unlocked_water_color(canvas* document)
{
    water_color_layer* const current = document ? as_water_color(document->current_layer) : nullptr;
    return current && !layer_is_locked(*current) ? current : nullptr;
}

void show_flow(canvas& document, water_color_layer& flowing, const Rect& area)
{
    grow_layer_bounds(flowing, area);
    const Rect shown = moved_rect(area, flowing.origin_h, flowing.origin_v);
    invalidate_picture_rect(&document, &shown);
}

void flow_once(canvas& document, water_color_layer& flowing)
{
    Rect changed;
    if (!flowing.DiffuseStep(changed))
        return;
    flowing.RenderStep(true);
    show_flow(document, flowing, changed);
}

// Its icon drips.
void animate_layer_row(water_color_layer& flowing)
{
    constexpr uint32_t ticks_between_pictures = 10;
    static uint32_t last_picture = 0;
    if (!flowing.wet.is_dry && TickCount() < last_picture + ticks_between_pictures)
        return;
    last_picture = TickCount();
    refresh_layers_panel_row(flowing);
}

// Otherwise nobody could undo what flows.
bool newest_step_painted(canvas& document, const water_color_layer& flowing)
{
    const undo_stack_entry* const newest = newest_undo_entry(&document);
    return newest && newest->target == &flowing && newest->pixels && !newest->pixels->IsMask() &&
           (newest_undo_step_is(document, UndoKind::Pixels, stroke_name) ||
            newest_undo_step_is(document, UndoKind::Pixels, playback_name) ||
            newest_undo_step_is(document, UndoKind::Pixels, path_stroke_name));
}

// Whoever takes up the pen meanwhile must not wait.
bool is_complete_in_time(WaterColorDraft& step)
{
    using Clock = std::chrono::steady_clock;
    const SpareProcessors parts_are_short;
    const Clock::time_point end = Clock::now() + std::chrono::milliseconds(6);
    while (step.DoPart())
        if (Clock::now() > end)
            return false;
    return true;
}

// --- Changing a whole layer

struct PixelRows {
    std::vector<uint32_t> water, deposit, pigment;
};

bool is_all_zero(const std::vector<uint32_t>& row)
{
    return std::ranges::all_of(row, [](uint32_t word) { return word == 0; });
}

// Under an undo step that has the name of a stroke, so that the paint flows on afterwards.
void change_rows(canvas& document, water_color_layer& changed,
                 const std::function<void(int v, PixelRows& rows)>& change)
{
    const BusyCursor busy;
    prepare_undo_layer(&document, &changed, false, stroke_name);
    undo_entry_keep_layer_size();
    undo_entry_save_wetness(&changed);
    changed.KeepFlowForUndo(changed.Whole());
    const int count = changed.width;
    PixelRows rows = {std::vector<uint32_t>(count), std::vector<uint32_t>(count), std::vector<uint32_t>(count)};
    for (int v = 0; v < changed.height; ++v) {
        changed.Water()->pb_get(v, 0, count, rows.water.data());
        changed.Deposit()->pb_get(v, 0, count, rows.deposit.data());
        changed.Pigment()->pb_get(v, 0, count, rows.pigment.data());
        if (is_all_zero(rows.water) && is_all_zero(rows.deposit) && is_all_zero(rows.pigment))
            continue;
        change(v, rows);
        changed.Water()->pb_put(v, 0, count, rows.water.data());
        changed.Deposit()->pb_put(v, 0, count, rows.deposit.data());
        changed.Pigment()->pb_put(v, 0, count, rows.pigment.data());
    }
}

void finish_change(DocumentChange& change, canvas& document, water_color_layer& changed, uint16_t opcode)
{
    const Rect whole = changed.Whole();
    changed.RenderDensity(&whole, true);
    note_layer_changed(&document, &changed);
    change.IsDrawn();
    change.Finish();
    record_script_opcode(opcode);
}

// --- Lifting the canvas

void add_canvas_densities(const canvas& document, const water_color_layer& target)
{
    const int16_t* const density = getAbsorptionTable();
    const Rect common = common_rect(document.Whole(), moved_rect(target.Whole(), target.origin_h, target.origin_v));
    if (is_empty_rect(common))
        return;
    const int count = rect_width(common);
    std::vector<uint32_t> colours(count), deposit(count);
    for (int v = common.top; v < common.bottom; ++v) {
        document.pixels->pb_get(v, common.left, count, colours.data());
        target.Deposit()->pb_get(v - target.origin_v, common.left - target.origin_h, count, deposit.data());
        for (int i = 0; i < count; ++i) {
            PackedDensity lifted;
            lifted.red = uint32_t(density[colours[i] >> 16 & 0xFF]);
            lifted.green = uint32_t(density[colours[i] >> 8 & 0xFF]);
            lifted.blue = uint32_t(density[colours[i] & 0xFF]);
            deposit[i] = (PackedDensity(deposit[i]) + lifted).Word();
        }
        target.Deposit()->pb_put(v - target.origin_v, common.left - target.origin_h, count, deposit.data());
    }
}

// Its selection and relief stay.
void clear_canvas(canvas& document)
{
    const std::vector<uint32_t> white(document.width, 0x00FFFFFF);
    for (int v = 0; v < document.height; ++v)
        document.pixels->pb_put_nomask(v, 0, document.width, white.data());
}

// --- Script commands

bool create_command(const ScriptCall& call)
{
    return run_bare_script_command(call, create_record, create_command, [] { create_water_color_layer(false); });
}

bool dry_command(const ScriptCall& call)
{
    return run_bare_script_command(call, dry_record, dry_command, dry_water_color_layer);
}

bool wet_command(const ScriptCall& call)
{
    return run_bare_script_command(call, wet_record, wet_command, wet_entire_water_color_layer);
}

bool lift_command(const ScriptCall& call)
{
    return run_bare_script_command(call, lift_record, lift_command, lift_canvas_to_water_color_layer);
}

bool diffuse_command(const ScriptCall& call)
{
    return run_bare_script_command(call, diffuse_record, diffuse_command, [] {
        canvas* const document = current_document();
        water_color_layer* const flowing = as_water_color(document->current_layer); // also below a lock
        if (!flowing)
            return;
        newest_step_painted(*document, *flowing); // then it goes on, also after work on another picture
        flow_once(*document, *flowing);
        finish_undo_step();
    });
}

const ScriptCommands commands = {create_command, dry_command, wet_command, lift_command, diffuse_command};

bool is_blank(const canvas& document)
{
    constexpr uint32_t colour_bits = 0x00FFFFFF;
    Rect painted = document.Whole();
    return !has_wet_paint(document) && !shrink_to_content(document.pixels, painted, colour_bits);
}

} // namespace

water_color_layer* add_water_color_layer(canvas& document, bool above_current)
{
    auto* const made = static_cast<water_color_layer*>(new_water_color_layer(&document, nullptr));
    if (!made)
        return nullptr;
    made->TakeWayOf(current_variant());
    made->last_paint_ticks = TickCount();
    add_new_layer(&document, made, create_record.opcode, above_current);
    return made;
}

bool create_water_color_layer(bool above_current)
{
    canvas* const document = current_document();
    return document && add_water_color_layer(*document, above_current);
}

void lift_canvas_to_water_color_layer()
{
    canvas* const document = current_document();
    if (!document)
        return;
    if (!is_script_playing() && is_blank(*document)) {
        message_box_by_key("Nothing Painted");
        return;
    }
    water_color_layer* const current = unlocked_water_color(document);
    water_color_layer* const target = current ? current : add_water_color_layer(*document, false);
    if (!target)
        return;
    const BusyCursor busy;
    const Rect canvas_area = document->Whole();
    DocumentChange change(*document);
    const bool has_step = prepare_undo_rect_ex(document, canvas_area, false, int16_t(lift_record.opcode));
    dry_within_step(*document);
    if (has_step)
        undo_entry_save_layer_pixels(
            {.target = target, .rect = target->Whole(), .alias_now = true, .pixels = true, .depth = true});
    undo_entry_save_layer_state(target);
    add_canvas_densities(*document, *target);
    clear_canvas(*document);
    forget_thumbnails(document);
    include_layer_content(*target);
    target->RenderDensity(nullptr, false);
    change.Finish();
    record_script_opcode(lift_record.opcode);
}

void wet_entire_water_color_layer()
{
    canvas* const document = current_document();
    water_color_layer* const target = unlocked_water_color(document);
    if (!target)
        return;
    const float water_of_grain = current_variant().wetness / 255;
    DocumentChange change(*document);
    bool holds_paint = false;
    change_rows(*document, *target, [&](int v, PixelRows& rows) {
        holds_paint = true;
        const std::vector<uint8_t> grain = target->GrainRow(v, 0, target->width);
        for (size_t i = 0; i < rows.water.size(); ++i) {
            // What is still wet comes along.
            rows.pigment[i] = (PackedDensity(rows.deposit[i]) + PackedDensity(rows.pigment[i])).Word();
            const float water = rows.pigment[i] ? float(grain[i]) * water_of_grain : 0.0f;
            rows.water[i] = std::bit_cast<uint32_t>(water);
        }
        std::ranges::fill(rows.deposit, 0);
    });
    if (!holds_paint && !is_script_playing()) {
        message_box_by_key("Nothing Painted");
        return;
    }
    target->wet = {false, target->Whole()};
    target->lacked_room_at.reset();
    target->TakeWayOf(current_variant());
    finish_change(change, *document, *target, wet_record.opcode);
}

void dry_water_color_layer()
{
    canvas* const document = current_document();
    water_color_layer* const target = unlocked_water_color(document);
    if (!target)
        return;
    DocumentChange change(*document);
    bool was_wet = false;
    change_rows(*document, *target, [&was_wet](int, PixelRows& rows) {
        for (size_t i = 0; i < rows.water.size(); ++i) {
            if (!rows.water[i])
                continue;
            was_wet = true;
            rows.deposit[i] = (PackedDensity(rows.deposit[i]) + PackedDensity(rows.pigment[i])).Word();
            rows.pigment[i] = rows.water[i] = 0;
        }
    });
    if (!was_wet && !is_script_playing()) {
        message_box_by_key("Nothing Changed");
        return;
    }
    target->wet = {};
    finish_change(change, *document, *target, dry_record.opcode);
}

IdleFlow flow_idle_water_color()
{
    static auto& open_step = *new std::unique_ptr<WaterColorDraft>; // never ends after what it needs
    std::unique_ptr<WaterColorDraft> draft = std::move(open_step);  // an error ends it
    canvas* const document = current_document();
    water_color_layer* const flowing = document ? as_water_color(document->current_layer) : nullptr;
    if (!flowing || flowing->wet.is_dry || is_script_playing() || flowing->lacked_room_at == flowing->last_paint_ticks)
        return IdleFlow::Ended;
    constexpr uint32_t rest_of_the_brush = 30;
    if (flowing->delay_step && TickCount() <= flowing->last_paint_ticks + rest_of_the_brush)
        return IdleFlow::Flows;
    if (!newest_step_painted(*document, *flowing))
        return IdleFlow::Ended;

    if (!draft || !draft->IsFor(*flowing))
        draft = WaterColorDraft::Of(*flowing);
    if (draft && !is_complete_in_time(*draft)) {
        open_step = std::move(draft);
        return IdleFlow::InStep;
    }
    if (Rect changed; draft && draft->Lay(changed)) {
        record_script_opcode(diffuse_record.opcode);
        show_flow(*document, *flowing, changed);
    } else {
        flow_once(*document, *flowing);
    }
    finish_undo_step();
    if (ITileManager::instance().GetPixelsLost())
        flowing->lacked_room_at = flowing->last_paint_ticks;
    animate_layer_row(*flowing);
    if (flowing->wet.is_dry || !document->modified)
        note_document_changed(*document);
    return flowing->wet.is_dry ? IdleFlow::Ended : IdleFlow::Flows;
}

void undo_entry_save_wetness(picture* target)
{
    if (water_color_layer* const wet = as_water_color(target))
        undo_entry_remember(wet->wet);
}
