#include "tavolin/views/view_rotation.h"

#include "bristlon/shared/fixed_math.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/upcalls/brush_feedback.h"
#include "tavolin/views/document_window.h"

#include <cmath>
#include <numbers>

namespace
{

constexpr double pi = std::numbers::pi;

double within_turn(double angle)
{
    const double rest = std::fmod(angle, 2 * pi);
    return rest < 0 ? rest + 2 * pi : rest;
}

} // namespace

void set_view_rotation(DbryEditArea& area, double angle)
{
    DocumentViewState& state = area.GetPicture()->view_state;
    state.rotation = to_fixed(angle);
    const Fixed cosine = nearest_fixed(std::cos(angle));
    const Fixed sine = nearest_fixed(std::sin(angle));
    state.matrix = {cosine, sine, -sine, cosine};
    redraw_edit_area(area);
    if (DbryDocWindow* const window = area.GetDocWindow())
        window->UpdateScrollBars();
    publish_rotation_readout(true);
    invalidate_brush_ghost();
}

void set_current_view_rotation(double angle)
{
    if (DbryEditArea* const area = get_current_edit_area())
        set_view_rotation(*area, angle);
}

void publish_rotation_readout(bool redraw)
{
    const DbryEditArea* const area = get_current_edit_area();
    const double angle = area ? area->GetPicture()->view_state.rotation / 65536.0 : 0;
    SetObjectsValue(objects::canvas_rotation_angle, nearest_fixed(within_turn(angle)), redraw);
}

double settled_rotation(double angle, bool quarters)
{
    angle = within_turn(angle);
    if (angle < 0.03 * pi || angle > 1.97 * pi)
        return 0;
    if (!quarters)
        return angle;
    const int quarter = int(std::floor(angle / (pi / 2) + 0.5)) % 4;
    return quarter * (pi / 2);
}
