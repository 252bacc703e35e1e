#include "tavolin/views/view_gestures.h"

#include "bristlon/shared/fixed_math.h"
#include "platform/toolbox/windows.h"
#include "platform/windows/window.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/rects.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/tools/tool_holder.h"
#include "tavolin/views/view_rotation.h"
#include "tavolin/views/view_zoom.h"

#include <cmath>
#include <numbers>
#include <utility>

namespace
{

// Where the fingers were at the last step, and what was shown when they began.
struct Fingers {
    POINT place = {};
    int distance = 0;
    Fixed zoom = 0;
    TNxPoint held; // the point of the picture between them
    double rotation = 0;
};

Fingers& fingers()
{
    static Fingers state;
    return state;
}

Point window_point(const DbryEditArea& area, POINT place)
{
    ScreenToClient(area.GetWindow()->native, &place);
    return {to_short(place.y), to_short(place.x)};
}

void begin_zoom(DbryEditArea& area, const Gesture& gesture)
{
    const canvas& document = *area.GetPicture();
    fingers().distance = gesture.amount;
    fingers().zoom = document.view_state.zoom;
    fingers().held = document.WindowToPictureFixed(window_point(area, gesture.place));
}

void zoom(DbryEditArea& area, const Gesture& gesture)
{
    const Fingers& begin = fingers();
    if (begin.distance <= 0 || gesture.amount <= 0)
        return;
    const double scale = begin.zoom / 65536.0 * gesture.amount / begin.distance;
    show_picture_point_at(area, begin.held, window_point(area, gesture.place), to_fixed(scale));
}

void pan(DbryEditArea& area, POINT place)
{
    const POINT before = std::exchange(fingers().place, place);
    if (place.x != before.x || place.y != before.y)
        scroll_view(area, before.x - place.x, before.y - place.y);
}

} // namespace

double rotation_by_fingers(double start, double by)
{
    constexpr double full = 2 * std::numbers::pi, upright = 0.08744099552491591;
    const double rest = std::fmod(start + by, full);
    const double angle = rest < 0 ? rest + full : rest;
    return angle <= upright || angle >= full - upright ? 0 : angle;
}

void follow_view_gesture(DbryEditArea& area, const Gesture& gesture)
{
    if (Tools::current_tool().HasPainted()) // by the pen, while a hand rests on the screen
        return;
    switch (gesture.kind) {
    case GestureKind::Pan:
        if (gesture.begins)
            fingers().place = gesture.place;
        else
            pan(area, gesture.place);
        break;
    case GestureKind::Zoom:
        (gesture.begins ? begin_zoom : zoom)(area, gesture);
        break;
    case GestureKind::Turn:
        if (gesture.begins)
            fingers().rotation = area.GetPicture()->view_state.rotation / 65536.0;
        else
            set_view_rotation(area, rotation_by_fingers(fingers().rotation, gesture.amount / 65536.0));
        break;
    }
}
