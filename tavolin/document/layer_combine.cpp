#include "tavolin/document/layer_combine.h"

#include "tavolin/document/layer.h"
#include "tavolin/document/shape.h"

#include "riplib/rip.h"

namespace
{

void combine_pixel(uint32_t* destination, const uint32_t* source)
{
    RIP_instance().GetFloatCombineProc()(destination, source, 1);
}

} // namespace

void layer_float_combine_setup(const picture* object, bool transparent_destination, bool show_transparency)
{
    const auto& attributes = static_cast<const layer&>(*object);
    RIP_instance().float_combine_setup(attributes.opacity, show_transparency, attributes.composite_method,
                                       attributes.masking_on, attributes.masking_inverted, object->path_mode,
                                       object->path_mode_alt, transparent_destination);
}

void layer_shape_combine_setup(const shape* object, bool stroke)
{
    if (stroke)
        RIP_instance().float_combine_setup_shapes(object->stroke_opacity, object->StrokeMethod());
    else
        RIP_instance().float_combine_setup_shapes(object->fill_opacity, object->FillMethod());
}

void combine_layer_pixel(const picture* object, uint32_t* destination, const uint32_t* source)
{
    layer_float_combine_setup(object, false);
    combine_pixel(destination, source);
}

void combine_shape_pixel(const shape* object, uint32_t* destination, const uint32_t* source, bool stroke)
{
    layer_shape_combine_setup(object, stroke);
    combine_pixel(destination, source);
}
