#include "tavolin/engine/clone_points.h"
#include "tavolin/materials/clone_source.h"

#include "platform/toolbox/windows.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/inverting_pen.h"
#include "tavolin/document/rects.h"

namespace
{

constexpr int arm = 8; // window pixels

struct Marker {
    const canvas* source = nullptr; // that it is shown on, whichever it is by now
    Point point = {};
};

Marker& marker()
{
    static Marker state;
    return state;
}

// The clone source as a document whose window can be seen, or null.
const canvas* visible_source()
{
    const picture* source = clone_points().clone_source;
    if (!source || !source->is_canvas)
        return nullptr;
    const auto* document = static_cast<const canvas*>(source);
    const bool has_window = document->view && document->window && document->window->visible;
    return has_window && !is_empty_rect(document->view_state.visible_rect) ? document : nullptr;
}

void draw_crosshair(const canvas& source)
{
    const InvertingPen pen(source, source.view_state.visible_rect);
    const Point centre = source.PictureToWindowPoint(marker().point);
    pen.WindowLine({to_short(centre.v - arm), centre.h}, {to_short(centre.v + arm), centre.h});
    pen.WindowLine({centre.v, to_short(centre.h - arm)}, {centre.v, to_short(centre.h + arm)});
}

} // namespace

void draw_clone_source_marker(const canvas& document)
{
    if (marker().source == &document)
        draw_crosshair(document);
}

void show_clone_source_marker(int16_t h, int16_t v)
{
    const canvas* const source = visible_source();
    if (!source)
        return;
    hide_clone_source_marker();
    marker() = {source, {v, h}};
    draw_crosshair(*source);
}

void hide_clone_source_marker()
{
    if (const canvas* const source = visible_source())
        draw_clone_source_marker(*source); // which erases it
    clear_clone_marker_flag();
}

void clear_clone_marker_flag()
{
    marker().source = nullptr;
}
