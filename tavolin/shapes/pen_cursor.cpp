#include "tavolin/shapes/pen_cursor.h"

#include "platform/toolbox/quickdraw.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/shapes/pen_path.h"
#include "tavolin/shapes/shape_hits.h"
#include "tavolin/upcalls/current_tool.h"

namespace
{

enum PenCursor : int16_t { kPen = 141, kJoins = 151, kCloses = 152, kContinues = 153, kQuickCurve = 212 };

PenCursor cursor_at(canvas& document, TNxPoint place, bool pen)
{
    const PenCursor elsewhere = pen ? kPen : kQuickCurve;
    const std::optional<PointHit> hit = find_point_hit(document, place);
    if (!hit || hit->part != PointPart::Anchor || !hit->outline->IsOpen())
        return elsewhere;
    const int last = int(hit->outline->points.size()) - 1;
    if (hit->index != 0 && hit->index != last)
        return elsewhere;
    const std::optional<PathEnd> end = continuable_end(document);
    if (!end || end->path != hit->outline)
        return pen ? kContinues : kQuickCurve;
    if (!pen)
        return kJoins;
    return hit->index == (end->is_first ? 0 : last) ? kContinues : kCloses;
}

} // namespace

void set_cursor_over_shapes(canvas& document, const EventRecord& event)
{
    Point place = event.where;
    GlobalToLocal(&place);
    set_cursor(cursor_at(document, document.WindowToPictureFixed(place), current_tool_kind() == ToolKind::ShapePen));
}
