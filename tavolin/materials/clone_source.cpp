#include "tavolin/materials/clone_source.h"

#include "bristlon/store/clone.h"
#include "riplib/picture_database.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/brushes/methods.h"
#include "tavolin/brushes/variant_swap.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/layers/wet/impasto.h"
#include "tavolin/materials/current_pattern.h"
#include "tavolin/scripts/recording_headers.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/upcalls/carried_objects.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/scripted_work.h"
#include "tavolin/upcalls/tracing_paper.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace
{

constexpr int16_t clone_cursor = 2;

// Script records
constexpr uint16_t clone_type_control = 78;
constexpr uint16_t obey_selection_control = 79;
constexpr uint16_t copy_selection_control = 80;
constexpr uint16_t four_point_control = 81;
constexpr uint16_t set_source_opcode = 76;
constexpr uint16_t add_source_opcode = 277;
constexpr uint16_t add_destination_opcode = 278;

constexpr int16_t points_of_type[] = {0, 1, 2, 2, 2, 2, 3, 4, 4};

void show_clone_source()
{
    for (const int16_t object :
         {objects::pattern_preview, objects::current_pattern, objects::pattern_width, objects::pattern_height,
          objects::pattern_type, objects::pattern_offset, objects::pattern_scale, objects::fill_selector})
        RedrawObjects(object, false);
}

void mapping_changed()
{
    refigure_clone_mapping();
    show_clone_source();
}

void set_source_point(int slot, double h, double v)
{
    ClonePointState& points = clone_points();
    points.source_points[slot][0] = h;
    points.source_points[slot][1] = v;
    points.source_h[slot] = int16_t(std::lround(h));
    points.source_v[slot] = int16_t(std::lround(v));
}

void set_destination_point(int slot, double h, double v)
{
    ClonePointState& points = clone_points();
    points.destination_points[slot][0] = h;
    points.destination_points[slot][1] = v;
    points.destination_h[slot] = int16_t(std::lround(h));
    points.destination_v[slot] = int16_t(std::lround(v));
}

void copy_source_to_destination()
{
    for (int slot = 0; slot < max_clone_points; ++slot)
        set_destination_point(slot, clone_points().source_points[slot][0], clone_points().source_points[slot][1]);
}

// The last column or row of the source; of a pattern, which is loaded at its scale, the one before.
double last_position(int size)
{
    return size - (clone_points().clone_source == get_current_pattern() ? 2 : 1);
}

void clear_offsets()
{
    ClonePointState& points = clone_points();
    points.base_offset_h = points.base_offset_v = points.offset_h = points.offset_v = 0;
}

void show_clone_flags()
{
    const uint8_t flags = current_variant().clone_flags;
    SetObjectsShortValue(objects::obey_source_selection, bool(flags & CloneFlags::CloneObeySourceSelection), true);
    SetObjectsShortValue(objects::copy_source_selection, bool(flags & CloneFlags::CloneCopySourceSelection), true);
    SetObjectsShortValue(objects::four_point_tiling, bool(flags & CloneFlags::Clone4PtTiling), true);
}

void set_clone_flag(uint8_t flag, bool on, uint16_t control, int16_t object)
{
    const ToolVariantInUse in_use;
    uint8_t& flags = current_variant().clone_flags;
    flags = on ? flags | flag : flags & ~flag;
    record_control_short(control, on);
    SetObjectsShortValue(object, on, true);
}

void end_tracing_paper()
{
    tracing_paper_on() = false;
    set_ui_state(kTracingPaperOn, 0);
    for (canvas* document : existing_documents())
        document->UpdateView();
    movie_refresh_current_frame();
}

// A picture of a document is made once, and again when that has changed.
struct KnownLook {
    OwnedCruiser<layer> pixels;
    const canvas* document = nullptr;
    uint64_t change = 0;
};

KnownLook& known_look()
{
    static KnownLook& known = *new KnownLook;
    return known;
}

// Null: its own pixels are all there is, or there is no memory for others.
OwnedCruiser<layer> look_of(canvas& document)
{
    const bool is_plain = list_is_empty(&document.members) && !document.IsHidden();
    if (is_plain && !document.digital_wet && !document.impasto_display)
        return nullptr;
    OwnedCruiser<layer> made(new_layer(document.height, document.width, document.paper_color));
    if (!made)
        return nullptr;
    made->wrap_on = document.wrap_on;
    made->wrap_kind = document.wrap_kind;
    made->wrap_shift = document.wrap_shift;
    std::vector<uint32_t> row(size_t(document.width));
    reset_impasto_row_cache();
    for (int v = 0; v < document.height; ++v) {
        composite_row(&document, v, 0, document.width, row.data());
        made->pixels->pb_put(v, 0, document.width, row.data());
    }
    return made;
}

void record_point(uint16_t opcode, Point point)
{
    record_script_header({opcode, 0, 12});
    record_script_short(point.h);
    record_script_short(point.v);
}

} // namespace

bool& clone_source_is_movie()
{
    static bool is_movie = false;
    return is_movie;
}

bool& tracing_paper_on()
{
    static bool on = false;
    return on;
}

picture* clone_source_look()
{
    picture* const source = clone_points().clone_source;
    if (!source || !source->is_canvas || source == current_document()) // which changes while it is painted
        return source;
    auto& document = static_cast<canvas&>(*source);
    KnownLook& known = known_look();
    if (!known.pixels || known.document != &document || known.change != document.last_change)
        known = {look_of(document), &document, document.last_change};
    return known.pixels ? known.pixels.get() : source;
}

void forget_clone_look(const picture* of)
{
    if (known_look().document == of)
        known_look() = {};
}

void forget_clone_source(const picture* released)
{
    forget_clone_look(released); // also when another one is the source by now: the next may get its address
    if (clone_points().clone_source != released)
        return;
    clone_points().clone_source = nullptr;
    show_clone_source();
    if (tracing_paper_on())
        redraw_all_documents();
    if (current_document() != released)
        refresh_impasto_view();
}

void choose_clone_source(canvas& source)
{
    clone_points().clone_source = &source;
    reset_clone_points();
    if (tracing_paper_on())
        redraw_all_documents();
    rebuild_window_menu(); // which marks it
    record_clone_source();
}

void record_clone_source()
{
    picture* const source = clone_points().clone_source;
    if (!source)
        return record_script_pstring(set_source_opcode, {});
    if (!source->is_canvas)
        return;
    auto& document = static_cast<canvas&>(*source);
    const std::string name = told_picture_name(document);
    if (name.empty()) // no name says that there is no source
        return;
    if (document.window) // else it belongs to the picture that is painted
        carry_document(document);
    record_script_pstring(set_source_opcode, name);
}

void reset_clone_points()
{
    refresh_impasto_view();
    ClonePointState& points = clone_points();
    if (!points.clone_source) {
        points.destinations_pending = points.point_count;
        points.source_index = 0;
        points.offset_h = points.offset_v = 0;
        return;
    }
    points.source_index = points.point_count;
    const double right = last_position(points.clone_source->width), bottom = last_position(points.clone_source->height);
    set_source_point(0, 0, 0);
    set_source_point(1, right, 0);
    set_source_point(2, right, bottom);
    set_source_point(3, 0, bottom);
    if (points.destinations_pending > 0 || points.point_count == 1) // else it stays where the last stroke began
        copy_source_to_destination();
    points.destinations_pending = 0;
    mapping_changed();
}

void reset_clone_point_state()
{
    ClonePointState& points = clone_points();
    points.destinations_pending = points.point_count;
    points.source_index = 0;
    clear_offsets();
}

void set_clone_type(uint8_t type, bool quiet, bool force)
{
    if (type >= std::size(points_of_type))
        type = 0;
    BrushVariant& variant = current_variant();
    ClonePointState& points = clone_points();
    const bool changed = CloneType(type) != variant.clone_type;
    if ((force || changed) && points.point_count != points_of_type[type]) {
        points.point_count = points_of_type[type];
        reset_clone_points();
        copy_source_to_destination();
    }
    variant.clone_type = CloneType(type);
    if (force || changed) {
        clear_offsets();
        refigure_clone_mapping();
    }
    RedrawObjects(objects::pattern_preview, false);
    if (changed || !quiet)
        record_control_short(clone_type_control, type);
    SetObjectsShortValue(objects::clone_type, type, true);
    show_clone_flags();
    const bool clones = is_cloning_method(variant) || variant.clone_sample;
    EnableObjects(points.point_count == max_clone_points && clones, objects::four_point_tiling, true);
    if (tracing_paper_on() && type > 1)
        end_tracing_paper();
}

void add_clone_point(Point source)
{
    ClonePointState& points = clone_points();
    if (current_variant().clone_type == CloneType::NoOffsetClone0)
        set_clone_type(uint8_t(CloneType::NormalClone1), false, true);
    int16_t slot = points.source_index;
    if (slot == 1 && current_variant().clone_type == CloneType::NormalClone1)
        points.destinations_pending = 1;
    if (slot >= points.point_count)
        slot = 0;
    if (slot == 0 && current_tool_kind() != ToolKind::RubberStamp) // which clones from the picture it stands on
        record_clone_source();
    set_source_point(slot, source.h, source.v);
    points.source_index = slot + 1;
    mapping_changed();
}

void set_next_clone_destination(Point destination)
{
    ClonePointState& points = clone_points();
    if (current_variant().clone_type == CloneType::NoOffsetClone0) {
        points.offset_h = points.offset_v = points.destinations_pending = points.source_index = 0;
        return;
    }
    const int16_t pending = points.destinations_pending > 0 ? points.destinations_pending : points.point_count;
    set_destination_point(std::clamp(points.point_count - pending, 0, max_clone_points - 1), destination.h,
                          destination.v);
    points.destinations_pending = pending - 1;
    mapping_changed();
}

void move_clone_point(bool is_source, int index, double dh, double dv)
{
    if (index < 0 || index >= max_clone_points)
        return;
    const ClonePointState& points = clone_points();
    const auto& point = (is_source ? points.source_points : points.destination_points)[index];
    const auto moved = [](double place, double by) { return std::clamp(place + by, -32000.0, 32000.0); };
    (is_source ? set_source_point : set_destination_point)(index, moved(point[0], dh), moved(point[1], dv));
    mapping_changed();
    redraw_all_documents();
}

void set_clone_source_at_click(const CloneClick& click)
{
    const ToolVariantInUse variant; // the points belong to the brush of the next stroke
    set_cursor(clone_cursor);
    if (current_tool_kind() != ToolKind::RubberStamp)
        clone_points().clone_source = click.document;
    refresh_impasto_view();
    add_clone_point(click.point); // scripts name the source before its first point
    clone_source_is_movie() = tracing_paper_on() = false;
    rebuild_window_menu();
    record_point(add_source_opcode, click.point);
}

void set_clone_destination_at_click(const CloneClick& click)
{
    const ToolVariantInUse variant;
    set_cursor(clone_cursor);
    set_next_clone_destination(click.point);
    tracing_paper_on() = false;
    rebuild_window_menu();
    record_point(add_destination_opcode, click.point);
}

ClonedInPlace::ClonedInPlace()
{
    ClonePointState& points = clone_points();
    if (points.point_count != 1 || points.destinations_pending == 0)
        return;
    m_kept = points;
    set_destination_point(0, points.source_points[0][0], points.source_points[0][1]);
    points.source_index = 1;
    points.destinations_pending = 0;
    refigure_clone_mapping();
    record_clone_points();
}

ClonedInPlace::~ClonedInPlace()
{
    if (!m_kept)
        return;
    m_kept->clone_source = clone_points().clone_source; // the other one may be closed
    clone_points() = *m_kept;
    refigure_clone_mapping();
    record_clone_points();
}

void set_obey_source_selection(bool on)
{
    set_clone_flag(CloneFlags::CloneObeySourceSelection, on, obey_selection_control, objects::obey_source_selection);
}

void set_copy_source_selection(bool on)
{
    set_clone_flag(CloneFlags::CloneCopySourceSelection, on, copy_selection_control, objects::copy_source_selection);
}

void set_four_point_tiling(bool on)
{
    set_clone_flag(CloneFlags::Clone4PtTiling, on, four_point_control, objects::four_point_tiling);
}

bool clone_colour_in_use()
{
    const BrushVariant& variant = current_variant();
    const bool clones =
        variant.pen_type >= PaintMethod::CloneOpacity && variant.pen_type <= PaintMethod::GrainCloneBandpassOpacity;
    return clone_points().clone_source && (variant.clone_sample || clones);
}

bool tracing_paper_available(const canvas* document)
{
    if (!document)
        document = current_document();
    if (!document)
        return false;
    if (document->frame_of)
        return true;
    const ClonePointState& points = clone_points();
    const picture* source = points.clone_source;
    if (current_variant().clone_type > CloneType::NormalClone1 || !source || source == document ||
        points.base_offset_h != 0 || points.base_offset_v != 0 || source == get_current_pattern())
        return false;
    if (document->current_layer && document->current_layer->flags & cruiser_flag::clone_source)
        return false;
    return !document->view || (source->width == document->width && source->height == document->height);
}
