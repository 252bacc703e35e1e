#include "tavolin/document/layer.h"

#include "platform/toolbox/memory.h"
#include "tavolin/document/plugin_layer.h"
#include "tavolin/document/shape.h"
#include "tavolin/plugins/plugin_layers.h"
#include "tavolin/transforms/image_pyramid.h"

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
    if (plugin)
        detach_plugin(*this);
    release_cruiser(held);
    if (settings)
        DisposeHandle(settings);
    if (state)
        DisposeHandle(state);
    type = CruiserType::Image;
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
