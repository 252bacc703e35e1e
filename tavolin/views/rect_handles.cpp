#include "tavolin/views/rect_handles.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/rects.h"

RectPart rect_handle_hit(const canvas& document, Point window_point, const Rect& rect, int reach)
{
    if (is_empty_rect(rect))
        return RectPart::Outside;
    const Point point = document.WindowToPicturePoint(window_point);
    const int near = int((int64_t(reach) * document.InverseZoom() + 0x8000) >> 16);
    if (point.h < rect.left - near || point.h >= rect.right + near || point.v < rect.top - near ||
        point.v >= rect.bottom + near)
        return RectPart::Outside;

    enum Band { first, middle, last };
    const auto band = [near](int at, int begin, int end) {
        return at < begin + near ? first : at >= end - near ? last : middle;
    };
    constexpr RectPart parts[3][3] = {{RectPart::TopLeft, RectPart::Top, RectPart::TopRight},
                                      {RectPart::Left, RectPart::Inside, RectPart::Right},
                                      {RectPart::BottomLeft, RectPart::Bottom, RectPart::BottomRight}};
    return parts[band(point.v, rect.top, rect.bottom)][band(point.h, rect.left, rect.right)];
}
