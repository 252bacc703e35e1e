#include "tavolin/layers/layer_flattening.h"

#include "nxcore/memory/thread_errors.h"
#include "platform/renderer/depth.h"
#include "riplib/picture_database.h"
#include "riplib/tile.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/impasto_runs.h"
#include "tavolin/document/compositing/layer_combine.h"
#include "tavolin/document/compositing/relief_weight.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/shape.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/layers/annotations.h"
#include "tavolin/layers/layer_conversion.h"
#include "tavolin/layers/layer_rows.h"
#include "tavolin/layers/look_in_place.h"
#include "tavolin/layers/plugin_layers.h"
#include "tavolin/layers/shown_item.h"
#include "tavolin/layers/wet/impasto.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/drawn_layers.h"

#include <algorithm>
#include <list>
#include <optional>
#include <vector>

namespace
{

constexpr BareScriptCommand collapse_record = {"collapse", 136, ScriptNeeds::Picture | ScriptNeeds::CurrentLayer};

bool has_relief(const cruiser& item)
{
    if (item.type != CruiserType::Image)
        return false;
    const auto& pixels = static_cast<const layer&>(item);
    return pixels.depth_method != 0 && database_ref_is_valid(pixels.depth_plane);
}

// Whether all that shows has it, when there is anything; groups have none themselves.
template <class Has>
bool all_shown_have(std::span<cruiser* const> items, const Has& has)
{
    bool any = false, all = true;
    for (cruiser* const item : items)
        for_each_shown(*item, [&](const cruiser& member) {
            if (member.type == CruiserType::Group)
                return;
            any = true;
            all = all && has(member);
        });
    return any && all;
}

bool is_dye(const cruiser& item)
{
    return std::ranges::all_of(methods_of_item(item), [](int method) { return method == dye_method; });
}

bool replaces_relief(const cruiser& item)
{
    return !has_relief(item) || static_cast<const layer&>(item).depth_method == replacing_depth;
}

Rect document_area_of(const picture& target)
{
    return moved_rect(target.Whole(), target.origin_h, target.origin_v);
}

void flatten_colours(canvas& document, const cruiser& item, picture& target, const Rect& area, OwnMask mask)
{
    const bool on_document = &target == &document;
    const bool into_dye = !on_document && static_cast<const layer&>(target).composite_method == dye_method;
    const ItemOptions options = {mask == OwnMask::Applied, !on_document, into_dye};
    const int count = rect_width(area);
    const auto flatten_rows = [&](int top, int bottom) {
        std::vector<uint32_t> row(static_cast<size_t>(count));
        for (int v = top; v < bottom; ++v) {
            target.pixels->pb_get(v - target.origin_v, area.left - target.origin_h, count, row.data());
            if (on_document)
                set_transparency_bytes(row.data(), 0, count);
            composite_item_row(&document, item, v, area.left, count, row.data(), options);
            if (on_document)
                target.pixels->pb_put_nomask(v, area.left, count, row.data());
            else
                target.pixels->pb_put(v - target.origin_v, area.left - target.origin_h, count, row.data());
        }
    };
    // Threads write to tiles of their own.
    const int first = (area.top - target.origin_v) / tile_size,
              end = (area.bottom - target.origin_v - 1) / tile_size + 1;
    ThreadErrors errors;
#pragma omp parallel for schedule(dynamic) if (may_read_on_threads(item))
    for (int i = first; i < end; ++i)
        errors.Try([&] {
            const int top = i * tile_size + target.origin_v;
            flatten_rows(std::max<int>(top, area.top), std::min<int>(top + tile_size, area.bottom));
        });
    errors.Rethrow();
}

// Relief that will replace what lies below once more covers as much as its paint in the whole layer.
void count_coverage_within(const uint32_t* whole, uint32_t* pixels, int count)
{
    for (int i = 0; i < count; ++i) {
        const uint32_t covered = 255 - (pixels[i] >> 24), all = std::max(255 - (whole[i] >> 24), covered);
        if (all > 0)
            pixels[i] = (pixels[i] & 0xFFFFFF) | (255 - covered * 255 / all) << 24;
    }
}

void flatten_depth(const layer& item, picture& target, OwnMask mask)
{
    const Rect area = common_rect(document_area_of(target), item.bounds);
    if (!database_ref_is_valid(target.depth_plane) || is_empty_rect(area))
        return;
    depth_combine_setup(item.depth_method);
    const bool replaces = !target.is_canvas && static_cast<const layer&>(target).depth_method == replacing_depth;
    const int count = rect_width(area);
    std::vector<uint32_t> depth(count), added(count), pixels(count), whole(count);
    for (int v = area.top; v < area.bottom; ++v) {
        const DocumentRun run = {v, area.left, count};
        read_under_run(target.depth_plane, target, run, depth.data());
        read_under_run(item.depth_plane, item, run, added.data());
        read_under_run(item.pixels, item, run, pixels.data());
        if (mask == OwnMask::Applied)
            weaken_relief(item, run, added.data(), pixels.data());
        else
            ReliefWeight(item).Apply(nullptr, added.data(), pixels.data(), count);
        if (replaces) {
            read_under_run(target.pixels, target, run, whole.data());
            count_coverage_within(whole.data(), pixels.data(), count);
        }
        call_depth_combine_proc(depth.data(), added.data(), pixels.data(), 0, count);
        target.depth_plane->pb_put(v - target.origin_v, area.left - target.origin_h, count, depth.data());
    }
}

void flatten_item(canvas& document, cruiser& item, picture& target, OwnMask mask)
{
    const Rect area = common_rect(document_area_of(target), bounds_of_all(item));
    if (is_empty_rect(area))
        return;
    flatten_colours(document, item, target, area, mask);
    for_each_shown(item, [&](const cruiser& member) {
        if (has_relief(member))
            flatten_depth(static_cast<const layer&>(member), target, &member == &item ? mask : OwnMask::Applied);
    });
}

// What floats on a layer has its opacity and its mask. While it becomes a part of the layer's paint, which is weakened
// by both later, it does without them; the mask counts where it is another one by now.
class FloaterAsPaint
{
public:
    FloaterAsPaint(const canvas& document, cruiser& floater, layer& holder, OwnMask holders)
        : m_floater(static_cast<layer&>(floater)), m_opacity(m_floater.opacity), m_depth_method(m_floater.depth_method)
    {
        constexpr int64_t opaque = 0xFFFF;
        m_floater.opacity = uint16_t(m_opacity < holder.opacity ? m_opacity * opaque / holder.opacity : opaque);
        m_is_masked_alike = holders == OwnMask::LeftOut && IsMaskedLike(document, holder);
        if (m_is_masked_alike)
            m_floater.layer_mask->mask_enabled = false;
    }
    ~FloaterAsPaint()
    {
        m_floater.opacity = m_opacity;
        m_floater.depth_method = m_depth_method;
        if (m_is_masked_alike)
            m_floater.layer_mask->mask_enabled = true;
    }
    FloaterAsPaint(const FloaterAsPaint&) = delete;
    FloaterAsPaint& operator=(const FloaterAsPaint&) = delete;

    // Its layer presses in whatever stands out of it.
    void TurnReliefOver()
    {
        if (m_depth_method == adding_depth)
            m_floater.depth_method = lowering_depth;
        else if (m_depth_method == lowering_depth)
            m_floater.depth_method = adding_depth;
    }

private:
    bool IsMaskedLike(const canvas& document, layer& holder) const
    {
        for (cruiser* const masked : {static_cast<cruiser*>(&m_floater), static_cast<cruiser*>(&holder)}) {
            if (!masked->layer_mask || !masked->layer_mask->mask_enabled)
                return false;
            sync_layer_mask_geometry(masked, document.bounds, false);
        }
        return is_same_mask(*m_floater.layer_mask, *holder.layer_mask, m_floater.bounds);
    }

    layer& m_floater;
    const uint16_t m_opacity;
    const int16_t m_depth_method;
    bool m_is_masked_alike = false;
};

bool collapse_command(const ScriptCall& call)
{
    return run_bare_script_command(call, collapse_record, collapse_command, [] { collapse_layers(); });
}

const ScriptCommands commands = {collapse_command};

} // namespace

Rect bounds_of_all(cruiser& item)
{
    Rect all = get_layer_bounds(item);
    for_each_shown(item, [&all](const cruiser& member) { all = united_areas(all, member.bounds); });
    return all;
}

void flatten_into(canvas& document, cruiser& item, picture& target)
{
    dry_within_step(target); // or it would lie on what comes now
    std::optional<FloaterAsPaint> part;
    if (layer* const holder = floats_on(item); holder == &target) {
        part.emplace(document, item, *holder, OwnMask::LeftOut);
        if (holder->depth_method == lowering_depth)
            part->TurnReliefOver();
    }
    flatten_item(document, item, target, OwnMask::Applied);
}

layer* flatten_to_layer(canvas& document, std::span<cruiser* const> items, OwnMask mask)
{
    if (items.empty())
        return nullptr;
    const BusyCursor busy;
    Rect area = bounds_of_all(*items.front());
    bool needs_depth = false;
    for (cruiser* const item : items) {
        area = united_areas(area, bounds_of_all(*item));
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
        made->depth_method = all_shown_have(items, replaces_relief) ? replacing_depth : adding_depth;
    }
    if (all_shown_have(items, is_dye))
        made->composite_method = dye_method;
    for (cruiser* const item : items)
        flatten_item(document, *item, *made, mask);
    return made;
}

layer* layer_with_floaters(canvas& document, const layer& original, OwnMask mask)
{
    constexpr uint16_t opaque = 0xFFFF;
    cruiser* const held = const_cast<layer*>(&original); // which stays as it is
    auto& attributes = static_cast<layer&>(*held);
    std::list<FloaterAsPaint> floaters;
    for (cruiser& floater : list_members<cruiser>(attributes.members))
        if (as_blended_layer(&floater))
            floaters.emplace_back(document, floater, attributes, mask);
    const uint16_t opacity = std::exchange(attributes.opacity, opaque);
    const int16_t method = attributes.composite_method;
    if (method != dye_method)
        attributes.composite_method = normal_method;
    layer* made = nullptr;
    try {
        made = flatten_to_layer(document, {&held, 1}, mask);
    } catch (const std::bad_alloc&) { // as when there is none
    }
    attributes.opacity = opacity;
    attributes.composite_method = method;
    if (!made)
        return nullptr;
    made->name = original.name;
    made->opacity = opacity;
    if (made->composite_method != dye_method)
        made->composite_method = method;
    return made;
}

void make_plain_paint(layer& object)
{
    if (object.composite_method != dye_method)
        return;
    object.composite_method = normal_method;
    std::vector<uint32_t> row(size_t(object.width));
    for (int v = 0; v < object.height; ++v) {
        object.pixels->pb_get(v, 0, object.width, row.data());
        take_look_on_paper(row.data(), object.width);
        object.pixels->pb_put(v, 0, object.width, row.data());
    }
}

bool collapse_layers()
{
    canvas* const document = current_document();
    if (!document || !document->current_layer)
        return false;
    std::vector<cruiser*> rows = selected_layer_rows(*document);
    if (!rows.empty() && !leave_out_locked_layers(rows))
        return false;
    std::erase_if(rows, [](const cruiser* row) { return !shows_something(*row); }); // they stay, and stay hidden
    if (rows.empty()) {
        if (!is_script_playing())
            message_box_by_key("Nothing Shown");
        return false;
    }
    if (std::ranges::any_of(rows, [](const cruiser* row) { return holds_water_color(*row); }))
        return false;
    if (std::ranges::any_of(rows, [](const cruiser* row) { return contains_special_layers(row); }) &&
        !confirm_collapse())
        return false;
    OwnedCruiser<layer> made(flatten_to_layer(*document, rows));
    if (!made) {
        show_alert_message(message_out_of_memory);
        return false;
    }
    if (!keep_look_in_place(*document, rows, *made, OwnMask::Applied) && !is_script_playing() &&
        message_box_by_key("Look From Below", MessageBoxType::OkCancel) != 1)
        return false;
    made->name = rows.back()->name;
    for (cruiser* const row : rows)
        copy_annotations_of_shown(*row, *made);
    DocumentChange change(*document);
    prepare_undo_layers(int16_t(collapse_record.opcode), document);
    if (!set_current_layer(document, rows.back())) // whose place the new one takes
        document->current_layer = rows.back();
    const std::span<cruiser* const> lower(rows.data(), rows.size() - 1);
    for (cruiser* const row : lower) {
        note_layer_changed(document, row);
        row->selected = false;
        undo_entry_add_removed_layer(row);
    }
    put_in_place_of_several(*document, *rows.back(), *made.release());
    change.IsDrawn();
    change.Finish();
    record_script_opcode(collapse_record.opcode);
    return true;
}
