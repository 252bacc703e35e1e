#include "tavolin/views/document_input.h"

#include "bristlon/store/well.h"
#include "tavolin/brushes/brush_tracker.h"
#include "tavolin/colour/colour_pick.h"
#include "tavolin/commands/shortcuts.h"
#include "tavolin/interface/cursors.h"
#include "tavolin/painting/wet_layers.h"
#include "tavolin/selection/marquee.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/space_bar.h"
#include "tavolin/views/tools/tool_holder.h"

using Tools::current_tool;

namespace
{

constexpr uint32_t marquee_sleep = 4;
constexpr uint32_t flow_sleep = 2;
constexpr uint32_t quiet_sleep = 100;

bool in_tool_area(const DocMouseEvent& event)
{
    const Rect area = event.editArea->GetToolRect();
    return MacPtInRect(event.WindowPoint(), &area);
}

} // namespace

bool is_document_busy()
{
    return current_tool().HasPainted() || color_pick_is_tracked();
}

void edit_area_mouse_down(const DocMouseEvent& event)
{
    if (current_tool().HasPainted())
        return;
    follow_space_bar();
    if (in_tool_area(event))
        current_tool().MouseDown(event);
}

void edit_area_mouse_move(const DocMouseEvent& event)
{
    current_tool().MouseMove(event);
    if (color_pick_is_tracked())
        pick_color_move(event, use_multi_color_loading());
}

void edit_area_mouse_up(const DocMouseEvent& event)
{
    const bool painted = current_tool().HasPainted() && current_tool().UsesBrush();
    current_tool().MouseUp(event);
    if (painted)
        notify_brush_tracker();
    if (color_pick_is_tracked())
        pick_color_end();
    current_tool().EndGesture();
    event.editArea->RefreshLayerMarks();
}

void edit_area_adjust_cursor(const DocMouseEvent& event)
{
    if (event.editArea != get_current_edit_area())
        return;
    follow_space_bar();
    if (in_tool_area(event)) {
        current_tool().AdjustCursor(event);
        return;
    }
    set_cursor(cursor_arrow);
    current_tool().HideFeedback(*event.editArea, true);
}

void document_key_down(const EventRecord& event)
{
    if (run_shortcut(event))
        return;
    const bool document_is_open = get_current_edit_area() != nullptr;
    switch (event.message & 0xFF) {
    case kEnterCharacter:
    case kReturnCharacter:
        if (document_is_open)
            current_tool().EnterKey();
        break;
    case kEscapeCharacter:
        current_tool().EscapeKey();
        break;
    default:
        break;
    }
}

uint32_t document_idle_step()
{
    DbryEditArea* const area = get_current_edit_area();
    if (!area)
        return quiet_sleep;
    uint32_t sleep = quiet_sleep;
    if (!is_document_busy()) {
        area->RefreshLayerMarks();
        if (flow_idle_water_color())
            sleep = flow_sleep;
    }
    if (!area->GetPicture()->selection_active || !area->GetPicture()->marquee_shown)
        return sleep;
    draw_selection_marquee(area, true);
    return std::min(sleep, marquee_sleep);
}
