#include "tavolin/document/layer.h"

#include "tavolin/document/image_pyramid.h"
#include "tavolin/document/plugin_layer.h"
#include "tavolin/document/shape.h"
#include "tavolin/upcalls/ended_pictures.h"

layer::~layer()
{
    release_cruiser(reference_source);
    release_image_pyramid(reference_pyramid);
}

layer* as_blended_layer(cruiser* object)
{
    if (!object || object->is_canvas)
        return nullptr;
    const bool blended = object->type == CruiserType::Image || object->type == CruiserType::WaterColor ||
                         object->type == CruiserType::LiquidInk || object->type == CruiserType::PlugIn;
    return blended ? static_cast<layer*>(object) : nullptr;
}

layer* as_painted_layer(cruiser* object)
{
    return object && object->type != CruiserType::PlugIn ? as_blended_layer(object) : nullptr;
}

layer* as_relief_layer(cruiser* object)
{
    layer* const blended = as_blended_layer(object);
    const bool keeps_relief = blended && (blended->type == CruiserType::Image || blended->type == CruiserType::PlugIn);
    return keeps_relief ? blended : nullptr;
}

picture* source_of_reference(const layer& object)
{
    if (object.reference_kind == ReferenceKind::Pyramid)
        return object.reference_pyramid ? object.reference_pyramid->levels[0] : nullptr;
    return object.reference_kind == ReferenceKind::Picture ? object.reference_source : nullptr;
}

cruiser_plugin::~cruiser_plugin()
{
    release_cruiser(held);
    type = CruiserType::Image;
}

void cruiser_plugin::CopyMedium(const layer& source, int, int)
{
    const auto* const other = dynamic_cast<const cruiser_plugin*>(&source);
    if (!other)
        return;
    plugin = other->plugin;
    settings = other->settings;
    places = other->places;
    plugin_flags = other->plugin_flags;
}

shape::~shape()
{
    release_cruiser(rendered);
    release_cruiser(rendered_stroke);
    while (!list_is_empty(&children)) {
        ListLink* child = children.next;
        list_remove(child);
        static_cast<shape*>(child)->Release();
    }
}
