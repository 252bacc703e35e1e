#include "tavolin/document/picture_queries.h"

#include "platform/toolbox/fixed.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/rects.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/selections.h"

#include <algorithm>
#include <cstdlib>

namespace
{

constexpr Fixed one = 0x10000;

// One direction of a dragged rectangle: how far it may reach from the anchor towards the pointer.
int limited_extent(int anchor, int point, int low, int high, int size)
{
    return point < anchor ? -std::min(anchor - point, anchor - low)
                          : std::min(point - anchor, std::max(0, high - anchor - size));
}

Rect rect_between(int v1, int h1, int v2, int h2)
{
    return {to_short(std::min(v1, v2)), to_short(std::min(h1, h2)), to_short(std::max(v1, v2)),
            to_short(std::max(h1, h2))};
}

} // namespace

bool has_current_layer(const picture* document)
{
    return document && document->type == CruiserType::Image && document->is_canvas &&
           static_cast<const canvas*>(document)->current_layer;
}

void collect_marked_paths(const ListLink& friskets, ListLink& copies)
{
    for (const frisket& path : list_members<frisket>(friskets)) {
        if (path.group) {
            collect_marked_paths(path.children, copies);
            continue;
        }
        if (!(path.flags & frisket_flag::active))
            continue;
        frisket* copy = frisket_clone(path);
        copy->flags &= ~frisket_flag::picked;
        list_append(&copies, copy);
    }
}

void clear_document_selection(canvas* document)
{
    if (!document)
        return;
    if (document->view && (document->selection_from_paths || document->selection_is_mask)) {
        document->view->InvalidateWindowRect(
            widened_rect(document->PictureRectToVisibleWindowRect(&document->mask_bounds), 1));
    }
    clear_selection_mask_rect(document, document->mask_bounds, false);
    document->selection_from_paths = document->selection_is_mask = document->shape_edit_mode = false;
    document->mask_bounds = {};
    clear_picture_friskets(document);
    update_last_effect_items();
}

int view_zoom_out_factor(DocumentView* view)
{
    const Fixed zoom = view->GetPicture()->view_state.zoom;
    return zoom < one ? (FixDiv(one, zoom) + 0x8000) >> 16 : 1;
}

int view_zoom_in_factor(DocumentView* view)
{
    const Fixed zoom = view->GetPicture()->view_state.zoom;
    return zoom > one ? (zoom + 0x8000) >> 16 : 1;
}

void clamp_square_origin(const picture& within, Point& origin, int size)
{
    origin.v = to_short(std::min(std::max<int>(origin.v, 0), within.height - size));
    origin.h = to_short(std::min(std::max<int>(origin.h, 0), within.width - size));
}

Rect constrain_drag_rect(Point anchor, Point point, const DragConstraint& constraint)
{
    const Rect& bounds = constraint.bounds;
    int width = limited_extent(anchor.h, point.h, bounds.left, bounds.right, constraint.size.h);
    int height = limited_extent(anchor.v, point.v, bounds.top, bounds.bottom, constraint.size.v);
    const int signed_width = width < 0 ? -1 : 1, signed_height = height < 0 ? -1 : 1;
    width = std::abs(width);
    height = std::abs(height);
    if (constraint.aspect * height < width)
        width = int(constraint.aspect * height);
    else
        height = int(width / constraint.aspect);
    if (constraint.centred)
        return rect_between(anchor.v - height, anchor.h - width, anchor.v + height, anchor.h + width);
    return rect_between(anchor.v, anchor.h, anchor.v + signed_height * height, anchor.h + signed_width * width);
}

void invalidate_frisket_bounds()
{
    canvas* document = current_document();
    if (!document || !document->view)
        return;
    document->view->InvalidateWindowRect(
        widened_rect(document->PictureRectToVisibleWindowRect(&document->mask_bounds), 2));
}

void refresh_outline_if_friskets(DocumentView* view)
{
    const canvas* document = view->GetPicture();
    if (document->selection_is_mask || !list_is_empty(&document->friskets))
        set_frisket_outline_shown(view, true);
}
