#include "tavolin/engine/stroke_state.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/rects.h"

namespace
{

struct PictureFrame : picture {
    ~PictureFrame() override = default;
};

} // namespace

bool StrokeState::PaintsChannel() const
{
    return edit_channel && edit_channel->kind >= ChannelKind::DocumentChannel;
}

void DirtyRect::Add(const Rect& part)
{
    if (part.top >= part.bottom || part.left >= part.right)
        return;
    if (empty)
        rect = part;
    else
        MacUnionRect(&rect, &part, &rect);
    empty = false;
}

StrokeState& stroke_state()
{
    static StrokeState state;
    return state;
}

void reset_stroke_capture(const picture* released)
{
    StrokeState& stroke = stroke_state();
    if (released && released != stroke.paint_picture && released != stroke.stroke_document)
        return;
    stroke.active = false;
    stroke.paint_picture = stroke.mask_frame = nullptr;
    stroke.stroke_document = nullptr;
    stroke.edit_channel = nullptr;
}

void reset_stroke_channel(const channel_item* released)
{
    if (stroke_state().edit_channel == released)
        stroke_state().edit_channel = nullptr;
}

picture* frame_of_painted_mask(const layer_mask_channel& mask)
{
    static picture* const frame = new PictureFrame;
    const Rect area = mask_channel_get_bounds(mask);
    frame->origin_h = area.left;
    frame->origin_v = area.top;
    frame->width = to_short(rect_width(area));
    frame->height = to_short(rect_height(area));
    return frame;
}

static Point paint_target_origin(const picture* target)
{
    const StrokeState& stroke = stroke_state();
    if (!target)
        target = stroke.paint_picture;
    if (stroke.mask_frame && target == stroke.paint_picture)
        target = stroke.mask_frame;
    if (!target)
        return {};
    if (stroke.edit_channel && stroke.edit_channel->kind == ChannelKind::LayerMask && target->layer_mask) {
        const Rect area = mask_channel_get_bounds(*target->layer_mask);
        return {area.top, area.left};
    }
    return {target->origin_v, target->origin_h};
}

int16_t paint_target_origin_h(const picture* target)
{
    return paint_target_origin(target).h;
}

int16_t paint_target_origin_v(const picture* target)
{
    return paint_target_origin(target).v;
}

void grow_layer_bounds(picture& target, Rect painted)
{
    const Rect whole = target.Whole();
    if (!SectRect(&painted, &whole, &painted))
        return;
    MacOffsetRect(&painted, target.origin_h, target.origin_v);
    target.bounds = is_empty_rect(target.bounds) ? painted : united_rects(target.bounds, painted);
}
