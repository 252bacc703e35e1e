#include "tavolin/transforms/reference_layers.h"

#include "platform/toolbox/events.h"
#include "platform/toolbox/paths.h"
#include "riplib/picture_database.h"
#include "tavolin/base/files/file_types.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/compositing/view_rendering.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/fitted_bounds.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/image_pyramid.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_transform.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/picture_databases.h"
#include "tavolin/document/picture_queries.h"
#include "tavolin/document/pixels/quad_resampling.h"
#include "tavolin/document/pixels/transform_quad.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/reshaped_parts.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_conversion.h"
#include "tavolin/layers/layer_databases.h"
#include "tavolin/layers/layer_dropping.h"
#include "tavolin/layers/layer_flattening.h"
#include "tavolin/layers/layer_links.h"
#include "tavolin/layers/plugin_layers.h"
#include "tavolin/layers/wet/impasto.h"
#include "tavolin/scripts/carried_files.h"
#include "tavolin/scripts/missing_parts.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/transforms/reference_masks.h"
#include "tavolin/transforms/reshaping.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/drawn_layers.h"
#include "tavolin/upcalls/selections.h"

#include <algorithm>
#include <memory>
#include <vector>

namespace
{

constexpr int16_t free_transform_name = 347, set_transform_name = 183;
constexpr uint16_t free_transform_opcode = 184, commit_opcode = 185, place_opcode = 179;

transform_quad frame_of(const picture& source, const layer_transform& t)
{
    transform_quad quad = quad_init_from_rect(source.bounds);
    for (quad_point& corner : quad.corners)
        corner = place_in_document(t, corner);
    return quad;
}

bool has_possible_size(const transform_quad& quad)
{
    constexpr double farthest = 32000;
    const Rect bounds = quad_bounds(quad);
    return !is_empty_rect(bounds) && rect_width(bounds) <= max_picture_side &&
           rect_height(bounds) <= max_picture_side && std::ranges::all_of(quad.corners, [](quad_point corner) {
               return std::abs(corner.x) <= farthest && std::abs(corner.y) <= farthest;
           });
}

// Draws the source into an area of the document, as the layer's transform says.
void render_reference_layer(const layer& object, const transform_quad& frame, const layer& to, const Rect& area,
                            int step)
{
    const picture& source = *source_of_reference(object);
    const QuadResamplingOptions options = {.step = step, .smooth = object.interpolation != 0, .progress = {}};
    const Point to_origin = {to.origin_v, to.origin_h};
    const Point from_corner = {int16_t(source.bounds.top - source.origin_v),
                               int16_t(source.bounds.left - source.origin_h)};
    if (object.reference_kind == ReferenceKind::Pyramid) {
        transform_quad reduced = frame;
        const picture& level = pyramid_level_for(*object.reference_pyramid, object.transform);
        reduced.start = level.Whole();
        const bool is_source = &level == &source;
        resample_quad(
            is_source ? frame : reduced,
            {PlaneKind::Layer, level.pixels, is_source ? from_corner : Point{}, to.pixels, to_origin, clear_pixel},
            area, options);
        return;
    }
    resample_quad(frame, {PlaneKind::Layer, source.pixels, from_corner, to.pixels, to_origin, clear_pixel}, area,
                  options);
    if (database_ref_is_valid(source.depth_plane) && database_ref_is_valid(to.depth_plane))
        resample_quad(frame,
                      {PlaneKind::Relief, source.depth_plane, from_corner, to.depth_plane, to_origin,
                       source.depth_plane->GetConstValue()},
                      area, options);
}

// A path around the source, or what is selected there.
void update_reference_outline(layer& object, const transform_quad& frame)
{
    clear_picture_friskets(&object);
    const picture& source = *source_of_reference(object);
    if (object.retain_mask && object.reference_kind == ReferenceKind::Picture) {
        frisket_list_copy(object.friskets, source.friskets);
    } else {
        auto* const path = new frisket;
        path->flags = frisket_flag::picked | frisket_flag::active;
        const Rect& around = source.bounds;
        for (const auto& [h, v] : {std::pair{around.left, around.top},
                                   {around.right, around.top},
                                   {around.right, around.bottom},
                                   {around.left, around.bottom},
                                   {around.left, around.top}})
            path->points.push_back({h * 65536, v * 65536});
        list_append(&object.friskets, path);
    }
    reshape_outlines(object.friskets, frame);
    offset_selected_friskets(object.friskets, -object.origin_h * 65536, -object.origin_v * 65536);
}

// Not yet in the document; null: no memory, or it would be too large.
layer* new_reference_layer(canvas& document, picture* source, const Placement& where)
{
    OwnedCruiser<layer> made(new_layer_for_rect(&document, {0, 0, 1, 1}, clear_pixel));
    if (!made)
        return nullptr;
    made->masking_on = true;
    made->opacity = 0xFFFF;
    made->transform = where.transform;
    made->retain_mask = where.retain_mask;
    made->reference_flags = 1;
    made->reference_kind = where.pyramid ? ReferenceKind::Pyramid : ReferenceKind::Picture;
    if (where.pyramid)
        made->reference_pyramid = build_image_pyramid(shared_picture(*source).release());
    else
        made->reference_source = shared_picture(*source).release();
    const bool is_complete = source_of_reference(*made) && rerender_reference_layer(document, *made);
    return is_complete ? made.release() : nullptr;
}

// Undone and redone by drawing the layer again.
class ReferenceChange : public UndoChange
{
public:
    ReferenceChange(canvas& document, layer& changed)
        : m_document(document), m_layer(changed), m_kept(settings_of_reference(changed))
    {
    }

    void Swap(bool, Rect& changed) override
    {
        const ReferenceSettings now = settings_of_reference(m_layer);
        const Rect before = m_layer.bounds;
        Use(m_kept);
        rerender_reference_layer(m_document, m_layer);
        m_kept = now;
        MacUnionRect(&before, &m_layer.bounds, &changed);
    }

private:
    void Use(const ReferenceSettings& settings)
    {
        m_layer.transform = settings.transform;
        m_layer.retain_mask = settings.retain_mask;
        m_layer.interpolation = settings.interpolation;
    }

    canvas& m_document;
    layer& m_layer;
    ReferenceSettings m_kept;
};

// Of the current layer, with what floats on it. False: it cannot become one, or the painter keeps it as it is.
bool make_plain_image(canvas& document)
{
    const auto current = [&] { return as_painted_layer(document.current_layer); };
    if (refuse_locked_layer(current()))
        return false;
    while (current() && !list_is_empty(&current()->members))
        if (!drop_layer(&document, static_cast<cruiser*>(current()->members.prev), false))
            return false;
    if (!current() || is_reference_layer(*current()))
        return false;
    return confirm_commit_dynamic_layer(current());
}

// Takes away what a channel does not select.
void mask_by_channel(const mask_channel& mask, const layer& look)
{
    const int width = rect_width(look.bounds);
    std::vector<uint32_t> row(static_cast<size_t>(width));
    std::vector<uint8_t> values(row.size());
    for (int v = 0; v < rect_height(look.bounds); ++v) {
        channel_get_mask_packed(&mask, v, 0, width, values.data());
        look.pixels->pb_get(v - look.origin_v, -look.origin_h, width, row.data());
        for (size_t i = 0; i < row.size(); ++i) {
            const uint32_t unselected = mask.view_masked ? values[i] : 255 - values[i];
            row[i] = (row[i] & 0xFFFFFF) | std::max(row[i] >> 24, unselected) << 24;
        }
        look.pixels->pb_put(v - look.origin_v, -look.origin_h, width, row.data());
    }
}

// On top, as one undo step. False: there is no memory.
bool place_pixels(canvas& document, OwnedCruiser<layer> pixels, TNxStringUTF8 name, Placement where,
                  const TNxStringUTF8& path)
{
    constexpr int longest_name = 32;
    if (pixels) {
        where.height = int16_t(rect_height(pixels->bounds));
        where.width = int16_t(rect_width(pixels->bounds));
    }
    layer* const made = pixels ? new_reference_layer(document, pixels.get(), where) : nullptr;
    if (!made) {
        show_alert_message(message_out_of_memory);
        return false;
    }
    if (name.Length() > longest_name)
        name.SetLength(longest_name);
    made->name = name;
    {
        const ScriptRecordingPause pause;
        DocumentChange change(document);
        prepare_undo_layers(int16_t(place_opcode), &document);
        clear_current_layer(&document, false);
        put_layer(*made, top_of(document));
        undo_entry_add_object(made);
        select_layer(&document, made);
        note_layer_changed(&document, made);
        change.IsDrawn();
        change.Finish();
        new_tool(ToolKind::LayerAdjuster);
    }
    record_place(path, where);
    return true;
}

OwnedCruiser<layer> clear_pixels(int height, int width)
{
    OwnedCruiser<layer> made(new_layer(height, width, clear_pixel));
    if (made)
        made->bounds = made->Whole();
    return made;
}

} // namespace

layer* look_of_document(canvas& document)
{
    if (document.IsHidden()) {
        std::vector<cruiser*> shown;
        for (cruiser& item : list_members<cruiser>(document.members))
            if (!item.IsHidden())
                shown.push_back(&item);
        if (layer* const made = flatten_to_layer(document, shown)) {
            make_plain_paint(*made);
            made->bounds = document.bounds;
            return made;
        }
    }
    layer* const made = new_layer(document.height, document.width, clear_pixel);
    if (!made)
        return nullptr;
    made->bounds = document.Whole();
    std::vector<uint32_t> row(static_cast<size_t>(document.width));
    reset_impasto_row_cache();
    for (int v = 0; v < document.height; ++v) {
        composite_row(&document, v, 0, document.width, row.data());
        set_transparency_bytes(row.data(), 0, document.width);
        made->pixels->pb_put(v, 0, document.width, row.data());
    }
    return made;
}

std::optional<transform_quad> reference_frame(const cruiser& object)
{
    if (object.type != CruiserType::Image || !is_reference_layer(static_cast<const layer&>(object)))
        return {};
    const auto& reference = static_cast<const layer&>(object);
    const picture* const source = source_of_reference(reference);
    return source ? std::optional(frame_of(*source, reference.transform)) : std::nullopt;
}

ReferenceSettings settings_of_reference(const layer& object)
{
    return {object.transform, object.retain_mask, object.interpolation};
}

bool rerender_reference_layer(canvas& document, layer& object)
{
    const picture* const source = source_of_reference(object);
    if (!source)
        return false;
    const transform_quad frame = frame_of(*source, object.transform);
    const Rect bounds = quad_bounds(frame);
    OwnedCruiser<layer> fresh(has_possible_size(frame) ? new_layer_for_rect(&document, bounds, clear_pixel) : nullptr);
    if (!fresh || (database_ref_is_valid(source->depth_plane) && !ensure_impasto_depth_database(fresh.get()))) {
        SysBeep(1);
        return false;
    }
    const BusyCursor busy;
    render_reference_layer(object, frame, *fresh, bounds, 1);
    exchange_pixels(object, *fresh);
    object.bounds = bounds;
    object.extendable = true;
    update_reference_outline(object, frame);
    drop_masked_copy(object);
    sync_layer_mask_geometry(&object, document.bounds, false);
    return true;
}

ReferencePreview::ReferencePreview(canvas& document, layer& object)
    : m_document(document),
      m_object(object),
      m_before(object.transform),
      m_bounds(object.bounds),
      m_mask(object.layer_mask)
{
    object.mask_fit_suspended = true;
}

ReferencePreview::~ReferencePreview()
{
    if (m_object.layer_mask != m_mask)
        free_layer_mask(&m_object);
    m_object.layer_mask = m_mask;
    m_object.mask_fit_suspended = false;
    m_object.transform = m_before;
    m_object.bounds = m_bounds;
    drop_masked_copy(m_object);
}

// Without memory it stays where it was.
void ReferencePreview::PullMask()
{
    if (!m_mask)
        return;
    if (m_object.layer_mask != m_mask)
        free_layer_mask(&m_object);
    m_object.layer_mask = nullptr;
    const transform_quad way = way_between(m_document, m_before, m_object.transform);
    if (!give_pulled_mask(m_document, *m_mask, way, m_object.bounds, m_object)) {
        free_layer_mask(&m_object);
        m_object.layer_mask = m_mask;
    }
}

void ReferencePreview::Show(const layer_transform& transform)
{
    const picture& source = *source_of_reference(m_object);
    const transform_quad frame = frame_of(source, transform);
    const Rect before = common_rect(m_object.bounds, m_document.bounds);
    const Rect after = common_rect(quad_bounds(frame), m_document.bounds);
    m_object.transform = transform;
    m_object.bounds = is_empty_rect(after) ? Rect{} : after;
    PullMask();
    const Rect changed = is_empty_rect(after) ? before : is_empty_rect(before) ? after : united_rects(before, after);
    if (is_empty_rect(changed))
        return;
    render_reference_layer(m_object, frame, m_object, changed, view_zoom_out_factor(m_document.view));
    canvas_render_rect(&m_document, &changed);
}

void set_reference(canvas& document, layer& object, const ReferenceSettings& settings, int16_t undo_name)
{
    const ReferenceSettings before = settings_of_reference(object);
    DocumentChange change(document);
    prepare_undo_layers(undo_name, &document);
    undo_entry_add_change(std::make_unique<ReferenceChange>(document, object));
    note_layer_changed(&document, &object);
    const auto use = [&object](const ReferenceSettings& wanted) {
        object.transform = wanted.transform;
        object.retain_mask = wanted.retain_mask;
        object.interpolation = wanted.interpolation;
    };
    use(settings);
    sync_layer_mask_geometry(&object, document.bounds, false);
    const bool done = [&] {
        const MaskPutAside aside(object);
        return rerender_reference_layer(document, object);
    }();
    if (!done) { // too large, or no memory: what a drag showed goes, too
        note_layer_changed(&document, &object);
        use(before);
        rerender_reference_layer(document, object);
        return;
    }
    if (object.layer_mask && settings.transform != before.transform && !pull_mask(document, object, before.transform)) {
        show_alert_message(message_out_of_memory);
        return;
    }
    object.masking_on = true;
    note_layer_changed(&document, &object);
    change.IsDrawn();
    change.Finish();
    record_set_transform(settings);
}

void apply_transform_to_current_layer(canvas& document, const ReferenceSettings& settings)
{
    cruiser* const current = document.current_layer;
    if (current && reference_frame(*current))
        set_reference(document, static_cast<layer&>(*current), settings, set_transform_name);
}

// Shows a layer of the document, with all that belongs to it, and lies around its paint. Null: there is no memory.
static layer* reference_to(canvas& document, layer& source)
{
    const bool has_room = has_room_all_over(document, source);
    undo_entry_save_layer_state(&source);
    layer_content_bounds(&source, false);
    const TNxPoint corner = {source.bounds.left * 65536, source.bounds.top * 65536};
    layer* const made = new_reference_layer(document, &source, {transform_at(corner, corner), source.masking_on});
    if (!made)
        return nullptr;
    set_source_had_room(*made, has_room);
    made->name = source.name;
    made->composite_method = source.composite_method;
    made->depth_method = source.depth_method;
    made->opacity = source.opacity;
    made->flags |= source.flags & (cruiser_flag::hidden | cruiser_flag::locked | cruiser_flag::clone_source);
    copy_link(source, *made);
    copy_layer_mask(&source, made, document.bounds);
    return made;
}

void free_transform_current_layer()
{
    canvas* const document = current_document();
    if (!document || !make_plain_image(*document))
        return;
    auto& source = static_cast<layer&>(*document->current_layer);
    dry_wet_paint(*document, source);
    {
        const ScriptRecordingPause pause;
        DocumentChange change(*document);
        prepare_undo_layers(free_transform_name, document);
        layer* const made = reference_to(*document, source);
        if (!made) {
            show_alert_message(message_out_of_memory);
            return;
        }
        put_in_place_of(*document, source, *made);
        change.IsDrawn();
        change.Finish();
        new_tool(ToolKind::LayerAdjuster);
    }
    record_script_opcode(free_transform_opcode);
}

void commit_reference_layer(cruiser* object)
{
    if (!object || !reference_frame(*object) || refuse_locked_layer(object))
        return;
    bool done = false;
    {
        const ScriptRecordingPause pause;
        done = commit_dynamic_layer(object);
    }
    if (done)
        record_script_opcode(commit_opcode);
}

bool place_image_reference(canvas& document, canvas* source, const Placement& where, const TNxStringUTF8& path)
{
    const TNxStringUTF8 name = source->file_name;
    const BusyCursor busy;
    OwnedCruiser<layer> pixels(look_of_document(*source));
    if (pixels && where.retain_mask && !list_is_empty(&source->mask_channels))
        mask_by_channel(*static_cast<const mask_channel*>(source->mask_channels.next), *pixels);
    release_cruiser(source);
    return place_pixels(document, std::move(pixels), name, where, path);
}

void place_file_by_path(canvas& document, const TNxStringUTF8& path, const Placement& where)
{
    DocumentOpening request;
    request.path = path;
    request.reading.place_in = &document;
    request.reading.report = false;
    request.add_recent = false;
    request.contents = brought_file(path.GetUTF8());
    if (canvas* const source = open_document_dialog(request)) {
        place_image_reference(document, source, where, path);
        return;
    }
    note_missing_layer(path.GetUTF8());
    const std::wstring name = to_wide(to_path(path.GetWide()).filename());
    place_pixels(document,
                 clear_pixels(std::clamp<int>(where.height, 1, max_picture_side),
                              std::clamp<int>(where.width, 1, max_picture_side)),
                 name, where, path);
}
