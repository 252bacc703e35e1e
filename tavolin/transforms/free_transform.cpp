#include "tavolin/transforms/free_transform.h"

#include "riplib/picture_database.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/relief_weight.h"
#include "tavolin/document/compositing/view_rendering.h"
#include "tavolin/document/fitted_bounds.h"
#include "tavolin/document/hidden_layers.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/picture_databases.h"
#include "tavolin/document/picture_queries.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/reshaped_parts.h"
#include "tavolin/document/selection.h"
#include "tavolin/layers/layer_conversion.h"
#include "tavolin/layers/layer_flattening.h"
#include "tavolin/layers/pattern_rolls.h"
#include "tavolin/layers/wet/impasto.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/selection/erasing.h"
#include "tavolin/transforms/reshaping.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/selections.h"

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

namespace
{

picture& current_target(canvas& document)
{
    return document.current_layer ? static_cast<picture&>(*document.current_layer) : document;
}

// Where it shows what the pattern shows, and more.
Rect part_in_tile(const canvas& document, const layer& object)
{
    const Rect tile = moved_rect(document.Whole(), -object.origin_h, -object.origin_v);
    return moved_rect(content_area(object, tile).value_or(tile), object.origin_h, object.origin_v);
}

Rect area_to_transform(canvas& document, picture& target, bool of_tile)
{
    bool is_rect = false;
    if (picture_has_selection(&document, &is_rect))
        return common_rect(is_rect ? document.op_rect : document.mask_bounds, document.bounds);
    if (&target == &document)
        return document.Whole();
    auto& object = static_cast<layer&>(target);
    sync_layer_mask_geometry(&object, document.bounds, false);
    if (of_tile)
        return part_in_tile(document, object);
    return has_content_bounds(object) ? fitted_bounds(object, document) : object.bounds; // which stay, for Undo
}

// What the selection leaves of a depth.
uint32_t selected_depth(uint32_t depth, uint32_t flat, uint32_t unselected)
{
    const int height = int(depth & 0xFFFF), base = int(flat & 0xFFFF);
    return (depth & 0xFFFF0000) | uint32_t(height + (base - height) * int(unselected) / 255);
}

bool is_upright(const transform_quad& quad)
{
    const auto& [top_left, top_right, bottom_right, bottom_left] = quad.corners;
    return top_left.y == top_right.y && top_right.x == bottom_right.x && bottom_right.y == bottom_left.y &&
           bottom_left.x == top_left.x;
}

} // namespace

FreeTransform::FreeTransform(canvas& document, bool keeps_source, bool of_tile)
    : m_document(document),
      m_target(current_target(document)),
      m_keeps_source(keeps_source),
      m_has_selection(picture_has_selection(&document)),
      m_of_tile(of_tile && document.wrap_on),
      m_repeats(m_of_tile && &m_target != &document && repeats_beyond_tile(document, static_cast<layer&>(m_target))),
      m_area(area_to_transform(document, m_target, m_repeats))
{
}

FreeTransform::~FreeTransform()
{
    Hide();
}

void FreeTransform::KeepSource(bool keep)
{
    Hide(); // what was taken out goes back first
    m_keeps_source = keep;
}

bool FreeTransform::IsWholeLayer() const
{
    return &m_target != &m_document && !m_has_selection && !m_keeps_source;
}

// --- What is pulled

void FreeTransform::CopyColours(int row, std::vector<uint32_t>& colours, std::vector<uint32_t>& selection) const
{
    const int count = rect_width(m_area);
    const bool is_layer = &m_target != &m_document;
    m_target.pixels->pb_get(row - m_target.origin_v, m_area.left - m_target.origin_h, count, colours.data());
    m_saved_colours->pb_put(row - m_area.top, 0, count, colours.data());
    if (m_has_selection) {
        m_document.pixels->pb_get(row, m_area.left, count, selection.data());
        for (int i = 0; i < count; ++i) {
            const uint32_t unselected = selection[size_t(i)] & 0xFF000000, colour = colours[size_t(i)];
            const uint32_t clear = is_layer ? std::max(colour & 0xFF000000, unselected) : unselected;
            colours[size_t(i)] = (colour & 0xFFFFFF) | clear;
        }
    } else if (!is_layer) {
        for (uint32_t& colour : colours)
            colour &= 0xFFFFFF;
    } else if (const layer_mask_channel* const mask = m_target.layer_mask; mask && mask->mask_enabled) {
        std::vector<uint8_t> values(colours.size()); // the mask comes along
        read_layer_mask_block(*mask, {int16_t(row), m_area.left, int16_t(row + 1), m_area.right}, values.data());
        for (size_t i = 0; i < colours.size(); ++i)
            colours[i] = (colours[i] & 0xFFFFFF) | (255 - (255 - (colours[i] >> 24)) * values[i] / 255) << 24;
    }
    m_colours->pb_put(row - m_area.top, 0, count, colours.data());
}

void FreeTransform::CopyRelief(int row, std::vector<uint32_t>& relief, std::vector<uint32_t>& selection) const
{
    const int count = rect_width(m_area);
    m_target.depth_plane->pb_get(row - m_target.origin_v, m_area.left - m_target.origin_h, count, relief.data());
    m_saved_relief->pb_put(row - m_area.top, 0, count, relief.data());
    if (m_has_selection) {
        const uint32_t flat = m_target.depth_plane->GetConstValue();
        m_document.pixels->pb_get(row, m_area.left, count, selection.data());
        for (int i = 0; i < count; ++i)
            relief[size_t(i)] = selected_depth(relief[size_t(i)], flat, selection[size_t(i)] >> 24);
    }
    m_relief->pb_put(row - m_area.top, 0, count, relief.data());
}

bool FreeTransform::CopyPlanes()
{
    const int width = rect_width(m_area), height = rect_height(m_area);
    const bool has_relief = database_ref_is_valid(m_target.depth_plane);
    if (width < 1 || height < 1 || !new_database_ref(m_colours, nullptr, width, height, clear_pixel) ||
        !new_database_ref(m_saved_colours, nullptr, width, height, clear_pixel))
        return false;
    if (has_relief && (!new_database_ref_like(m_relief, nullptr, width, height, m_target.depth_plane) ||
                       !new_database_ref_like(m_saved_relief, nullptr, width, height, m_target.depth_plane)))
        return false;
    std::vector<uint32_t> words(static_cast<size_t>(width)), selection(words.size());
    m_row.resize(words.size());
    for (int row = m_area.top; row < m_area.bottom; ++row) {
        CopyColours(row, words, selection);
        if (has_relief)
            CopyRelief(row, words, selection);
    }
    return true;
}

void FreeTransform::EraseSource(picture& target) const
{
    const uint32_t left_behind = &target == &m_document ? m_document.paper_color & 0xFFFFFF : clear_pixel;
    erase_selected_area(m_document, target, moved_rect(m_area, -target.origin_h, -target.origin_v), left_behind,
                        m_has_selection ? ErasedPart::Selected : ErasedPart::WholeRectangle);
}

void FreeTransform::PutBack()
{
    const int width = rect_width(m_area);
    const auto put = [&](const picture_database& saved, const picture_database& target) {
        const int left = m_area.left - m_target.origin_h;
        for (int row = m_area.top; row < m_area.bottom; ++row) {
            saved->pb_get(row - m_area.top, 0, width, m_row.data());
            target->pb_put(row - m_target.origin_v, left, width, m_row.data());
        }
    };
    put(m_saved_colours, m_target.pixels);
    if (database_ref_is_valid(m_saved_relief))
        put(m_saved_relief, m_target.depth_plane);
}

// --- Where it is pulled to

// An empty layer with room for an area, in no list yet.
layer* FreeTransform::NewPiece(const Rect& area) const
{
    OwnedCruiser<layer> piece(new_layer_for_rect(&m_document, area, clear_pixel));
    if (!piece || (database_ref_is_valid(m_relief) && !ensure_impasto_depth_database(piece.get())))
        return nullptr;
    piece->opacity = 0xFFFF;
    piece->depth_method = replacing_depth;
    piece->masking_on = true;
    return piece.release();
}

bool FreeTransform::Render(const transform_quad& quad, layer& piece, const Rect& area, int step) const
{
    const Point origin = {piece.origin_v, piece.origin_h};
    const bool is_new = &piece != m_shown;
    const QuadResamplingOptions options = {.step = step, .progress = {}};
    return resample_quad(quad, {PlaneKind::Layer, m_colours, {}, piece.pixels, origin, clear_pixel, is_new}, area,
                         options) &&
           (!database_ref_is_valid(m_relief) ||
            resample_quad(
                quad, {PlaneKind::Relief, m_relief, {}, piece.depth_plane, origin, m_relief->GetConstValue(), is_new},
                area, options));
}

// --- While the painter tries

bool FreeTransform::Lift()
{
    const BusyCursor busy;
    finish_undo_step(); // what changes now is for no step to keep
    OwnedCruiser<layer> piece(CopyPlanes() ? NewPiece(m_document.bounds) : nullptr);
    if (!piece)
        return false;
    if (&m_target != &m_document) {
        const auto& target = static_cast<const layer&>(m_target);
        piece->composite_method = target.composite_method;
        piece->depth_method = target.depth_method;
        piece->opacity = target.opacity;
        if (m_has_selection || m_keeps_source) {
            copy_layer_mask(&m_target, piece.get(), m_document.bounds);
            piece->mask_fit_suspended = true; // it stays in its place
        }
    }
    m_room = m_area;
    if (IsWholeLayer()) { // which may show more than its paint
        auto& target = static_cast<layer&>(m_target);
        piece->masking_on = target.masking_on;
        piece->masking_inverted = target.masking_inverted;
        m_room = std::exchange(target.bounds, {});
    }
    piece->bounds = {};
    piece->unlisted = true;
    m_shown = piece.release();
    put_layer(*m_shown, &m_target == &m_document ? bottom_of(m_document) : right_above(m_target));
    if (!m_keeps_source) {
        EraseSource(m_target);
        drop_masked_copy(m_target);
    }
    m_shown_area = m_room;
    return true;
}

Rect FreeTransform::Show(const transform_quad& quad)
{
    if (!m_shown && !Lift())
        return {};
    const Rect area = common_rect(quad_bounds(quad), m_document.bounds);
    const Rect before = common_rect(m_shown_area, m_document.bounds);
    const Rect changed = is_empty_rect(area) ? before : is_empty_rect(before) ? area : united_rects(area, before);
    Render(quad, *m_shown, changed, view_zoom_out_factor(m_document.view));
    m_shown->bounds = m_shown_area = is_empty_rect(area) ? Rect{} : area;
    return changed;
}

Rect FreeTransform::Hide()
{
    Rect changed = {};
    if (m_shown) {
        if (!m_keeps_source) {
            PutBack();
            drop_masked_copy(m_target);
        }
        if (IsWholeLayer())
            static_cast<layer&>(m_target).bounds = m_room;
        changed = is_empty_rect(m_shown_area) ? m_room : united_rects(m_room, m_shown_area);
        take_layer_out(*m_shown);
        release_cruiser(m_shown);
        m_shown = nullptr;
    }
    for (picture_database* database : {&m_colours, &m_relief, &m_saved_colours, &m_saved_relief})
        dispose_database_ref(*database);
    return changed;
}

// --- The result

// In a pattern, what lies beyond the tile comes in, too.
Rect FreeTransform::PulledTo(const transform_quad& quad) const
{
    return m_of_tile ? within_picture_size(quad_bounds(quad)) : common_rect(quad_bounds(quad), m_document.bounds);
}

void FreeTransform::MoveSelection(const transform_quad& quad) const
{
    const Rect pulled = PulledTo(quad), whole = m_document.Whole();
    OwnedCruiser<layer> moved(is_empty_rect(pulled) ? nullptr : new_layer_for_rect(&m_document, pulled, clear_pixel));
    if (moved)
        resample_quad(quad,
                      {PlaneKind::Document,
                       m_document.pixels,
                       {m_area.top, m_area.left},
                       moved->pixels,
                       {moved->origin_v, moved->origin_h},
                       clear_pixel},
                      pulled);
    if (!moved || (m_of_tile && !bring_into_tile(m_document, *moved, quad))) {
        clear_selection(&m_document);
        return;
    }
    const bool comes_in = common_rect(pulled, whole) != pulled;
    const Rect area = comes_in ? whole : pulled;
    clear_picture_friskets(&m_document);
    Rect cleared = whole;
    clear_selection_mask_rect(&m_document, cleared, false);
    std::vector<uint32_t> row(static_cast<size_t>(rect_width(area)));
    for (int v = area.top; v < area.bottom; ++v) {
        moved->pixels->pb_get(v - moved->origin_v, area.left - moved->origin_h, rect_width(area), row.data());
        m_document.pixels->pb_put_alpha(v, area.left, rect_width(area), row.data());
    }
    m_document.selection_is_rect = m_document.selection_is_rect && is_upright(quad) && !comes_in;
    if (m_document.selection_is_rect)
        m_document.op_rect = area;
    show_new_selection(&m_document);
}

bool FreeTransform::ApplyToWholeLayer(const transform_quad& quad) const
{
    OwnedCruiser<layer> made(reshaped_layer(m_document, static_cast<layer&>(m_target), quad));
    const bool was_in_tile = common_rect(m_area, m_document.Whole()) == m_area; // a larger picture would be cut off
    if (!made || (m_of_tile && was_in_tile && !m_target.layer_mask && !bring_into_tile(m_document, *made, quad)))
        return false;
    prepare_undo_layers(undo_name, &m_document);
    const bool has_room = has_room_all_over(m_document, static_cast<layer&>(m_target));
    layer& changed = *made.release();
    put_in_place_of(m_document, m_target, changed);
    if (has_room)
        extend_layer(changed, m_document.bounds);
    return true;
}

bool FreeTransform::ApplyToLayer(const transform_quad& quad) const
{
    auto& target = static_cast<layer&>(m_target);
    const Rect pulled = within_picture_size(quad_bounds(quad));
    OwnedCruiser<layer> piece(NewPiece(pulled));
    if (!piece || !Render(quad, *piece, pulled, 1) || (m_of_tile && !bring_into_tile(m_document, *piece, quad)))
        return false;
    const Rect kept = m_repeats ? common_rect(target.bounds, m_document.Whole()) : target.bounds;
    OwnedCruiser<layer> made(reshaped_layer(m_document, target, quad_init_from_rect(kept),
                                            within_picture_size(united_rects(target.bounds, piece->bounds))));
    if (!made)
        return false;
    if (!m_keeps_source)
        EraseSource(*made);
    flatten_into(m_document, *piece, *made);
    fit_new_layer(m_document, *made);
    prepare_undo_layers(undo_name, &m_document);
    if (m_has_selection) {
        undo_entry_save_layer_pixels(
            {.target = &m_document, .rect = m_document.Whole(), .alias_now = true, .pixels = true});
        undo_entry_save_selection(&m_document);
    }
    layer& changed = *made.release();
    const Rect extent = target.bounds;
    put_in_place_of(m_document, target, changed);
    extend_layer(changed, extent);
    return true;
}

bool FreeTransform::ApplyToDocument(const transform_quad& quad) const
{
    const Rect pulled = PulledTo(quad);
    OwnedCruiser<layer> piece(is_empty_rect(pulled) ? nullptr : NewPiece(pulled));
    if (!is_empty_rect(pulled) &&
        (!piece || !Render(quad, *piece, pulled, 1) || (m_of_tile && !bring_into_tile(m_document, *piece, quad))))
        return false;
    prepare_undo_with_selection(&m_document, nullptr, undo_name);
    if (!m_keeps_source)
        EraseSource(m_document);
    if (piece)
        flatten_into(m_document, *piece, m_document);
    invalidate_picture_rect(&m_document, nullptr);
    return true;
}

bool FreeTransform::Apply(const transform_quad& quad)
{
    const BusyCursor busy;
    const ScriptRecordingPause pause;
    Hide();
    DocumentChange change(m_document);
    if (!IsWholeLayer() && !CopyPlanes())
        return false;
    const bool done = &m_target == &m_document ? ApplyToDocument(quad)
                      : IsWholeLayer()         ? ApplyToWholeLayer(quad)
                                               : ApplyToLayer(quad);
    if (done && m_has_selection)
        MoveSelection(quad);
    if (!done)
        return false;
    change.Finish();
    remind_of_hidden_layer(m_document.current_layer ? *m_document.current_layer : m_document);
    return true;
}
