#include "tavolin/document/picture_queries.h"

#include "platform/toolbox/quickdraw.h"
#include "platform/toolbox/windows.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/rects.h"

namespace
{

// Draws inverting into a document's window, inside its content.
class InvertingPen
{
public:
    explicit InvertingPen(canvas& document) : document_(document)
    {
        GetPort(&port_before_);
        MacSetPort(document.window);
        GetPenState(&pen_before_);
        PenNormal();
        PenMode(patXor);
        ClipRect(&document.view_state.content_rect);
    }
    ~InvertingPen()
    {
        ClipRect(&document_.window->portRect);
        SetPenState(&pen_before_);
        MacSetPort(port_before_);
    }
    InvertingPen(const InvertingPen&) = delete;
    InvertingPen& operator=(const InvertingPen&) = delete;

    // Picture points, 16.16.
    void Line(TNxPoint from, TNxPoint to) const
    {
        const Point start = document_.PictureFixedToWindowPoint(from), end = document_.PictureFixedToWindowPoint(to);
        MoveTo(start.h, start.v);
        MacLineTo(end.h, end.v);
    }

    void Frame(const Rect& bounds) const
    {
        const Fixed window_pixel = document_.InverseZoom();
        const Fixed left = bounds.left * 65536, right = bounds.right * 65536 - window_pixel;
        const Fixed top = bounds.top * 65536, bottom = bounds.bottom * 65536 - window_pixel;
        Line({left, top}, {right, top});
        Line({right, top}, {right, bottom});
        Line({right, bottom}, {left, bottom});
        Line({left, bottom}, {left, top});
    }

    void Paths(const ListLink& friskets, const picture& holder) const
    {
        const Fixed dh = holder.origin_h * 65536, dv = holder.origin_v * 65536;
        for (const frisket& path : list_members<frisket>(friskets)) {
            for (size_t i = 1; i < path.points.size(); ++i)
                Line({path.points[i - 1].x + dh, path.points[i - 1].y + dv},
                     {path.points[i].x + dh, path.points[i].y + dv});
            Paths(path.children, holder);
        }
    }

private:
    canvas& document_;
    GrafPort* port_before_ = nullptr;
    PenState pen_before_ = {};
};

} // namespace

void draw_layer_outline(cruiser* object)
{
    canvas* document = current_document();
    if (!document || !document->window || object->type == CruiserType::Text)
        return;
    const InvertingPen pen(*document);
    if (is_painted_layer(*object)) {
        const auto& painted = static_cast<const layer&>(*object);
        if (painted.masking_on && !list_is_empty(&painted.friskets))
            return pen.Paths(painted.friskets, painted);
    }
    pen.Frame(object->bounds);
}

void draw_view_line(DocumentView* view, TNxPoint from, TNxPoint to)
{
    if (canvas* document = view->GetPicture(); document->window)
        InvertingPen(*document).Line(from, to);
}
