#include "tavolin/views/window_placing.h"

#include "platform/drawing/theme.h"
#include "platform/windows/window.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/windows/program_windows.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/rects.h"
#include "tavolin/views/edit_area.h"

#include <algorithm>
#include <cmath>

bool documents_fill_the_room()
{
    return feature_enabled("FullScreenMode") || !feature_enabled("LegacyDocumentWindow");
}

Rect document_area_bounds()
{
    const HWND client = program_windows().client;
    RECT inside;
    GetClientRect(client, &inside);
    POINT corner = {0, 0};
    ClientToScreen(client, &corner);
    return {to_short(corner.y), to_short(corner.x), to_short(corner.y + inside.bottom),
            to_short(corner.x + inside.right)};
}

Rect window_bounds_for_picture(int width, int height, const Rect& room)
{
    constexpr int least_side = 100;
    for (const double factor :
         {1.0, 2.0 / 3, 1.0 / 2, 1.0 / 3, 1.0 / 4, 1.0 / 6, 1.0 / 8, 1.0 / 12, 1.0 / 16, 1.0 / 20, 0.0425}) {
        const auto side = [&](int pixels) {
            return std::max(int(std::lround(pixels * factor)) + scroll_bar_width(), least_side);
        };
        const int w = side(width), h = side(height);
        if (w <= rect_width(room) && h <= rect_height(room))
            return {room.top, room.left, to_short(room.top + h), to_short(room.left + w)};
    }
    return room;
}

Rect default_document_window_bounds(const canvas& document)
{
    const Rect room = document_area_bounds();
    if (documents_fill_the_room())
        return room;
    const int frame = theme::scaled(theme::caption_height);
    return window_bounds_for_picture(document.width, document.height,
                                     {to_short(room.top + frame), room.left, room.bottom, room.right});
}
