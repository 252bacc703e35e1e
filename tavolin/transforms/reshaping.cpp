#include "tavolin/transforms/reshaping.h"

#include "bristlon/shared/fixed_math.h"
#include "bristlon/wet/digital_wet.h"
#include "riplib/picture_database.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/base/toolbox/user_abort.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/fitted_bounds.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/hidden_layers.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/picture_databases.h"
#include "tavolin/document/pixels/quad_mapping.h"
#include "tavolin/document/pixels/transform_quad.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/reshaped_parts.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/layers/layer_conversion.h"
#include "tavolin/layers/layer_copies.h"
#include "tavolin/layers/layer_rows.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/layers/plugin_layers.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/shapes/outline_state.h"
#include "tavolin/transforms/reshaped_guides.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/recorded_group.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/drawn_layers.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <optional>
#include <vector>

namespace
{

Rect extent_of(const picture& object)
{
    return moved_rect(object.Whole(), object.origin_h, object.origin_v);
}

// --- Masks and channels

// Of a mask beside the content only what moves along with it is known.
bool reshape_layer_mask(const canvas& document, const layer_mask_channel& mask, const transform_quad& quad, cruiser& to)
{
    free_layer_mask(&to);
    return has_parallel_sides(quad)
               ? give_pulled_mask(document, mask, quad, united_rects(document.bounds, to.bounds), to)
               : give_reshaped_mask(document, mask, quad, to);
}

bool reshape_channels(const layer& source, const transform_quad& quad, layer& made)
{
    for (const mask_channel& channel : list_members<mask_channel>(source.mask_channels)) {
        auto copy = std::make_unique<mask_channel>(channel);
        copy->next = copy->prev = nullptr;
        copy->database = {};
        const uint8_t unselected = channel.view_masked ? 255 : 0;
        if (!new_database_ref(copy->database, &made, (made.width + 3) / 4, made.height, unselected * 0x01010101u) ||
            !reshape_channel_values(channel.database, {source.origin_v, source.origin_h}, quad, unselected,
                                    copy->database, extent_of(made)))
            return false;
        list_append(&made.mask_channels, copy.release());
    }
    return true;
}

// What floats on a layer comes along.
bool reshape_floaters(canvas& document, const layer& source, const transform_quad& quad, layer& made)
{
    for (cruiser& floater : list_members<cruiser>(source.members)) {
        if (floater.type != CruiserType::Image || !has_parallel_sides(quad))
            return false;
        layer* const copy = reshaped_layer(document, static_cast<layer&>(floater), quad_of_rect(quad, floater.bounds));
        if (!copy)
            return false;
        copy->selected = floater.selected;
        put_layer(*copy, top_of(made));
    }
    return true;
}

int place_in(const layer& holder, const cruiser* floater)
{
    int place = 0;
    for (const cruiser& member : list_members<cruiser>(holder.members)) {
        if (&member == floater)
            return place;
        ++place;
    }
    return -1;
}

cruiser* floater_at(const layer& holder, int place)
{
    for (cruiser& member : list_members<cruiser>(holder.members))
        if (place-- == 0)
            return &member;
    return nullptr;
}

bool reshape_layer(canvas& document, layer& old, const QuadOfBounds& shape, const QuadResamplingOptions& options)
{
    const transform_quad quad = shape(old.bounds);
    const int current_floater = place_in(old, document.current_layer);
    const bool has_room = old.bounds != painted_bounds(document, old); // which is reshaped, too
    layer* const made = reshaped_layer(document, old, quad, options);
    if (!made)
        return false;
    put_in_place_of(document, old, *made);
    if (has_room)
        extend_layer(*made, within_picture_size(quad_bounds(quad)));
    if (current_floater >= 0)
        set_current_layer(&document, floater_at(*made, current_floater));
    return true;
}

// Outlines move with the pixels that they would have.
void reshape_outline(canvas& document, cruiser& item, const transform_quad& quad)
{
    auto& drawn = static_cast<shape&>(item);
    const Rect& from = quad.start;
    const QuadMapping mapping(quad);
    const auto place = [&](TNxPoint point) {
        if (quad.projected) {
            const quad_point moved = mapping.Map(in_pixels(point));
            return TNxPoint{nearest_fixed(moved.x), nearest_fixed(moved.y)};
        }
        const quad_point pixel = in_pixels(point);
        const double across = (pixel.x - from.left) / std::max(1, rect_width(from));
        const double down = (pixel.y - from.top) / std::max(1, rect_height(from));
        const quad_point top = quad_point_lerp(quad.corners[0], quad.corners[1], across);
        const quad_point bottom = quad_point_lerp(quad.corners[3], quad.corners[2], across);
        const quad_point moved = quad_point_lerp(top, bottom, down);
        return TNxPoint{nearest_fixed(moved.x), nearest_fixed(moved.y)};
    };
    undo_entry_save_shape_outline(drawn);
    note_layer_changed(&document, &drawn);
    change_shape_points(drawn, place);
    note_layer_changed(&document, &drawn);
}

// Of a pattern that is turned by quarters or mirrored. Nothing: it is turned otherwise, and doesn't fit together.
std::optional<TileLayout> turned_tiles(const canvas& document, const transform_quad& quad)
{
    if (document.wrap_kind == WrapKind::Plain || !has_upright_sides(quad))
        return {};
    const quad_point across = quad.corners[1] - quad.corners[0], down = quad.corners[3] - quad.corners[0];
    const bool is_quarter = std::abs(down.x) > std::abs(down.y);
    const bool is_mirrored = across.x * down.y - across.y * down.x < 0;
    const bool had_rows = document.wrap_kind == WrapKind::ShiftedRows;
    const int side = had_rows ? document.width : document.height, shift = document.wrap_shift;
    return TileLayout{had_rows != is_quarter ? WrapKind::ShiftedRows : WrapKind::ShiftedColumns,
                      int16_t(is_quarter != is_mirrored ? wrapped(-shift, side) : shift)};
}

struct Plane {
    picture_database PictureRecord::*database;
    PlaneKind kind;
};
constexpr Plane extra_planes[] = {{&PictureRecord::depth_plane, PlaneKind::Relief},
                                  {&PictureRecord::digital_wet_plane, PlaneKind::WetPaint}};

} // namespace

// Moved by less than a pixel, so that quarter turns of any size meet the pixels.
transform_quad turned_quad(const Rect& rect, double angle, quad_point centre)
{
    transform_quad quad = quad_init_from_rect(rect);
    for (quad_point& corner : quad.corners)
        corner = quad_point_turned(corner, centre, angle);
    const auto [left, right] = std::ranges::minmax(quad.corners, {}, &quad_point::x);
    const auto [top, bottom] = std::ranges::minmax(quad.corners, {}, &quad_point::y);
    const auto to_pixel = [](double from, double to) {
        const double length = std::round(to - from), middle = (from + to) / 2;
        return std::floor(middle - length / 2 + 0.5) + length / 2 - middle;
    };
    const quad_point by = {to_pixel(left.x, right.x), to_pixel(top.y, bottom.y)};
    for (quad_point& corner : quad.corners)
        corner = corner + by;
    return quad;
}

transform_quad scaled_quad(const Rect& rect, double horizontal, double vertical, quad_point centre)
{
    const auto scaled = [](double from, int length, double factor, double middle) {
        const double size = std::max(1.0, std::floor(length * factor + 0.5));
        const double moved_middle = middle + (from + length / 2.0 - middle) * factor;
        return std::pair(std::floor(moved_middle - size / 2 + 0.5), size);
    };
    const auto [left, width] = scaled(rect.left, rect_width(rect), horizontal, centre.x);
    const auto [top, height] = scaled(rect.top, rect_height(rect), vertical, centre.y);
    transform_quad quad = quad_init_from_rect(rect);
    quad.corners = {{{left, top}, {left + width, top}, {left + width, top + height}, {left, top + height}}};
    return quad;
}

transform_quad mirrored_quad(const Rect& rect, bool horizontal)
{
    transform_quad quad = quad_init_from_rect(rect);
    auto& [top_left, top_right, bottom_right, bottom_left] = quad.corners;
    std::swap(top_left, horizontal ? top_right : bottom_left);
    std::swap(bottom_right, horizontal ? bottom_left : top_right);
    return quad;
}

layer* reshaped_layer(canvas& document, layer& source, const transform_quad& quad, const QuadResamplingOptions& options)
{
    return reshaped_layer(document, source, quad, within_picture_size(quad_bounds(quad)), options);
}

layer* reshaped_layer(canvas& document, layer& source, const transform_quad& quad, const Rect& bounds,
                      const QuadResamplingOptions& options)
{
    OwnedCruiser<layer> made(static_cast<layer*>(copy_layer_to_new_layer(&source, &bounds)));
    if (!made)
        return nullptr;
    made->bounds = bounds;
    made->flags = source.flags;
    const Point from_corner = {int16_t(quad.start.top - source.origin_v), int16_t(quad.start.left - source.origin_h)};
    const Point to_origin = {made->origin_v, made->origin_h};
    const auto reshape = [&](const picture_database& from, const picture_database& to, PlaneKind kind,
                             const QuadResamplingOptions& how) {
        return resample_quad(quad, {kind, from, from_corner, to, to_origin, to->GetConstValue(), true}, bounds, how);
    };
    if (!reshape(source.pixels, made->pixels, PlaneKind::Layer, options))
        return nullptr;
    for (const Plane& plane : extra_planes)
        if (database_ref_is_valid(source.*plane.database) && database_ref_is_valid((*made).*plane.database))
            reshape(source.*plane.database, (*made).*plane.database, plane.kind, {});
    if (made->digital_wet)
        made->digital_wet->SetWetRect(made.get());
    if ((source.layer_mask && !reshape_layer_mask(document, *source.layer_mask, quad, *made)) ||
        !reshape_channels(source, quad, *made) || !reshape_floaters(document, source, quad, *made))
        return nullptr;
    frisket_list_dispose(made->friskets);
    frisket_list_copy(made->friskets, source.friskets);
    reshape_outlines(made->friskets, quad, {source.origin_v, source.origin_h}, to_origin);
    reshape_notes(made->annotations, quad, to_origin, to_origin);
    fit_new_layer(document, *made);
    return made.release();
}

bool reshape_layers(canvas& document, const std::vector<cruiser*>& layers, const QuadOfBounds& shape,
                    const QuadResamplingOptions& options)
{
    for (cruiser* const item : layers) {
        if (item->type == CruiserType::Group) {
            auto& group = static_cast<cruiser_group&>(*item);
            std::vector<cruiser*> members;
            for (cruiser& member : list_members<cruiser>(group.members))
                members.push_back(&member);
            undo_entry_add_group_refresh(&group);
            const bool done = reshape_layers(document, members, shape, options);
            update_group_bounds(group);
            if (!done)
                return false;
        } else if (item->type == CruiserType::Shape) {
            const transform_quad quad = shape(item->bounds);
            sync_layer_mask_geometry(item, document.bounds, false);
            const layer_mask_channel* const mask = item->layer_mask;
            if (mask) // the step keeps it
                undo_entry_take_layer_mask(item);
            reshape_outline(document, *item, quad);
            if (mask && !reshape_layer_mask(document, *mask, quad, *item))
                return false;
        } else if (item->type == CruiserType::Image &&
                   !reshape_layer(document, static_cast<layer&>(*item), shape, options))
            return false;
    }
    return true;
}

bool is_reshaped_as_it_is(const cruiser& item)
{
    return item.type == CruiserType::Shape && !item.layer_mask;
}

namespace
{

// The current one first, which alone is recorded: played again, they follow each other as they did.
bool commit_dynamic_ones(const canvas& document, std::vector<cruiser*> layers)
{
    std::erase_if(layers, [](const cruiser* item) {
        return is_reshaped_as_it_is(*item) ||
               (item->type == CruiserType::Image && !is_reference_layer(static_cast<const layer&>(*item)));
    });
    std::ranges::stable_partition(layers, [&](const cruiser* item) { return item != document.current_layer; });
    return layers.empty() || (confirm_commit_dynamic_layer(layers.back()) &&
                              std::all_of(layers.rbegin() + 1, layers.rend(), commit_dynamic_layer));
}

} // namespace

bool commit_dynamic_layers(canvas& document)
{
    std::vector<cruiser*> layers;
    for_each_layer_in(document, [&](cruiser& item) { layers.push_back(&item); });
    return commit_dynamic_ones(document, std::move(layers));
}

bool commit_placed_layers(canvas& document)
{
    std::vector<cruiser*> layers;
    for_each_layer_in(document, [&](cruiser& item) {
        if (item.type == CruiserType::PlugIn || item.type == CruiserType::Image)
            layers.push_back(&item);
    });
    return commit_dynamic_ones(document, std::move(layers));
}

bool commit_selected_dynamic_layers(canvas& document)
{
    std::vector<cruiser*> layers;
    for (cruiser* const item : selected_layer_rows(document)) {
        if (layer_is_locked(*item))
            continue;
        if (item->type == CruiserType::Group)
            for_each_layer_in(static_cast<cruiser_group&>(*item), [&](cruiser& member) { layers.push_back(&member); });
        else
            layers.push_back(item);
    }
    return commit_dynamic_ones(document, std::move(layers));
}

bool tell_unchanged(bool is_so)
{
    const bool told = is_so && !is_script_playing();
    if (told)
        message_box_by_key("Nothing Changed");
    return told;
}

bool reshape_canvas(canvas& document, const transform_quad& quad, const Rect& area,
                    const QuadResamplingOptions& options)
{
    // The step takes the databases that are read here.
    const picture_database pixels = document.pixels;
    std::vector<picture_database> extra;
    struct Channel {
        picture_database database;
        uint8_t beyond;
    };
    std::vector<Channel> channels;
    for (const Plane& plane : extra_planes)
        extra.push_back(document.*plane.database);
    for (const mask_channel& channel : list_members<mask_channel>(document.mask_channels))
        channels.push_back({channel.database, channel_value_beyond(document, channel)});
    undo_entry_take_canvas(&document, area, turned_tiles(document, quad));

    const Rect covered = moved_rect(document.bounds, area.left, area.top);
    const Point to_origin = {area.top, area.left};
    const uint32_t paper = 0xFF000000 | document.paper_color;
    if (!resample_quad(quad, {PlaneKind::Document, pixels, {}, document.pixels, to_origin, paper}, covered, options))
        return false;
    for (size_t i = 0; i < extra.size(); ++i)
        if (database_ref_is_valid(extra[i]) && database_ref_is_valid(document.*extra_planes[i].database))
            resample_quad(quad,
                          {extra_planes[i].kind,
                           extra[i],
                           {},
                           document.*extra_planes[i].database,
                           to_origin,
                           extra[i]->GetConstValue()},
                          covered);
    if (document.digital_wet)
        document.digital_wet->SetWetRect(&document);
    for (size_t i = 0; const mask_channel& channel : list_members<mask_channel>(document.mask_channels)) {
        const auto& [database, beyond] = channels[i++];
        if (!reshape_channel_values(database, {}, quad, beyond, channel.database, covered))
            return false;
    }
    transform_quad places = quad;
    for (quad_point& corner : places.corners)
        corner = corner - quad_point{double(area.left), double(area.top)};
    reshape_what_lies_on(document, places);
    return true;
}

namespace
{

std::vector<layer*> selected_painted_layers(canvas& document)
{
    std::vector<layer*> found;
    const auto add = [&found](cruiser& item) {
        if (is_painted_layer(item))
            found.push_back(static_cast<layer*>(&item));
    };
    for (cruiser* const item : selected_layer_rows(document))
        if (item->type == CruiserType::Group)
            for_each_layer_in(static_cast<cruiser_group&>(*item), add);
        else
            add(*item);
    return found;
}

void update_selected_groups(canvas& document)
{
    for (cruiser* const item : selected_layer_rows(document))
        if (item->type == CruiserType::Group)
            update_group_bounds(static_cast<cruiser_group&>(*item));
}

} // namespace

bool has_room_all_over(const canvas& document, layer& object)
{
    return rect_width(object.bounds) >= document.width && rect_height(object.bounds) >= document.height &&
           object.bounds != painted_bounds(document, object);
}

FittedToPaint::FittedToPaint(canvas& document) : m_document(document)
{
    for (layer* const object : selected_painted_layers(document)) {
        m_have_room_all_over.push_back(has_room_all_over(document, *object));
        undo_entry_save_layer_state(object);
        layer_content_bounds(object, false);
    }
    update_selected_groups(document);
}

void FittedToPaint::Finish()
{
    auto has_room = m_have_room_all_over.begin();
    for (layer* const object : selected_painted_layers(m_document))
        if (*has_room++)
            extend_layer(*object, m_document.bounds);
    update_selected_groups(m_document);
}

static std::vector<cruiser*> selected_references(canvas& document)
{
    std::vector<cruiser*> found;
    for (layer* const object : selected_painted_layers(document))
        if (is_reference_layer(*object) && !layer_is_locked(*object))
            found.push_back(object);
    return found;
}

bool reshape_selected_layers(canvas& document, int16_t name, int16_t title, const std::function<QuadOfBounds()>& plan)
{
    std::vector<cruiser*> selected = selected_layer_rows(document);
    if (!leave_out_locked_layers(selected))
        return false;
    const BusyCursor busy;
    const ScriptRecordingPause pause;
    // Placed pictures would go on to show their source as it was: they become plain layers, in the same step.
    const std::vector<cruiser*> placed = selected_references(document);
    std::optional<RecordedUndoGroup> one_step;
    if (!placed.empty())
        one_step.emplace(document, name);
    DocumentChange change(document);
    if (!commit_dynamic_ones(document, placed))
        return false;
    selected = selected_layer_rows(document);
    leave_out_locked_layers(selected);
    prepare_undo_layers(name, &document);
    FittedToPaint fitted(document);
    const QuadOfBounds shape = plan();
    if (!shape)
        return false;
    {
        ReshapingProgress progress(title, int(selected.size()));
        if (!reshape_layers(document, selected, shape, progress.Options()))
            return false;
    }
    fitted.Finish();
    change.Finish();
    remind_of_hidden_layer(*document.current_layer);
    return true;
}

ReshapingProgress::ReshapingProgress(int16_t title_item, int pictures) : m_pictures(std::max(pictures, 1))
{
    TNxStringUTF8 title;
    get_ind_string_utf8(title, 1, title_item);
    clear_user_abort();
    progress_begin(title.GetUTF8());
}

ReshapingProgress::~ReshapingProgress()
{
    progress_end();
    clear_user_abort();
}

// A share that falls back belongs to the next picture.
QuadResamplingOptions ReshapingProgress::Options()
{
    return {.step = 1, .progress = [this](float share) {
                if (share <= m_last)
                    m_begun = std::min(m_begun + 1, m_pictures - 1);
                m_last = share;
                m_stopped = m_stopped || progress_update((float(m_begun) + share) / float(m_pictures), true);
                return m_stopped;
            }};
}
