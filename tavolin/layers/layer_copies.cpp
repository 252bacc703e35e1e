#include "tavolin/layers/layer_copies.h"

#include "bristlon/wet/digital_wet.h"
#include "riplib/combine_methods.h"
#include "riplib/picture_database.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/image_pyramid.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/picture_databases.h"
#include "tavolin/document/plugin_layer.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/shape.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/layers/dynamic_layers.h"
#include "tavolin/layers/layer_links.h"
#include "tavolin/layers/wet/liquid_ink_layer.h"
#include "tavolin/layers/wet/water_color_layer.h"
#include "tavolin/text/text_block.h"

#include <memory>
#include <vector>

namespace
{

// The common part of two pictures' databases, of which one lies `shift` further on in the document.
void copy_rows(const picture_database& from, const picture& source, const picture_database& to, const picture& copy)
{
    const Rect source_area = moved_rect(source.Whole(), source.origin_h, source.origin_v);
    const Rect copy_area = moved_rect(copy.Whole(), copy.origin_h, copy.origin_v);
    const Rect common = common_rect(source_area, copy_area);
    if (is_empty_rect(common))
        return;
    std::vector<uint32_t> row(rect_width(common));
    for (int v = common.top; v < common.bottom; ++v) {
        from->pb_get(v - source.origin_v, common.left - source.origin_h, rect_width(common), row.data());
        to->pb_put(v - copy.origin_v, common.left - copy.origin_h, rect_width(common), row.data());
    }
}

constexpr picture_database PictureRecord::*extra_planes[] = {
    &PictureRecord::wet_plane, &PictureRecord::digital_wet_plane, &PictureRecord::digital_wet_plane2,
    &PictureRecord::depth_plane};

// Empty ones.
bool make_planes(const layer& source, layer& copy)
{
    for (const auto plane : extra_planes)
        if (database_ref_is_valid(source.*plane) && !database_ref_is_valid(copy.*plane) &&
            !new_database_ref_like(copy.*plane, &copy, copy.width, copy.height, source.*plane))
            return false;
    if (source.digital_wet)
        copy.digital_wet = new DigitalWet(*source.digital_wet);
    return true;
}

bool copy_planes(const layer& source, layer& copy)
{
    if (!make_planes(source, copy))
        return false;
    copy_rows(source.pixels, source, copy.pixels, copy);
    for (const auto plane : extra_planes)
        if (database_ref_is_valid(source.*plane))
            copy_rows(source.*plane, source, copy.*plane, copy);
    if (copy.digital_wet)
        copy.digital_wet->SetWetRect(&copy);
    return true;
}

// Where the copy's databases begin, seen from the source's.
void copy_places(const layer& source, layer& copy)
{
    const int dh = source.origin_h - copy.origin_h, dv = source.origin_v - copy.origin_v;
    copy.mask_bounds = is_empty_rect(source.mask_bounds) ? Rect{} : moved_rect(source.mask_bounds, dh, dv);
    if (!list_is_empty(&source.friskets)) {
        frisket_list_copy(copy.friskets, source.friskets);
        offset_selected_friskets(copy.friskets, dh * 65536, dv * 65536);
    }
    for (const annotation& note : list_members<annotation>(source.annotations)) {
        auto* copied = new annotation;
        copied->area = moved_rect(note.area, dh, dv);
        copied->text = note.text;
        list_append(&copy.annotations, copied);
    }
}

void copy_reference(const layer& source, layer& copy)
{
    copy.reference_kind = source.reference_kind;
    copy.reference_pyramid = source.reference_pyramid;
    copy.transform = source.transform;
    copy.reference_flags = source.reference_flags;
    copy.interpolation = source.interpolation;
    copy.retain_mask = source.retain_mask;
    if (source.reference_source)
        copy.reference_source = shared_picture(*source.reference_source).release();
    if (copy.reference_pyramid)
        ++copy.reference_pyramid->use_count;
}

void copy_selection_use(const layer& source, layer& copy)
{
    copy.path_mode = source.path_mode;
    copy.path_mode_alt = source.path_mode_alt;
    copy.selection_is_mask = source.selection_is_mask;
}

void copy_attributes(const layer& source, layer& copy)
{
    copy.masking_inverted = source.masking_inverted;
    copy.masking_on = source.masking_on;
    copy.opacity = source.opacity;
    copy.composite_method = source.composite_method;
    copy.depth_method = source.depth_method;
    copy.auto_method = source.auto_method;
}

// What its plug-in made the layer of.
bool copy_original(const cruiser_plugin& source, cruiser_plugin& copy, canvas* target)
{
    if (source.held)
        copy.held = copy_cruiser(target, source.held, nullptr);
    return !source.held || copy.held;
}

// An empty layer for the copy. Within a document, a whole copy lies exactly as its source does.
layer* new_layer_like(const layer& source, canvas* target, const Rect* area)
{
    const uint32_t clear = source.pixels->GetConstValue();
    const Rect& covered = area ? *area : source.bounds;
    canvas* document = target ? target : document_for(source);
    if (source.type == CruiserType::WaterColor)
        return new_water_color_layer(document, &covered);
    if (source.type == CruiserType::LiquidInk)
        return new_liquid_ink_layer_for_rect(document, &covered);
    if (source.type == CruiserType::PlugIn)
        return document ? new_plugin_layer(*document, covered) : nullptr;
    if (area || target)
        return new_layer_for_rect(document, covered, clear);
    layer* const made = new_layer(source.height, source.width, clear);
    if (made) {
        made->origin_h = source.origin_h;
        made->origin_v = source.origin_v;
        made->content_h = source.content_h;
        made->content_v = source.content_v;
        made->extendable = source.extendable;
    }
    return made;
}

cruiser* copy_layer(layer& source, canvas* target, const Rect* area)
{
    OwnedCruiser<layer> copy(new_layer_like(source, target, area));
    if (!copy || !(area ? make_planes(source, *copy) : copy_planes(source, *copy)))
        return nullptr;
    copy->CopyMedium(source, source.origin_h - copy->origin_h, source.origin_v - copy->origin_v);
    if (source.type == CruiserType::PlugIn &&
        !copy_original(static_cast<const cruiser_plugin&>(source), static_cast<cruiser_plugin&>(*copy), target))
        return nullptr;
    copy_attributes(source, *copy);
    copy_selection_use(source, *copy);
    copy_places(source, *copy);
    copy_reference(source, *copy);
    return copy.release();
}

cruiser* copy_group(cruiser_group& source, const Rect* area)
{
    update_group_bounds(source);
    OwnedCruiser<cruiser_group> copy(new_cruiser_group());
    for (cruiser& member : list_members<cruiser>(source.members)) {
        cruiser* copied = copy ? copy_cruiser(nullptr, &member, area) : nullptr;
        if (!copied)
            return nullptr;
        put_layer(*copied, top_of(*copy));
    }
    if (copy) {
        copy->origin_h = source.origin_h;
        copy->origin_v = source.origin_v;
        copy->open = source.open;
    }
    return copy.release();
}

bool copy_floaters(layer& source, canvas* target, layer& copy)
{
    for (cruiser& floater : list_members<cruiser>(source.members)) {
        cruiser* const copied = copy_cruiser(target, &floater);
        if (!copied)
            return false;
        put_layer(*copied, top_of(copy));
    }
    return true;
}

cruiser* copy_by_kind(cruiser& source, canvas* target, const Rect* area)
{
    switch (source.type) {
    case CruiserType::Image:
    case CruiserType::WaterColor:
    case CruiserType::LiquidInk:
    case CruiserType::PlugIn:
        return copy_layer(static_cast<layer&>(source), target, area);
    case CruiserType::Group:
        return copy_group(static_cast<cruiser_group&>(source), area);
    case CruiserType::Shape:
        return shape_clone(static_cast<const shape&>(source));
    case CruiserType::Text:
        return duplicate_text_layer(static_cast<const text_cruiser&>(source));
    }
    return nullptr;
}

} // namespace

cruiser* copy_layer_to_new_layer(cruiser* source, const Rect* area)
{
    return copy_cruiser(nullptr, source, area);
}

cruiser* copy_cruiser(canvas* target, cruiser* source, const Rect* area)
{
    const bool can_leave = source->type == CruiserType::Image || source->type == CruiserType::WaterColor;
    if (target && (area || !can_leave))
        return nullptr;
    cruiser* copy = copy_by_kind(*source, target, area);
    if (!copy)
        return nullptr;
    copy->bounds = source->bounds;
    copy->name = source->name;
    copy_link(*source, *copy);
    copy->carried_value = source->carried_value;
    copy->belongs_to_frame = source->belongs_to_frame;
    const canvas* document = target ? target : document_for(*source);
    const bool has_floaters = source->type == CruiserType::Image && !area;
    if ((has_floaters && !copy_floaters(static_cast<layer&>(*source), target, static_cast<layer&>(*copy))) ||
        (source->layer_mask && document && !copy_layer_mask(source, copy, document->bounds))) {
        release_cruiser(copy);
        return nullptr;
    }
    return copy;
}

layer* copy_layer_as_image_layer(layer* source)
{
    canvas* document = document_for(*source);
    OwnedCruiser<layer> copy(document ? new_layer_for_rect(document, source->bounds, source->pixels->GetConstValue())
                                      : nullptr);
    if (!copy)
        return nullptr;
    if (!copy_planes(*source, *copy))
        return nullptr;
    copy->type = source->type;
    copy->composite_method = second_normal_method;
    copy_selection_use(*source, *copy);
    copy_places(*source, *copy);
    copy->bounds = source->bounds;
    copy->name = source->name;
    copy_link(*source, *copy);
    return copy.release();
}
