#include "tavolin/layers/layer_changes.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/pixels/colour_blending.h"
#include "tavolin/document/plugin_layer.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/shape.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/document/thumbnail_cache.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/shapes/shape_marks.h"
#include "tavolin/text/text_block.h"
#include "tavolin/text/text_layers.h"
#include "tavolin/text/text_marks.h"
#include "tavolin/undo/chosen_layers.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_stack_entry.h"
#include "tavolin/upcalls/drawn_layers.h"

#include <algorithm>

namespace
{

constexpr uint16_t deselect_opcode = 30;

void move_kind(const canvas* document, cruiser& moved, int dh, int dv)
{
    if (moved.type == CruiserType::PlugIn)
        if (cruiser* const original = static_cast<cruiser_plugin&>(moved).held)
            offset_layer(document, original, dh, dv);
    if (moved.type == CruiserType::Shape)
        shape_offset(static_cast<shape&>(moved), dh * 65536, dv * 65536);
    else if (moved.type == CruiserType::Text) {
        if (text_block* text = static_cast<text_cruiser&>(moved).text)
            offset_text(*text, dh, dv);
    } else if (is_painted_layer(moved)) {
        auto& painted = static_cast<layer&>(moved);
        if (painted.reference_kind != ReferenceKind::None) {
            painted.transform.dest_x += dh * 65536;
            painted.transform.dest_y += dv * 65536;
        }
        if (document)
            grow_layer_databases(&painted, document->height, document->width);
    }
}

cruiser* first_selected(canvas& document)
{
    cruiser_iterator walk(document.members, true, true);
    while (cruiser* item = walk.next())
        if (item->selected)
            return item;
    return nullptr;
}

// The document shows the masking of its current layer.
void take_masking(canvas& document, const cruiser& from)
{
    const bool has_masking = is_painted_layer(from);
    document.masking_on = has_masking && static_cast<const layer&>(from).masking_on;
    document.masking_inverted = has_masking && static_cast<const layer&>(from).masking_inverted;
}

} // namespace

void note_layer_changed(canvas* document, cruiser* changed)
{
    update_plugin_layers_rect(document, changed == document ? nullptr : changed, nullptr, true, true);
    if (!changed || changed == document)
        return;
    invalidate_text_marks(*document, *changed);
    invalidate_point_marks(*document, *changed);
}

void offset_layer(const canvas* document, cruiser* moved, int dh, int dv)
{
    if (moved->layer_mask && document)
        sync_layer_mask_geometry(moved, document->bounds, true);
    if (is_painted_layer(*moved) && std::min(moved->origin_h + dh, moved->origin_v + dv) < INT16_MIN)
        drop_tiles_before_layer(static_cast<layer*>(moved));
    moved->origin_h = to_short(moved->origin_h + dh);
    moved->origin_v = to_short(moved->origin_v + dv);
    moved->bounds = moved_rect(moved->bounds, dh, dv);
    if (moved->layer_mask && document)
        sync_layer_mask_geometry(moved, document->bounds, false); // what follows may cut the bounds
    move_kind(document, *moved, dh, dv);
    forget_thumbnails(moved);
    if (is_container(*moved))
        for (cruiser& member : list_members<cruiser>(static_cast<cruiser_group*>(moved)->members))
            offset_layer(document, &member, dh, dv);
    if (moved->layer_mask && document)
        sync_layer_mask_geometry(moved, document->bounds, false);
}

void select_layer(canvas* document, cruiser* wanted, bool extend)
{
    if (document->current_layer && !any_layer_selected(*document))
        clear_current_layer(document, false);
    if (wanted && wanted->selected && extend) {
        wanted->selected = false;
        wanted = first_selected(*document);
        if (!wanted) {
            set_current_layer(document, nullptr);
            tell_document_changed(*document);
            return;
        }
    }
    if (wanted) {
        if (!extend && !wanted->selected)
            unselect_all_layers(document);
        if (set_current_layer(document, wanted))
            take_masking(*document, *wanted);
        show_chosen_layers(*document);
        if (wanted->type == CruiserType::Shape)
            clear_selection(document);
    }
    tell_document_changed(*document);
}

void choose_layer(canvas* document, cruiser* wanted, bool extend)
{
    const SmallChange small(*document, UnsavedWork::None);
    if (!extend && wanted != document->current_layer && current_text_is_empty(*document))
        clear_current_layer(document, true);
    select_layer(document, wanted, extend);
}

void clear_current_layer(canvas* document, bool record)
{
    if (record && current_text_is_empty(*document)) {
        remove_empty_text_layer(*document);
        if (!document->current_layer)
            record_script_opcode(deselect_opcode); // whoever plays it leaves the text, too
    }
    if (!document->current_layer || !document->view)
        return;
    const SmallChange small(*document, UnsavedWork::None);
    unselect_all_layers(document);
    set_current_layer(document, nullptr);
    tell_document_changed(*document);
    if (record)
        record_script_opcode(deselect_opcode);
}

ChosenLayers leave_current_layer(canvas& document)
{
    remove_empty_text_layer(document);
    ChosenLayers left(document);
    clear_current_layer(&document, false);
    return left;
}

void let_undo_return_to(canvas& document, ChosenLayers left)
{
    undo_stack_entry* const step = document.undo_suspended ? nullptr : newest_undo_entry(&document);
    if (step)
        step->other_layers = std::move(left);
}

bool any_layer_selected(const cruiser_group& holder)
{
    return std::ranges::any_of(list_members<cruiser>(holder.members), [](const cruiser& member) {
        return member.selected || (is_container(member) && (member.open || member.type == CruiserType::Image) &&
                                   any_layer_selected(static_cast<const cruiser_group&>(member)));
    });
}

Rect layer_window_bounds(DocumentView* view, cruiser* object)
{
    const Rect shown = view->GetPicture()->PictureToWindowRect(get_layer_bounds(*object));
    const bool has_handles = object->type == CruiserType::Group || object->type == CruiserType::Shape ||
                             object->type == CruiserType::PlugIn ||
                             (is_painted_layer(*object) && is_reference_layer(static_cast<layer&>(*object)));
    return widened_rect(shown, has_handles ? 4 : 2);
}

cruiser* find_layer_by_name(const TNxStringUTF8& name)
{
    canvas* document = current_document();
    if (!document)
        return nullptr;
    cruiser_iterator walk(document->members, false, false);
    while (cruiser* item = walk.prev())
        if (!item->IsHidden() && !(item->flags & cruiser_flag::locked) && item->name == name)
            return item;
    return nullptr;
}

void merge_row_masked(uint32_t* destination, const uint32_t* source, const uint32_t* mask, int count)
{
    for (int i = 0; i < count; ++i)
        destination[i] =
            blend_pixels(destination[i], source[i], uint16_t((mask[i] >> 24) * 257)) | (source[i] & 0xFF000000);
}

void merge_row_by_own_alpha(uint32_t* destination, const uint32_t* source, int count)
{
    merge_row_masked(destination, source, source, count);
}

void merge_row_with_alpha(uint32_t* destination, const uint32_t* source, const uint32_t* mask, int count)
{
    for (int i = 0; i < count; ++i)
        destination[i] = mix_layer_pixels(destination[i], source[i], uint16_t((mask[i] >> 24) * 257));
}
