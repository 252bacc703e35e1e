#include "tavolin/painting/paint_target.h"
#include "bristlon/host/brush_kinds.h"
#include "tavolin/engine/paint_layer.h"
#include "tavolin/painting/clone_selection.h"

#include "bristlon/engine/dab_loop.h"
#include "riplib/picture_database.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/brushes/brush_dab.h"
#include "tavolin/brushes/brush_values.h"
#include "tavolin/brushes/methods.h"
#include "tavolin/brushes/variant_kinds.h"
#include "tavolin/brushes/variant_swap.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/compositing/layer_combine.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/rects.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/engine/stroke_state.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/layers/layer_conversion.h"
#include "tavolin/layers/layer_dropping.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/layers/plugin_layers.h"
#include "tavolin/layers/wet/impasto.h"
#include "tavolin/layers/wet/liquid_ink_layer.h"
#include "tavolin/layers/wet/water_color_commands.h"
#include "tavolin/materials/nozzle.h"
#include "tavolin/painting/wash_drying.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/undo/chosen_layers.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/memory_shortage.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/brush_feedback.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/drawn_layers.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <utility>
#include <vector>

namespace
{

constexpr uint16_t stroke_opcode = 1;

enum StrokeMessage : int16_t {
    kRebuildDab = 3, // caution alerts
    kNoNozzle = 136,
    kNoCloneSourceHere = 30, // stop alerts
    kNoCloneSource = 110,
    kWaterColorLayerOnly = 130,
    kNoWaterColorInChannel = 218,
    kGroupLayer = 219, // messages
    kHiddenChannel = 301,
    kNoLiquidInkInChannel = 625,
    kLiquidInkLayerOnly = 627,
    kNoDepthInWaterColor = 641,
    kNoDigitalWetInChannel = 643,
};
constexpr int16_t first_button = 1;

bool warning_shown = false;

// A floater becomes part of the layer that it floats on before that is painted.
void drop_floaters_for_painting(canvas* document)
{
    cruiser* const current = document->current_layer;
    const auto* const holder = dynamic_cast<const cruiser_group*>(current);
    if (holder && current->type == CruiserType::Image && !list_is_empty(&holder->members)) {
        drop_layer(document, static_cast<cruiser*>(holder->members.prev), false);
        return;
    }
    if (current && floats_on(*current))
        drop_layer(document, current, false);
}

picture* layer_target(canvas* document)
{
    drop_floaters_for_painting(document);
    return dynamic_cast<picture*>(document->current_layer);
}

bool prepare_depth(canvas* document, picture* target)
{
    if (!(current_variant().z_drawing_mask & ImpastoDrawFlags::DrawDepth))
        return true;
    const bool is_first = !database_ref_is_valid(document->depth_plane);
    if (!ensure_impasto_map(document) || !ensure_impasto_depth_database(target))
        return false;
    if (is_first && !document->impasto_display) { // a painter wants to see it
        show_impasto(*document, true);
        record_impasto_toggle(true);
    }
    return true;
}

bool prepare_target(canvas& document)
{
    if (target_is_locked(document))
        return false;
    const channel_item* const channel = painted_channel(document);
    picture* target = &document;
    if (channel)
        target = channel_target(&document, *channel);
    else if (document.current_layer)
        target = layer_target(&document);
    if (!target || !prepare_depth(&document, target))
        return false;

    StrokeState& stroke = stroke_state();
    stroke.paint_picture = target;
    stroke.stroke_document = &document;
    stroke.edit_channel = document.current_channel_item;
    const bool has_no_pixels = channel && channel->kind == ChannelKind::LayerMask && target == &document;
    stroke.mask_frame =
        has_no_pixels ? frame_of_painted_mask(static_cast<const layer_mask_channel&>(*channel->channel)) : nullptr;

    const bool on_layer = target != &document;
    EngineState& engine = engine_state();
    engine.brush_state.transparency_mode = on_layer && !engine.preserve_transparency;
    engine.brush_state.pick_up_on_layer = on_layer && engine.pick_up_underlying_color;
    return true;
}

// Until there is paint, unless the painter chose another one.
bool leaves_method_to_brush(const layer& target)
{
    return target.auto_method && is_normal_method(target.composite_method);
}

void choose_method(canvas* document, layer* painted, int16_t& method, bool has_step)
{
    constexpr int16_t adding = 1; // to the colours, or the relief, that lie below
    if (method == adding)
        return;
    const auto show = [=] { note_layer_changed(document, painted); };
    if (has_step)
        undo_entry_remember(method, show);
    method = adding;
    show();
    show_document_state();
}

} // namespace

bool prepare_paint_target()
{
    canvas* const document = current_document();
    return document && prepare_target(*document);
}

// Fingers find neither a list of layers nor messages: strokes get a layer where the current one is no use.
static bool may_add_layers(const canvas& document)
{
    return feature_enabled("Chromeless-Mode") && !painted_channel(document);
}

bool paint_target_locked()
{
    canvas* const document = current_document();
    return !document || (target_is_locked(*document) && !may_add_layers(*document));
}

bool composite_warning()
{
    return warning_shown;
}

void check_paint_target()
{
    const canvas* const document = current_document();
    const auto* const target = document ? dynamic_cast<const layer*>(document->current_layer) : nullptr;
    bool warn = false;
    if (current_tool_kind() == ToolKind::Brush && target && target->type == CruiserType::Image &&
        !painted_channel(*document) && !leaves_method_to_brush(*target) && !engine_state().preserve_transparency) {
        const PaintBuildup buildup = classify_method(current_variant());
        warn = (buildup == PaintBuildup::Covers && !is_normal_method(target->composite_method)) ||
               (buildup == PaintBuildup::BuildsUp && target->composite_method != dye_method);
    }
    if (std::exchange(warning_shown, warn) != warn)
        RedrawObjects(objects::paint_warning, true);
}

namespace
{

void prepare_stroke_step(int16_t name_id)
{
    StrokeState& stroke = stroke_state();
    if (stroke.shared_undo_name && stroke.undo_prepared)
        return;
    if (stroke.shared_undo_name)
        name_id = stroke.shared_undo_name;
    stroke.undo_prepared = false;
    bristlon::prepare_wet_layer(); // the step keeps only what exists
    canvas* const document = stroke.stroke_document;
    const bool mask_target = painted_channel(*document) != nullptr;
    const bool on_document = stroke.paint_picture == document;
    const bool continues = !mask_target && continue_pixel_step(*document, *stroke.paint_picture, name_id);
    const BrushVariant& variant = current_variant();
    auto* const painted = mask_target ? nullptr : dynamic_cast<layer*>(stroke.paint_picture);
    const bool builds_up =
        painted && leaves_method_to_brush(*painted) && classify_method(variant) == PaintBuildup::BuildsUp;
    stroke.undo_prepared =
        continues || (on_document ? prepare_undo(document, mask_target, name_id)
                                  : prepare_undo_layer(document, stroke.paint_picture, mask_target, name_id));
    if (builds_up)
        choose_method(document, painted, painted->composite_method, stroke.undo_prepared);
    if (painted && painted->depth_method == 0 && variant.z_drawing_mask & ImpastoDrawFlags::DrawDepth)
        choose_method(document, painted, painted->depth_method, stroke.undo_prepared);
    if (!stroke.undo_prepared)
        return;
    if (!on_document && !continues) {
        undo_entry_keep_layer_size();
        undo_entry_save_wetness(stroke.paint_picture);
    }
    begin_copied_selection(*document);
}

} // namespace

void prepare_stroke_undo(int16_t name_id)
{
    prepare_stroke_step(name_id);
    dry_waiting_wash();
}

void stroke_prepare_undo_callback()
{
    show_within_memory([] { prepare_stroke_undo(stroke_opcode); }); // the pen goes on where its stroke cannot be undone
}

namespace
{

bool dab_is_built(canvas&, StrokeCaller caller)
{
    if (!brush_dab_is_stale())
        return true;
    if (caller == StrokeCaller::AlongSelection && caution_alert(kRebuildDab) != first_button)
        return false;
    return rebuild_brush_dab_if_stale(true) == 0;
}

bool has_clone_source(canvas&, StrokeCaller caller)
{
    const BrushVariant& variant = current_variant();
    const ClonePointState& points = clone_points();
    const bool knows_source =
        current_tool_kind() == ToolKind::RubberStamp ? points.source_index > 0 : points.clone_source != nullptr;
    if (knows_source || !(variant.clone_sample || is_cloning_method(variant)))
        return true;
    if (caller != StrokeCaller::Script)
        stop_alert(kNoCloneSourceHere);
    else if (stop_alert(kNoCloneSource) != first_button)
        request_playback_stop();
    return false;
}

bool has_nozzle(canvas&, StrokeCaller)
{
    if (painted_stroke(current_variant()) != StrokeType::DuridAzar || ensure_nozzle())
        return true;
    return caution_alert(kNoNozzle) == first_button && make_nozzle_from_layers();
}

bool current_layer_is(const canvas& document, CruiserType type)
{
    return document.current_layer && document.current_layer->type == type;
}

bool paints_layer_mask(const canvas& document)
{
    const channel_item* const channel = painted_channel(document);
    return channel && channel->kind == ChannelKind::LayerMask;
}

// Others erase or spread what is there already.
bool lays_paint(const BrushVariant& brush)
{
    if (brush.dab_type == DabType::Eraser || find_method(brush.pen_type).category == MethodCategory::Eraser ||
        brush.pen_type == PaintMethod::WetRemoveDensity || brush.pen_type == PaintMethod::DigitalWetRemoveDensity)
        return false;
    return brush.resat >= least_own_colour || brush.clone_sample || is_cloning_method(brush) ||
           painted_stroke(brush) == StrokeType::DuridAzar;
}

// Whether paint looks on it as it would on the canvas.
bool shows_paint(const cruiser& item, const BrushVariant& brush)
{
    if (item.layer_mask && item.layer_mask->mask_enabled)
        return false;
    const auto* const pixels = dynamic_cast<const layer*>(&item);
    if (!pixels)
        return true;
    const bool dyes = is_water_color_variant(brush) || classify_method(brush) != PaintBuildup::Covers;
    return pixels->opacity == 0xFFFF &&
           (is_normal_method(pixels->composite_method) || (pixels->composite_method == dye_method && dyes));
}

bool takes_stroke(const cruiser& item, const BrushVariant& brush)
{
    const bool erases = brush.dab_type == DabType::Eraser;
    return !layer_is_locked(item) &&
           (is_plain_image(item) ||
            (item.type == CruiserType::WaterColor && (erases || is_water_color_variant(brush))) ||
            (item.type == CruiserType::LiquidInk && (erases || is_liquid_ink_variant(brush))));
}

// Whether the current layer, or the document without one, shows all of a stroke and stays what it is. Who works on
// paint means the layer that has it.
bool takes_whole_stroke(const canvas& document)
{
    const BrushVariant& brush = current_variant();
    const cruiser* const current = document.current_layer;
    if (!current)
        return !document.IsHidden();
    for (const cruiser* item = current; item; item = group_around(*item))
        if (item->IsHidden() || (lays_paint(brush) && !shows_paint(*item, brush)))
            return false;
    return takes_stroke(*current, brush);
}

bool has_paint_near(const picture& target, Point place, int reach)
{
    const Rect around = widened_rect({place.v, place.h, place.v, place.h}, reach);
    Rect area =
        common_rect(moved_rect(around, -target.origin_h, -target.origin_v), {0, 0, target.height, target.width});
    return shrink_to_content(target.pixels, area, target.is_canvas ? 0xFFFFFF : 0xFF000000) ||
           shrink_to_content(target.digital_wet_plane, area, 0xFFFFFFFF);
}

// Of those that have some equally near, the first.
picture* nearest_paint(std::vector<picture*> targets, Point place)
{
    const auto with_paint = [&](int reach) {
        std::vector<picture*> found;
        std::ranges::copy_if(targets, std::back_inserter(found),
                             [&](const picture* target) { return has_paint_near(*target, place, reach); });
        return found;
    };
    constexpr int finger = 4;
    for (int reach = finger; reach < 0x8000; reach *= 2) {
        std::vector<picture*> found = with_paint(reach);
        if (found.empty())
            continue;
        int without_paint = reach / 2;
        for (int step = reach / 4; step >= finger / 2 && found.size() > 1; step /= 2) {
            targets = std::move(found);
            found = with_paint(without_paint + step);
            if (found.empty()) {
                found = targets;
                without_paint += step;
            }
        }
        return found.front();
    }
    return nullptr;
}

// No stroke ever went into a group by itself: all that it shows counts, from the top.
void add_paint_in_group(const cruiser_group& group, const BrushVariant& brush, std::vector<picture*>& found)
{
    for (ListLink* link = group.members.prev; link != &group.members; link = link->prev) {
        auto& item = static_cast<cruiser&>(*link);
        if (item.IsHidden())
            continue;
        if (item.type == CruiserType::Group)
            add_paint_in_group(static_cast<cruiser_group&>(item), brush, found);
        else if (takes_stroke(item, brush))
            found.push_back(static_cast<layer*>(&item));
    }
}

// Below a layer on top lies what other strokes had to leave alone, up to the first that takes any. That one counts
// where a text, or something else that takes none, kept them from it.
std::vector<picture*> paint_under_finger(canvas& document, const BrushVariant& brush)
{
    std::vector<picture*> found;
    bool is_covered = false;
    for (ListLink* link = document.members.prev; link != &document.members; link = link->prev) {
        auto& item = static_cast<cruiser&>(*link);
        if (item.IsHidden())
            continue;
        if (item.type == CruiserType::Group)
            add_paint_in_group(static_cast<cruiser_group&>(item), brush, found);
        const bool takes_this = takes_stroke(item, brush);
        const bool takes_any = &item != document.current_layer && is_plain_image(item) && shows_paint(item, {});
        if (takes_this && (is_covered || !takes_any))
            found.push_back(static_cast<layer*>(&item));
        if (takes_any)
            return found;
        is_covered |= !takes_this;
    }
    if (is_covered && !document.IsHidden())
        found.push_back(&document);
    return found;
}

// Above the chosen layer, or the canvas, from the top. Line art that lets colors through stays as it is.
std::vector<layer*> layers_above_chosen(canvas& document, const BrushVariant& brush)
{
    const auto is_seen_whole = [](const cruiser& item) {
        for (const cruiser* around = &item; around; around = group_around(*around))
            if (around->IsHidden() || !shows_paint(*around, {}))
                return false;
        return true;
    };
    std::vector<layer*> found;
    cruiser_iterator layers(document.members, true, false);
    for (cruiser* item = layers.prev(); item && item != document.current_layer; item = layers.prev())
        if (is_plain_image(*item) && takes_stroke(*item, brush) && is_seen_whole(*item))
            found.push_back(static_cast<layer*>(item));
    return found;
}

// What lies below it would change unseen.
bool covers_place(const layer& item, Point place)
{
    constexpr uint32_t half_clear = 0x80000000;
    return item.pixels->GetPixel(place.v - item.origin_v, place.h - item.origin_h) < half_clear;
}

// A stroke would begin below it, or soon come below it. Line art is no cover: what it encloses can be colored.
bool hides_strokes(const canvas& document, const layer& item, Point press)
{
    constexpr double much = 0.125;
    const int reach = int(brush_radius());
    bool hides_start = true;
    for (const int down : {-reach, 0, reach})
        for (const int across : {-reach, 0, reach})
            hides_start = hides_start && covers_place(item, {int16_t(press.v + down), int16_t(press.h + across)});
    const int lines = std::min(document.width, document.height) / 32; // are no wider than twice as much
    return hides_start || (covered_share(document, item) > much && covered_share(document, item, lines) > much / 2);
}

// Nobody can choose a layer there. Strokes are to be seen, and erasers and blenders mean the nearest paint.
cruiser* layer_under_finger(canvas& document, Point press)
{
    const BrushVariant& brush = get_variant_swap().ToolVariantOrCurrent();
    cruiser* const chosen = document.current_layer;
    if (!may_add_layers(document))
        return chosen;
    const std::vector<layer*> above = layers_above_chosen(document, brush);
    if (lays_paint(brush)) {
        const auto cover =
            std::ranges::find_if(above, [&](const layer* item) { return hides_strokes(document, *item, press); });
        return cover != above.end() ? *cover : chosen;
    }
    for (layer* const item : above)
        if (covers_place(*item, press))
            return item;
    std::vector<picture*> reached;
    if (chosen && document.members.prev == chosen) {
        reached = paint_under_finger(document, brush);
    } else { // a sketch over blank paper
        if (!chosen && !document.IsHidden())
            reached.push_back(&document);
        else if (chosen && !chosen->IsHidden() && takes_stroke(*chosen, brush))
            reached.push_back(static_cast<layer*>(chosen));
        reached.insert(reached.end(), above.begin(), above.end());
    }
    picture* const target = nearest_paint(std::move(reached), press);
    if (!target)
        return chosen;
    return target == &document ? nullptr : target;
}

std::optional<ChosenLayers> left_by_finger; // for one stroke
const cruiser* painted_by_finger = nullptr;

// The Brush Creator has no list of layers, and what erases there, or clears it, means all that is seen.
bool has_paper_in_brush_creator(canvas& document, StrokeCaller)
{
    const BrushVariant& brush = current_variant();
    const bool fits_layer = (is_water_color_variant(brush) && current_layer_is(document, CruiserType::WaterColor)) ||
                            (is_liquid_ink_variant(brush) && current_layer_is(document, CruiserType::LiquidInk));
    if (brush_creator_is_active() && !fits_layer)
        drop_all_layers(&document, true);
    return true;
}

// Any stroke is seen, and leaves texts and the like as they are.
bool has_layer_for_fingers(canvas& document, StrokeCaller caller)
{
    if (caller != StrokeCaller::Pen || !may_add_layers(document) || takes_whole_stroke(document))
        return true;
    return is_liquid_ink_variant(current_variant())
               ? new_liquid_ink_layer_in(document, false) != nullptr
               : new_layer_command(is_water_color_variant(current_variant())) != nullptr;
}

bool has_water_color_layer(canvas& document, StrokeCaller)
{
    if (is_water_color_variant(current_variant())) {
        if (painted_channel(document)) {
            stop_alert(kNoWaterColorInChannel);
            return false;
        }
        return current_layer_is(document, CruiserType::WaterColor) || add_water_color_layer(document, false);
    }
    if (!current_layer_is(document, CruiserType::WaterColor) || current_variant().dab_type == DabType::Eraser)
        return true;
    if (current_variant().z_drawing_mask & ImpastoDrawFlags::DrawDepth) {
        show_alert_message(kNoDepthInWaterColor);
        return false;
    }
    if (paints_layer_mask(document))
        return true;
    stop_alert(kWaterColorLayerOnly);
    return false;
}

bool has_liquid_ink_layer(canvas& document, StrokeCaller)
{
    if (current_variant().dab_type == DabType::Eraser)
        return true;
    if (is_liquid_ink_variant(current_variant())) {
        if (painted_channel(document)) {
            show_alert_message(kNoLiquidInkInChannel);
            return false;
        }
        return current_layer_is(document, CruiserType::LiquidInk) || new_liquid_ink_layer_in(document, false);
    }
    if (!current_layer_is(document, CruiserType::LiquidInk) || paints_layer_mask(document))
        return true;
    show_alert_message(kLiquidInkLayerOnly);
    return false;
}

bool channel_takes_paint(canvas& document, StrokeCaller)
{
    const channel_item* const channel = painted_channel(document);
    if (!channel)
        return true;
    if (is_digital_wet_method(current_variant())) {
        show_alert_message(kNoDigitalWetInChannel);
        return false;
    }
    if (!paints_layer_mask(document) && !channel_item_is_shown(document, *channel)) {
        show_alert_message(kHiddenChannel);
        return false;
    }
    return true;
}

bool layer_takes_paint(canvas& document, StrokeCaller)
{
    if (current_layer_is(document, CruiserType::Group) && !painted_channel(document)) {
        show_alert_message(kGroupLayer);
        return false;
    }
    if (!prepare_target(document)) {
        show_alert_message(message_no_paint_target);
        return false;
    }
    return true;
}

// Its pixels are rendered from something else.
bool is_dynamic_layer(const cruiser& object)
{
    const auto* const pixels = dynamic_cast<const layer*>(&object);
    return object.type == CruiserType::Shape || object.type == CruiserType::Text ||
           object.type == CruiserType::PlugIn || (pixels && is_reference_layer(*pixels));
}

// Before the paint target is chosen, because shapes and texts have no pixels of their own.
bool layer_has_plain_pixels(canvas& document, StrokeCaller caller)
{
    cruiser* const current = document.current_layer;
    if (!current || painted_channel(document) || !is_dynamic_layer(*current) || target_is_locked(document))
        return true;
    const bool paints_above = current->type == CruiserType::Shape && caller == StrokeCaller::Pen;
    if (paints_above && !get_variant_swap().ToolVariant())
        return new_layer_command(false, true) != nullptr;
    return caller == StrokeCaller::Script ? commit_dynamic_layer(current) : confirm_commit_dynamic_layer(current);
}

struct StrokeCheck {
    bool (*allows)(canvas& document, StrokeCaller caller); // false: it told the user why not
    StrokeVerdict otherwise;
};
constexpr StrokeCheck stroke_checks[] = {
    {dab_is_built, StrokeVerdict::Skip},
    {has_clone_source, StrokeVerdict::Skip},
    {has_paper_in_brush_creator, StrokeVerdict::Skip},
    {has_layer_for_fingers, StrokeVerdict::Refuse},
    {has_water_color_layer, StrokeVerdict::Refuse},
    {has_liquid_ink_layer, StrokeVerdict::Refuse},
    {channel_takes_paint, StrokeVerdict::Refuse},
    {has_nozzle, StrokeVerdict::Refuse},
    {layer_has_plain_pixels, StrokeVerdict::Skip},
    {layer_takes_paint, StrokeVerdict::Refuse},
};

StrokeVerdict first_objection(canvas& document, StrokeCaller caller)
{
    for (const StrokeCheck& check : stroke_checks) {
        if (!check.allows(document, caller))
            return check.otherwise;
    }
    return StrokeVerdict::Paint;
}

} // namespace

StrokeVerdict judge_stroke(StrokeCaller caller)
{
    canvas* const document = current_document();
    if (!document)
        return StrokeVerdict::Refuse;
    finish_suspended_dab();
    const cruiser* const chosen = document->current_layer; // it may be a group, which is newer than what it holds
    const uint64_t newest_before = std::max(newest_layer(*document), chosen ? chosen->number : 0);
    const StrokeVerdict verdict = first_objection(*document, caller);
    if (cruiser* const target = document->current_layer; target && target->number > newest_before)
        leave_to_frame(*document, *target); // it was made for this stroke
    return verdict;
}

bool check_stroke_preconditions(StrokeCaller caller)
{
    return judge_stroke(caller) == StrokeVerdict::Paint;
}

void begin_stroke_of_finger(canvas& document, Point press)
{
    ChosenLayers wanted;
    wanted.current = layer_under_finger(document, press);
    if (wanted.current == document.current_layer)
        return;
    left_by_finger.emplace(document);
    if (wanted.current)
        wanted.selected = {wanted.current};
    wanted.Choose(document);
    painted_by_finger = wanted.current;
}

void end_stroke_of_finger(canvas& document)
{
    if (left_by_finger && document.current_layer == painted_by_finger) // else a layer was made, and takes others, too
        left_by_finger->Choose(document);
    left_by_finger.reset();
}
