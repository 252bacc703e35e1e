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
