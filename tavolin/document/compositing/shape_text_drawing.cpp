#include "tavolin/document/compositing/shape_text_drawing.h"

#include "tavolin/document/rects.h"
#include "tavolin/document/shape.h"
#include "tavolin/text/text_block.h"

namespace
{

// From the document to the pixels of the band.
drawing_transform transform_into(const view_band& band, Point moved)
{
    drawing_transform into = view_transform(*band.mapping);
    into.tx += into.a * moved.h + into.c * moved.v - band.target.bounds.left;
    into.ty += into.b * moved.h + into.d * moved.v - band.target.bounds.top;
    return into;
}

void draw_item(const cruiser& item, const drawing_buffer& buffer, const drawing_transform& transform, const Rect& clip,
               DrawingTarget target)
{
    if (item.type == CruiserType::Text) {
        const text_block* text = static_cast<const text_cruiser&>(item).text;
        if (text && !text_is_empty(*text))
            render_text_into_buffer(*text, buffer, transform, clip, target);
        return;
    }
    const auto& drawn = static_cast<const shape&>(item);
    draw_shape(drawn, ShapePart::Fill, buffer, transform, clip, target);
    draw_shape(drawn, ShapePart::Stroke, buffer, transform, clip, target);
}

} // namespace

bool is_drawing(const cruiser& item)
{
    return item.type == CruiserType::Shape || item.type == CruiserType::Text;
}

drawing_transform view_transform(const view_mapping& mapping)
{
    Fixed a, b, c, d;
    int32_t dest_h, dest_v, source_h, source_v;
    mapping.picture_to_window.Get(&a, &b, &c, &d, &dest_h, &dest_v, &source_h, &source_v);
    const double h = -source_h / 65536.0, v = -source_v / 65536.0;
    drawing_transform transform = {a / 65536.0, b / 65536.0, c / 65536.0, d / 65536.0, 0, 0};
    transform.tx = transform.a * h + transform.c * v + dest_h / 65536.0;
    transform.ty = transform.b * h + transform.d * v + dest_v / 65536.0;
    return transform;
}

void draw_shape_or_text(const cruiser& item, Point moved, const Rect& visible, const view_band& band)
{
    if (!is_drawing(item) || is_empty_rect(common_rect(moved_rect(item.bounds, moved.h, moved.v), visible)))
        return;
    const Rect& bounds = band.target.bounds;
    const Rect area = common_rect(view_picture_rect_to_window_rect(*band.mapping, visible), bounds);
    draw_item(item, {band.target.pixels, rect_height(bounds), rect_width(bounds)}, transform_into(band, moved),
              moved_rect(area, -bounds.left, -bounds.top), DrawingTarget::Opaque);
}

void draw_shape_or_text(const cruiser& item, const document_run& run, uint32_t* pixels, DrawingTarget target)
{
    const document_run::Part part = run.Inside(item.bounds);
    if (!is_drawing(item) || part.count == 0)
        return;
    drawing_transform to_run;
    to_run.tx = -run.h;
    to_run.ty = -run.v;
    const Rect bounds = run.Bounds();
    draw_item(item, {pixels, rect_height(bounds), rect_width(bounds)}, to_run,
              moved_rect(run.From(part).Bounds(), -run.h, -run.v), target);
}
