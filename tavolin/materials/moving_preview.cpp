#include "tavolin/materials/moving_preview.h"

#include "platform/drawing/bitmap.h"
#include "platform/drawing/theme.h"
#include "tavolin/document/rects.h"

#include <algorithm>

void MovingPreview::Draw(Graphics& graphics)
{
    const RECT& place = Place();
    NativeBitmap picture(place.right - place.left, place.bottom - place.top);
    for (int v = 0; v < picture.Height(); ++v) {
        uint32_t* const row = picture.Row(v);
        std::fill_n(row, picture.Width(), theme::trough);
        ReadRow(to_short(v + m_moved.v), m_moved.h, to_short(picture.Width()), row);
        std::for_each_n(row, picture.Width(), [](uint32_t& pixel) { pixel |= 0xFF000000; });
    }
    graphics.DrawBitmap(picture, float(place.left), float(place.top));
    graphics.FrameRect(place, theme::border);
}

void MovingPreview::Click(const EventRecord& event)
{
    Point before = event.where, mouse = before;
    while (follow_mouse(mouse)) {
        m_moved = {to_short(m_moved.v + before.v - mouse.v), to_short(m_moved.h + before.h - mouse.h)};
        before = mouse;
        Redraw(true);
    }
}
