#include "tavolin/document/compositing/layer_outline.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/inverting_pen.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_walk.h"

#include <vector>

namespace
{

void draw_paths(const InvertingPen& pen, const ListLink& friskets, const picture& holder)
{
    const Fixed dh = holder.origin_h * 65536, dv = holder.origin_v * 65536;
    for (const frisket& path : list_members<frisket>(friskets)) {
        std::vector<TNxPoint> places = path.points;
        for (TNxPoint& place : places)
            place = {place.x + dh, place.y + dv};
        pen.Lines(places);
        draw_paths(pen, path.children, holder);
    }
}

} // namespace

void draw_layer_outline(cruiser* object)
{
    canvas* const document = document_of(*object);
    if (!document || !document->window || object->type == CruiserType::Text)
        return;
    const InvertingPen pen(*document);
    if (is_painted_layer(*object)) {
        const auto& painted = static_cast<const layer&>(*object);
        if (painted.masking_on && !list_is_empty(&painted.friskets))
            return draw_paths(pen, painted.friskets, painted);
    }
    pen.Frame(object->bounds);
}

void draw_view_line(DocumentView* view, TNxPoint from, TNxPoint to)
{
    if (canvas* document = view->GetPicture(); document->window)
        InvertingPen(*document).Line(from, to);
}
