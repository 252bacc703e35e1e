#include "tavolin/document/compositing/composited_pixels.h"

#include "bristlon/host/functions.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/document_run.h"
#include "tavolin/document/compositing/layer_combine.h"
#include "tavolin/document/compositing/masked_copy.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/pixels/picture_wrap.h"
#include "tavolin/document/shape.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/shapes/shape_drawing.h"
#include "tavolin/shapes/shape_hits.h"
#include "tavolin/text/text_block.h"

#include <algorithm>

namespace
{

constexpr uint32_t colour_bits = 0x00FFFFFF, under_hidden_canvas = 0x00FFFFFF;
constexpr Fixed smallest_cross = 0x18000;

const picture& as_picture(const cruiser& item)
{
    return static_cast<const picture&>(item);
}

// Calls `visit` for every visible layer below `stop`, from the bottom up.
template <class Visit>
void for_each_visible_below(canvas& document, const cruiser* stop, Visit&& visit)
{
    cruiser_iterator walk(document.members, false, true);
    while (cruiser* item = walk.next()) {
        if (item == stop)
            return;
        if (!item->IsHidden())
            visit(*item);
    }
}

void combine_shape(const shape& object, Point at, uint32_t* pixel)
{
    const TNxPoint exact = {at.h * 65536, at.v * 65536};
    const auto combine_part = [&](const picture* rendered, bool stroke, uint32_t colour, bool covers) {
        if (rendered) {
            const uint32_t source = picture_get_pixel(rendered, at.h - rendered->origin_h, at.v - rendered->origin_v);
            combine_layer_pixel(rendered, pixel, &source, at);
        } else if (covers)
            combine_shape_pixel(&object, pixel, &colour, stroke, at);
    };
    combine_part(object.rendered, false, object.fill_color,
                 !object.rendered && object.flags & shape_flag::filled && object.fill_opacity &&
                     point_in_shape_fill(exact, object));
    combine_part(object.rendered_stroke, true, object.stroke_color,
                 !object.rendered_stroke && object.flags & shape_flag::stroked && object.stroke_opacity &&
                     point_on_shape_stroke(exact, object));
}

void combine_text(const text_cruiser& object, Point at, uint32_t* pixel)
{
    if (!object.text || text_is_empty(*object.text))
        return;
    DrawingTransform to_pixel;
    to_pixel.tx = -at.h;
    to_pixel.ty = -at.v;
    render_text_into_buffer(*object.text, {pixel, 1, 1}, to_pixel, {0, 0, 1, 1}, DrawingTarget::Opaque);
}

// What a mask hides is not there for the eye, nor for who takes the colour.
void hide_masked(const cruiser& item, const DocumentRun& run, uint32_t* pixels)
{
    if (item.layer_mask && item.layer_mask->mask_enabled)
        weaken_by_mask(item, run, pixels);
}

void combine_item(canvas& document, cruiser& item, Point at, uint32_t* pixel)
{
    if (!MacPtInRect(at, &item.bounds))
        return;
    if (current_masked_copy(document, item)) {
        for (cruiser* copy = item.masked_copy; copy; copy = copy->masked_copy)
            combine_item(document, *copy, at, pixel);
        return;
    }
    if (item.type == CruiserType::Shape) {
        combine_shape(static_cast<const shape&>(item), at, pixel);
        return;
    }
    if (item.type == CruiserType::Text) {
        combine_text(static_cast<const text_cruiser&>(item), at, pixel);
        return;
    }
    const picture& object = as_picture(item);
    uint32_t source = picture_get_wet_pixel(&object, std::max(0, at.h - object.origin_h), at.v - object.origin_v);
    hide_masked(item, {at.v, at.h, 1}, &source);
    combine_layer_pixel(&object, pixel, &source, at);
}

bool holds_position(const Rect& bounds, Fixed x, Fixed y)
{
    return x >= bounds.left * 65536LL && x < bounds.right * 65536LL && y >= bounds.top * 65536LL &&
           y < bounds.bottom * 65536LL;
}

void combine_quad(const picture& object, Fixed x, Fixed y, PixelQuad& quad)
{
    const Fixed in_object_x = std::max(0, x - object.origin_h * 65536), in_object_y = y - object.origin_v * 65536;
    PixelQuad source = gather_quad_fixed(object, kPixelDatabase, in_object_x, in_object_y);
    const FixedPosition first = SampleArea(object, nullptr, 0).FirstOf(object, in_object_x, in_object_y, 2);
    const int left = (first.x >> 16) + object.origin_h, top = (first.y >> 16) + object.origin_v;
    hide_masked(object, {top, left, 2}, source.row0);
    hide_masked(object, {top + 1, left, 2}, source.row1);
    const PaintCombiner combiner = layer_float_combine_setup(&object, false);
    const int h = x >> 16, v = y >> 16;
    combiner.Lay(quad.row0, source.row0, 2, {int16_t(v), int16_t(h)});
    combiner.Lay(quad.row1, source.row1, 2, {int16_t(v + 1), int16_t(h)});
}

// Renders what the shape needs and does not have yet.
void prepare_shape(shape& object)
{
    const bool fill_missing = object.flags & shape_flag::filled && !object.rendered;
    const bool stroke_missing =
        object.flags & shape_flag::stroked && object.stroke_width > 0 && !object.rendered_stroke;
    if (!fill_missing && !stroke_missing)
        return;
    release_cruiser(object.rendered);
    release_cruiser(object.rendered_stroke);
    object.rendered = object.rendered_stroke = nullptr;
    object.flags &= ~cruiser_flag::prints_as_pixels; // these are for samples, not for output
    render_shape_pictures(object, object.rendered, object.rendered_stroke);
}

void combine_item_quad(canvas& document, cruiser& item, Fixed x, Fixed y, PixelQuad& quad)
{
    if (item.type == CruiserType::Text || !holds_position(item.bounds, x, y))
        return;
    if (const cruiser* copy = current_masked_copy(document, item)) {
        for (; copy; copy = copy->masked_copy)
            combine_quad(as_picture(*copy), x, y, quad);
        return;
    }
    if (item.type != CruiserType::Shape) {
        combine_quad(as_picture(item), x, y, quad);
        return;
    }
    auto& object = static_cast<shape&>(item);
    if (object.points.size() < 2)
        return;
    prepare_shape(object);
    for (const picture* part : {object.rendered, object.rendered_stroke})
        if (part)
            combine_quad(*part, x, y, quad);
}

struct CrossPoints {
    CrossPoints(int x, int y, Fixed radius)
    {
        const int arm = (radius / 2 + 0x8000) >> 16;
        const Point around[] = {{int16_t(y), int16_t(x)},
                                {int16_t(y), int16_t(x - arm)},
                                {int16_t(y), int16_t(x + arm)},
                                {int16_t(y - arm), int16_t(x)},
                                {int16_t(y + arm), int16_t(x)}};
        std::ranges::copy(around, at);
    }
    Point at[5];
};

template <class Sample>
uint32_t average_cross(int x, int y, Fixed radius, Sample&& sample)
{
    uint32_t red = 3, green = 3, blue = 3;
    for (const Point& at : CrossPoints(x, y, radius).at) {
        const uint32_t pixel = sample(at.h, at.v);
        red += pixel >> 16 & 0xFF;
        green += pixel >> 8 & 0xFF;
        blue += pixel & 0xFF;
    }
    return red / 5 << 16 | green / 5 << 8 | blue / 5;
}

} // namespace

uint32_t picture_get_wet_pixel(const picture* source, int x, int y)
{
    wrap_or_clamp_pixel_position(x, y, *source);
    uint32_t pixel = picture_get_pixel(source, x, y);
    if (has_wet_paint(*source))
        apply_wet_paint(*source, y, x, 1, &pixel);
    return pixel;
}

uint32_t get_composited_pixel(canvas* document, int x, int y)
{
    uint32_t pixel = document->IsHidden() ? under_hidden_canvas : picture_get_wet_pixel(document, x, y);
    if (list_is_empty(&document->members))
        return pixel;
    const Point at = {int16_t(y), int16_t(x)};
    for_each_visible_below(*document, nullptr, [&](cruiser& item) { combine_item(*document, item, at, &pixel); });
    return pixel & colour_bits;
}

uint32_t get_composited_pixel_below(canvas* document, const picture* stop_layer, int x, int y)
{
    wrap_or_clamp_pixel_position(x, y, *document);
    uint32_t pixel = picture_get_wet_pixel(document, x, y);
    const Point at = {int16_t(y), int16_t(x)};
    for_each_visible_below(*document, stop_layer, [&](cruiser& item) {
        if (item.type != CruiserType::Text)
            combine_item(*document, item, at, &pixel);
    });
    return pixel & colour_bits;
}

uint32_t get_layers_pixel(canvas* document, int x, int y)
{
    uint32_t pixel = 0xFFFFFFFF;
    if (list_is_empty(&document->members))
        return pixel;
    const Point at = {int16_t(y + document->origin_v), int16_t(x + document->origin_h)};
    for_each_visible_below(*document, nullptr, [&](cruiser& item) {
        if (item.type != CruiserType::Text)
            combine_item(*document, item, at, &pixel);
    });
    return pixel & colour_bits;
}

uint32_t combine_layer_pixel_over(canvas* document, const picture* object, int x, int y)
{
    uint32_t pixel = document->paper_color;
    const uint32_t source = picture_get_pixel(object, x, y);
    combine_layer_pixel(object, &pixel, &source);
    return pixel & colour_bits;
}

PixelQuad gather_composited_quad(canvas* document, Fixed x, Fixed y)
{
    return gather_composited_quad_below(document, nullptr, x, y);
}

PixelQuad gather_composited_quad_below(canvas* document, const picture* stop_layer, Fixed x, Fixed y)
{
    PixelQuad quad = gather_quad_fixed(*document, kPixelDatabase, x, y);
    if (document->IsHidden() && !stop_layer)
        for (uint32_t* const row : {quad.row0, quad.row1})
            std::fill_n(row, 2, under_hidden_canvas);
    for_each_visible_below(*document, stop_layer,
                           [&](cruiser& item) { combine_item_quad(*document, item, x, y, quad); });
    return quad;
}

uint32_t sample_composited_bilinear(canvas* document, Fixed x, Fixed y)
{
    return sample_composited_bilinear_below(document, nullptr, x, y);
}

uint32_t sample_composited_bilinear_below(canvas* document, const picture* stop_layer, Fixed x, Fixed y)
{
    const PixelQuad quad = gather_composited_quad_below(document, stop_layer, x, y);
    return lerp_pixel_quad(quad.row0, quad.row1, quad.fx, quad.fy) & colour_bits;
}

uint32_t average_pixel_cross(const PictureRecord* source, int x, int y, Fixed radius)
{
    const auto sample = [source](int h, int v) { return picture_get_pixel(source, h, v); };
    return radius < smallest_cross ? sample(x, y) : average_cross(x, y, radius, sample);
}

uint32_t average_composited_cross(canvas* document, int x, int y, Fixed radius)
{
    const auto sample = [document](int h, int v) { return get_composited_pixel(document, h, v); };
    return radius < smallest_cross ? sample(x, y) : average_cross(x, y, radius, sample);
}

uint32_t average_depth_cross(const PictureRecord* source, int x, int y, Fixed radius)
{
    if (radius < smallest_cross)
        return picture_get_database_pixel_raw(source, kDepthDatabase, x, y);
    uint32_t sum = 0;
    for (const Point& at : CrossPoints(x, y, radius).at)
        sum += picture_get_database_pixel_raw(source, kDepthDatabase, at.h, at.v) & 0xFFFF;
    return sum / 5;
}
