#include "tavolin/document/compositing/shape_text_drawing.h"

#include "tavolin/document/rects.h"
#include "tavolin/document/shape.h"
#include "tavolin/text/text_block.h"

namespace
{

void draw_item(const cruiser& item, const DrawingBuffer& buffer, const DrawingTransform& transform, const Rect& clip,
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

DrawingTransform view_transform(const ViewMapping& mapping)
{
    Fixed a, b, c, d;
    int32_t dest_h, dest_v, source_h, source_v;
    mapping.picture_to_window.Get(&a, &b, &c, &d, &dest_h, &dest_v, &source_h, &source_v);
    const double h = -source_h / 65536.0, v = -source_v / 65536.0;
    DrawingTransform transform = {a / 65536.0, b / 65536.0, c / 65536.0, d / 65536.0, 0, 0};
    transform.tx = transform.a * h + transform.c * v + dest_h / 65536.0;
    transform.ty = transform.b * h + transform.d * v + dest_v / 65536.0;
    return transform;
}

void draw_shape_or_text(const cruiser& item, Point moved, const Rect& visible, int step, const ViewTarget& target)
{
    if (!is_drawing(item) || is_empty_rect(common_rect(moved_rect(item.bounds, moved.h, moved.v), visible)))
        return;
    const Rect& bounds = target.bounds;
    const double scale = 1.0 / step;
    const DrawingTransform to_target = {scale, 0, 0, scale, moved.h * scale - bounds.left, moved.v * scale - bounds.top,
                                        moved};
    draw_item(item, {target.pixels, rect_height(bounds), rect_width(bounds)}, to_target,
              moved_rect(reduced_rect(visible, step), -bounds.left, -bounds.top), DrawingTarget::Opaque);
}

void draw_shape_or_text(const cruiser& item, const DocumentRun& run, uint32_t* pixels, DrawingTarget target)
{
    const DocumentRun::Part part = run.Inside(item.bounds);
    if (!is_drawing(item) || part.count == 0)
        return;
    DrawingTransform to_run;
    to_run.tx = -run.h;
    to_run.ty = -run.v;
    const Rect bounds = run.Bounds();
    draw_item(item, {pixels, rect_height(bounds), rect_width(bounds)}, to_run,
              moved_rect(run.From(part).Bounds(), -run.h, -run.v), target);
}
