#include "platform/toolbox/controls.h"
#include "platform/toolbox/control_tracking.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/pictures.h"
#include "platform/toolbox/port_graphics.h"
#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/resources.h"
#include "platform/toolbox/text.h"

#include <algorithm>
#include <cstring>
#include <vector>

namespace
{
constexpr OSType control_type = 0x434E544C; // 'CNTL'

// All controls, those of a window in the order in which they were made.
std::vector<ControlRef>& all_controls()
{
    static std::vector<ControlRef> controls;
    return controls;
}

void copy_text(ConstPascal from, PascalBuffer to)
{
    if (from)
        std::memmove(to, from, size_t(from[0]) + 1);
    else
        to[0] = 0;
}

PartState part_state(const ControlRecord& control)
{
    PartState state;
    state.disabled = control.contrlHilite == kDisabledPart;
    state.pressed = control.contrlHilite != 0 && !state.disabled;
    state.checked = control.contrlValue != 0;
    state.focused = control.hasFocus;
    state.is_default = control.isDefault;
    return state;
}

std::wstring chosen_text(const ControlRecord& control)
{
    uint8_t text[256] = {};
    if (control.contrlMenu && control.contrlValue > 0)
        GetMenuItemText(control.contrlMenu, control.contrlValue, text);
    return pascal_to_wide(text);
}

// A picture in the middle of a button.
void draw_picture_button(const ControlRecord& control, const PartState& state)
{
    {
        PortGraphics graphics(*control.contrlOwner);
        draw_button_frame(graphics, native_rect(control.contrlRect), state);
    }
    const int16_t pressed = control.contrlMax > 0 ? control.contrlMax : control.contrlMin;
    const PicHandle picture = GetPicture(state.pressed ? pressed : control.contrlMin);
    if (!picture)
        return;
    Rect place = (*picture)->picFrame;
    const Rect& box = control.contrlRect;
    MacOffsetRect(&place, int16_t((box.left + box.right - place.left - place.right) / 2),
                  int16_t((box.top + box.bottom - place.top - place.bottom) / 2));
    DrawPicture(picture, &place);
}

void draw_control(const ControlRecord& control)
{
    const PartState state = part_state(control);
    if (control.contrlDefinition == pictureButProc) {
        draw_picture_button(control, state);
        return;
    }
    PortGraphics graphics(*control.contrlOwner);
    const RECT rect = native_rect(control.contrlRect);
    const std::wstring title = pascal_to_wide(control.contrlTitle);
    if (control.contrlDefinition != scrollBarProc)
        graphics.FillRect(rect, 0xFF000000 | rgb_word(control.contrlOwner->backColor));
    switch (control.contrlDefinition) {
    case checkBoxProc:
        draw_check_box(graphics, rect, title, state);
        break;
    case radioButProc:
        draw_radio_button(graphics, rect, title, state);
        break;
    case scrollBarProc:
        draw_scroll_bar(graphics, rect, scroll_state(control));
        break;
    case popupMenuProc:
        draw_pop_up(graphics, rect, chosen_text(control), state);
        break;
    default:
        draw_push_button(graphics, rect, title, state);
    }
}

// Draws again after a change, where the control can be seen.
void redraw(ControlRef control)
{
    if ((*control)->contrlVis && (*control)->contrlOwner && (*control)->contrlOwner->visible)
        Draw1Control(control);
}

void erase_control(ControlRef control)
{
    const CurrentPort current((*control)->contrlOwner);
    EraseRect(&(*control)->contrlRect);
}

int16_t part_of(const ControlRecord& control, Point point)
{
    if (!MacPtInRect(point, &control.contrlRect))
        return kNoPart;
    if (control.contrlDefinition == checkBoxProc || control.contrlDefinition == radioButProc)
        return inCheckBox;
    if (control.contrlDefinition != scrollBarProc)
        return inButton;
    static constexpr int16_t parts[] = {kNoPart, inUpButton, inDownButton, inPageUp, inPageDown, inThumb};
    const auto part = scroll_part(native_rect(control.contrlRect), scroll_state(control), {point.h, point.v});
    return parts[int(part)];
}
} // namespace

ScrollBarState scroll_state(const ControlRecord& control)
{
    using Part = ScrollBarState::Part;
    ScrollBarState state;
    state.minimum = control.contrlMin;
    state.maximum = control.contrlMax;
    state.position = control.contrlValue;
    state.page = control.contrlPage;
    state.disabled = control.contrlHilite == kDisabledPart;
    state.active = control.contrlHilite == inUpButton     ? Part::Back
                   : control.contrlHilite == inDownButton ? Part::Forward
                   : control.contrlHilite == inThumb      ? Part::Thumb
                                                          : Part::None;
    return state;
}

// Making and changing

ControlRef NewControl(WindowPtr window, const Rect* bounds, ConstPascal title, bool visible, int16_t value,
                      int16_t minimum, int16_t maximum, int16_t definition, Ref ref_con)
{
    const auto control = reinterpret_cast<ControlRef>(NewHandleClear(sizeof(ControlRecord)));
    if (!control)
        return nullptr;
    ControlRecord& record = **control;
    record.contrlOwner = window;
    record.contrlRect = *bounds;
    record.contrlVis = visible;
    record.contrlMin = minimum;
    record.contrlMax = maximum;
    record.contrlDefinition = definition;
    record.contrlRfCon = ref_con;
    record.contrlValue = value;
    copy_text(title, record.contrlTitle);
    if (definition == popupMenuProc)
        record.contrlMenu = MacGetMenu(minimum);
    all_controls().push_back(control);
    redraw(control);
    return control;
}

ControlRef GetNewControl(int16_t id, WindowPtr window)
{
    const Handle resource = GetResource(control_type, id);
    if (!resource || GetHandleSize(resource) < 23)
        return nullptr;
    Rect bounds;
    int16_t fields[5]; // value, visible, maximum, minimum, definition
    int32_t ref_con;
    std::memcpy(&bounds, *resource, 8);
    std::memcpy(fields, *resource + 8, 10);
    std::memcpy(&ref_con, *resource + 18, 4);
    uint8_t title[256] = {};
    const int64_t length = std::min<int64_t>((*resource)[22], GetHandleSize(resource) - 23);
    title[0] = uint8_t(length);
    std::memcpy(title + 1, *resource + 23, size_t(length));
    return NewControl(window, &bounds, title, fields[1] != 0, fields[0], fields[3], fields[2], fields[4], ref_con);
}

void DisposeControl(ControlRef control)
{
    const auto& controls = all_controls(); // its window may have taken it along
    if (std::find(controls.begin(), controls.end(), control) == controls.end())
        return;
    HideControl(control);
    std::erase(all_controls(), control);
    DisposeHandle(plain_handle(control));
}

void KillControls(WindowPtr window)
{
    std::erase_if(all_controls(), [&](ControlRef control) {
        if ((*control)->contrlOwner != window)
            return false;
        DisposeHandle(plain_handle(control));
        return true;
    });
}

void SetControlValue(ControlRef control, int16_t value)
{
    ControlRecord& record = **control;
    const bool limited = record.contrlDefinition != popupMenuProc && record.contrlDefinition != pictureButProc;
    const int16_t kept =
        limited ? std::clamp(value, record.contrlMin, std::max(record.contrlMin, record.contrlMax)) : value;
    if (std::exchange(record.contrlValue, kept) != kept)
        redraw(control);
}

int16_t GetControlValue(ControlRef control)
{
    return (*control)->contrlValue;
}

void SetControlMinimum(ControlRef control, int16_t minimum)
{
    (*control)->contrlMin = minimum;
    (*control)->contrlValue = std::max((*control)->contrlValue, minimum);
    redraw(control);
}

int16_t GetControlMinimum(ControlRef control)
{
    return (*control)->contrlMin;
}

void SetControlMaximum(ControlRef control, int16_t maximum)
{
    (*control)->contrlMax = maximum;
    (*control)->contrlValue = std::max(std::min((*control)->contrlValue, maximum), (*control)->contrlMin);
    redraw(control);
}

int16_t GetControlMaximum(ControlRef control)
{
    return (*control)->contrlMax;
}

void SetControlTitle(ControlRef control, ConstPascal title)
{
    copy_text(title, (*control)->contrlTitle);
    redraw(control);
}

Ref GetControlReference(ControlRef control)
{
    return (*control)->contrlRfCon;
}

void SetControlAction(ControlRef control, ControlAction action)
{
    (*control)->contrlAction = action;
}

void HiliteControl(ControlRef control, int16_t part)
{
    if (std::exchange((*control)->contrlHilite, part) != part)
        redraw(control);
}

int16_t GetControlHilite(ControlRef control)
{
    return (*control)->contrlHilite;
}

void ShowControl(ControlRef control)
{
    (*control)->contrlVis = true;
    redraw(control);
}

void HideControl(ControlRef control)
{
    if (std::exchange((*control)->contrlVis, false))
        erase_control(control);
}

void MoveControl(ControlRef control, int16_t h, int16_t v)
{
    Rect& rect = (*control)->contrlRect;
    if ((*control)->contrlVis)
        erase_control(control);
    MacOffsetRect(&rect, int16_t(h - rect.left), int16_t(v - rect.top));
    redraw(control);
}

void SizeControl(ControlRef control, int16_t width, int16_t height)
{
    Rect& rect = (*control)->contrlRect;
    if ((*control)->contrlVis)
        erase_control(control);
    rect.right = int16_t(rect.left + width);
    rect.bottom = int16_t(rect.top + height);
    redraw(control);
}

void DrawControls(WindowPtr window)
{
    for (const ControlRef control : all_controls())
        if ((*control)->contrlOwner == window)
            Draw1Control(control);
}

void Draw1Control(ControlRef control)
{
    if (!(*control)->contrlVis)
        return;
    const CurrentPort current((*control)->contrlOwner);
    draw_control(**control);
}

// Following the mouse

int16_t FindControl(Point point, WindowPtr window, ControlRef* found)
{
    *found = nullptr;
    const auto& controls = all_controls();
    for (auto control = controls.rbegin(); control != controls.rend(); ++control) {
        const ControlRecord& record = ***control;
        if (record.contrlOwner != window || !record.contrlVis || record.contrlHilite == kDisabledPart)
            continue;
        if (const int16_t part = part_of(record, point)) {
            *found = *control;
            return part;
        }
    }
    return kNoPart;
}

bool mouse_still_down()
{
    Delay(1, nullptr);
    return StillDown();
}

void repeat_while_held(const std::function<bool()>& inside, const std::function<void()>& step)
{
    constexpr uint32_t first_pause = 20, pause = 3; // ticks
    step();
    uint32_t next = TickCount() + first_pause;
    while (mouse_still_down())
        if (inside() && int32_t(TickCount() - next) >= 0) {
            step();
            next = TickCount() + pause;
        }
}

namespace
{
Point local_mouse(WindowPtr window)
{
    const CurrentPort current(window);
    Point mouse;
    GetMouse(&mouse);
    return mouse;
}

int16_t track_button(ControlRef control, int16_t part)
{
    const WindowPtr window = (*control)->contrlOwner;
    bool inside = true;
    do {
        inside = part_of(**control, local_mouse(window)) == part;
        HiliteControl(control, inside ? part : int16_t(kNoPart));
    } while (mouse_still_down());
    inside = part_of(**control, local_mouse(window)) == part;
    HiliteControl(control, kNoPart);
    return inside ? part : int16_t(kNoPart);
}

int16_t track_arrow(ControlRef control, int16_t part, ControlAction action)
{
    const WindowPtr window = (*control)->contrlOwner;
    const auto inside = [&] { return part_of(**control, local_mouse(window)) == part; };
    HiliteControl(control, part);
    repeat_while_held(inside, [&] {
        if (action)
            action(control, part);
    });
    HiliteControl(control, kNoPart);
    return part;
}

int16_t choose_from_menu(ControlRef control)
{
    ControlRecord& record = **control;
    if (!record.contrlMenu)
        return kNoPart;
    const CurrentPort current(record.contrlOwner);
    Point corner = {record.contrlRect.top, record.contrlRect.left};
    LocalToGlobal(&corner);
    HiliteControl(control, inButton);
    const int32_t answer =
        PopUpMenuSelect(record.contrlMenu, corner.v, corner.h, std::max<int16_t>(record.contrlValue, 1));
    HiliteControl(control, kNoPart);
    const auto item = int16_t(answer & 0xFFFF);
    if (item == 0 || item == (*control)->contrlValue)
        return kNoPart;
    SetControlValue(control, item);
    return inButton;
}
} // namespace

void track_thumb(ControlRef control, Point start, const std::function<void()>& moved)
{
    const WindowPtr window = (*control)->contrlOwner;
    const RECT bar = native_rect((*control)->contrlRect);
    const RECT thumb = scroll_thumb(bar, scroll_state(**control));
    const bool stands = bar.bottom - bar.top >= bar.right - bar.left;
    const int grip = stands ? start.v - thumb.top : start.h - thumb.left;
    HiliteControl(control, inThumb);
    do {
        const Point mouse = local_mouse(window);
        const int place = (stands ? mouse.v : mouse.h) - grip;
        const int16_t before = (*control)->contrlValue;
        SetControlValue(control, int16_t(scroll_position(bar, scroll_state(**control), place)));
        if ((*control)->contrlValue != before)
            moved();
    } while (mouse_still_down());
    HiliteControl(control, kNoPart);
}

int16_t TrackControl(ControlRef control, Point start, ControlAction action)
{
    ControlRecord& record = **control;
    const int16_t part = record.contrlHilite == kDisabledPart ? int16_t(kNoPart) : part_of(record, start);
    if (part == kNoPart)
        return kNoPart;
    if (reinterpret_cast<intptr_t>(action) == -1)
        action = record.contrlAction;
    if (record.contrlDefinition == popupMenuProc)
        return choose_from_menu(control);
    if (part == inThumb) {
        const int16_t before = record.contrlValue;
        track_thumb(control, start, [] {});
        return (*control)->contrlValue != before ? part : int16_t(kNoPart);
    }
    return part >= inUpButton ? track_arrow(control, part, action) : track_button(control, part);
}

int16_t PressControl(ControlRef control)
{
    constexpr uint32_t flash = 8; // ticks
    if ((*control)->contrlHilite == kDisabledPart)
        return kNoPart;
    if ((*control)->contrlDefinition == popupMenuProc)
        return choose_from_menu(control);
    const bool check = (*control)->contrlDefinition == checkBoxProc || (*control)->contrlDefinition == radioButProc;
    const auto part = int16_t(check ? inCheckBox : inButton);
    HiliteControl(control, part);
    Delay(flash, nullptr);
    HiliteControl(control, kNoPart);
    return part;
}
