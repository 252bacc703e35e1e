#include "tavolin/document/compositing/layer_combine.h"

#include "tavolin/document/layer.h"
#include "tavolin/document/shape.h"

#include "riplib/rip.h"

#include <algorithm>

namespace
{

// Files may hold numbers that no method has: such layers are drawn as normal ones.
int method_for(int number)
{
    constexpr int method_count = 26;
    constexpr int unused[] = {7, 10, 16, 20};
    const bool is_used = number >= 0 && number < method_count && !std::ranges::count(unused, number);
    return is_used ? number : 0;
}

void combine_pixel(uint32_t* destination, const uint32_t* source)
{
    RIP_instance().GetFloatCombineProc()(destination, source, 1);
}

} // namespace

void layer_float_combine_setup(const picture* object, bool transparent_destination, bool show_transparency)
{
    const auto& attributes = static_cast<const layer&>(*object);
    RIP_instance().float_combine_setup(attributes.opacity, show_transparency, method_for(attributes.composite_method),
                                       attributes.masking_on, attributes.masking_inverted, object->path_mode,
                                       object->path_mode_alt, transparent_destination);
}

void layer_shape_combine_setup(const shape* object, bool stroke, bool transparent_destination)
{
    const uint16_t opacity = stroke ? object->stroke_opacity : object->fill_opacity;
    colour_combine_setup(stroke ? object->StrokeMethod() : object->FillMethod(), opacity, transparent_destination);
}

void colour_combine_setup(int method, uint16_t opacity, bool transparent_destination)
{
    if (transparent_destination)
        RIP_instance().float_combine_setup(opacity, false, method_for(method), true, false, false, false, true);
    else
        RIP_instance().float_combine_setup_shapes(opacity, method_for(method));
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
