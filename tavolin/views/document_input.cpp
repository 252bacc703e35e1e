#include "tavolin/views/document_input.h"

#include "bristlon/store/well.h"
#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/text.h"
#include "platform/toolbox/windows.h"
#include "platform/windows/input.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/windows/transient_popup.h"
#include "tavolin/brushes/brush_tracker.h"
#include "tavolin/brushes/methods.h"
#include "tavolin/colour/colour_pick.h"
#include "tavolin/commands/shortcuts.h"
#include "tavolin/document/marquee.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/framework/services/mouse_over_tracker.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/layers/wet/water_color_commands.h"
#include "tavolin/text/text_typing.h"
#include "tavolin/upcalls/command_scope.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/selections.h"
#include "tavolin/views/brush_creator_pad.h"
#include "tavolin/views/document_window.h"
#include "tavolin/views/navigator.h"
#include "tavolin/views/pen_memory.h"
#include "tavolin/views/ruler_input.h"
#include "tavolin/views/space_bar.h"
#include "tavolin/views/tools/tool_holder.h"

using Tools::current_tool;

namespace
{

constexpr uint32_t rest_sleep = 1;
constexpr uint32_t marquee_sleep = 4;
constexpr uint32_t flow_sleep = 1;
constexpr uint32_t quiet_sleep = 100;

enum Keys : uint32_t { kOption = optionKey, kCommand = cmdKey, kOptionShift = optionKey | shiftKey };

// Whether the current tool takes up the colour under the pointer, also from a document that is not the current one.
bool picks_colour(const DocMouseEvent& event)
{
    const uint32_t keys = event.ToolModifiers();
    switch (current_tool_kind()) {
    case ToolKind::Brush:
        return keys == kOption && !is_cloning_method(current_variant());
    case ToolKind::LayerAdjuster:
        return keys == kOptionShift;
    case ToolKind::Crop:
        return keys == kOption;
    case ToolKind::ShapeRectangle:
    case ToolKind::ShapeOval:
    case ToolKind::Text:
    case ToolKind::PaintBucket:
        return keys == kOption || keys == kCommand;
    case ToolKind::Dropper:
        return true;
    default:
        return false;
    }
}

void show_pointer_place(Point place)
{
    static Point shown = {-1, -1};
    if (place == shown)
        return;
    shown = place;
    uint8_t text[256];
    wide_to_pascal(std::to_wstring(place.h) + L", " + std::to_wstring(place.v), text);
    SetObjectsText(objects::info_xy, text, true);
}

// Shift with 1, 2 or 3: where a selection lets the brush paint. Where digits are typed with Shift, they are digits.
bool choose_drawing_mode(const EventRecord& event)
{
    constexpr uint32_t first_key = 18, last_key = 20; // of the digits
    const uint32_t key = event.message >> 8 & 0xFF, typed = event.message & 0xFF;
    if ((event.modifiers & (cmdKey | shiftKey | controlKey)) != shiftKey || key < first_key || key > last_key ||
        (typed >= '0' && typed <= '9') || !get_current_edit_area())
        return false;
    set_and_record_frisket_draw_mode(int(key - first_key));
    return true;
}

bool in_tool_area(const DocMouseEvent& event)
{
    const Rect area = event.editArea->GetToolRect();
    return MacPtInRect(event.WindowPoint(), &area);
}

// Layouts see by this number that the painter has turned to a document.
void count_press()
{
    if (auto* const count = DataBinding::find_source<int32_t>("painting-focus-count"))
        count->SetValue(count->GetValue() + 1);
}

// Translucent palettes under the pointer go while a tool is at work, and come back.
void let_palettes_make_way(bool works)
{
    using Framework::MouseOverTracker;
    if (!feature_enabled("MouseOverTracker"))
        return;
    MouseOverTracker& tracker = Framework::get_mouse_over_tracker();
    tracker.SetMode(works ? MouseOverTracker::Mode::Pressed : MouseOverTracker::Mode::Hover);
    if (!works)
        tracker.Reset();
}

} // namespace

bool stroke_goes_on()
{
    return current_tool().HasPainted() && current_tool().UsesBrush() && GetKeyState(VK_LBUTTON) < 0;
}

bool is_document_busy()
{
    return current_tool().HasPainted() || color_pick_is_tracked() || ruler_is_dragged();
}

bool pick_from_other_document(const DocMouseEvent& event)
{
    if (!in_tool_area(event) || !picks_colour(event))
        return false;
    pick_color_at_click(event, current_tool_kind() == ToolKind::Brush && use_multi_color_loading());
    return true;
}

void edit_area_mouse_down(const DocMouseEvent& event)
{
    close_transient_popup();
    if (current_tool().HasPainted())
        return;
    count_press();
    BLEventHandler* const pad = event.editArea->GetPadHandler();
    if (pad && pad->MouseDown(event))
        return;
    follow_space_bar();
    if (ruler_mouse_down(event) || !in_tool_area(event))
        return;
    const CurrentPort port(event.window); // for tools that follow the mouse until its release
    let_palettes_make_way(true);
    current_tool().MouseDown(event);
}

void edit_area_mouse_move(const DocMouseEvent& event)
{
    if (ruler_mouse_move(event))
        return;
    current_tool().MouseMove(event);
    if (color_pick_is_tracked())
        pick_color_move(event);
}

void edit_area_mouse_up(const DocMouseEvent& event)
{
    let_palettes_make_way(false);
    if (ruler_mouse_up(event))
        return;
    if (BLEventHandler* const pad = event.editArea->GetPadHandler())
        pad->MouseUp(event);
    // The brush in use has: not the tool's own, behind which it waits.
    const bool painted = current_tool().HasPainted() && current_tool().UsesBrush() && !current_tool().UsesOwnVariant();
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
    TrackMouseEvent(event.editArea->GetWindow()->native, TME_LEAVE); // what is shown at the pointer goes with it
    constexpr int16_t pick_cursor = 204;
    if (BLEventHandler* const pad = event.editArea->GetPadHandler())
        pad->AdjustCursor(event);
    if (event.editArea != get_current_edit_area()) {
        set_cursor(in_tool_area(event) && picks_colour(event) ? pick_cursor : cursor_arrow, true);
        return;
    }
    if (menu_bar_is_modal())
        return;
    follow_space_bar();
    if (in_tool_area(event)) {
        show_pointer_place(event.PicturePoint());
        current_tool().AdjustCursor(event);
        return;
    }
    set_cursor(cursor_arrow);
    current_tool().HideFeedback(*event.editArea, true);
}

void document_key_down(const EventRecord& event)
{
    follow_pens(); // an end that has just left keeps its own tool
    const uint32_t typed = event.message & 0xFF;
    if (typed == kEscapeCharacter && close_navigator())
        return;
    const bool deletes = typed == kBackspaceCharacter || typed == kDeleteCharacter;
    if ((deletes && current_tool().DeleteKey()) || text_key_down(event))
        return;
    if (deletes && GetKeyState(VK_LBUTTON) < 0) {
        CommandScope::LetGo(); // the drag is given up, where it can be; the chosen layer is never meant
        return;
    }
    if (choose_drawing_mode(event) || run_shortcut(event))
        return;
    const bool document_is_open = get_current_edit_area() != nullptr;
    switch (typed) {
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
    end_hand_of_space_bar();
    follow_pens();
    DbryEditArea* const area = get_current_edit_area();
    if (!area)
        return quiet_sleep;
    if (current_tool().FollowRest())
        return rest_sleep;
    uint32_t sleep = quiet_sleep;
    if (!is_document_busy()) {
        area->RefreshLayerMarks();
        area->GetDocWindow()->UpdateButtons();
        if (const IdleFlow flow = flow_idle_water_color(); flow != IdleFlow::Ended)
            sleep = flow == IdleFlow::InStep ? 0 : flow_sleep;
    }
    if (current_tool().Animate(*area))
        sleep = std::min(sleep, marquee_sleep);
    if (!area->GetPicture()->selection_active || !area->GetPicture()->marquee_shown)
        return sleep;
    draw_selection_marquee(area, true);
    return std::min(sleep, marquee_sleep);
}
