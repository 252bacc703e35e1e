#pragma once

#include "platform/toolbox/menus.h"
#include "platform/toolbox/windows.h"

// Controls that stand in toolbox windows: buttons, scroll bars, pop-up menus.

struct ControlRecord;
using ControlRef = ControlRecord**;
using ControlHandle = ControlRef;
using ControlAction = void (*)(ControlRef control, int16_t part);

enum ControlDefinition : int16_t {
    pushButProc = 0,
    checkBoxProc = 1,
    radioButProc = 2,
    pictureButProc = 8, // `min` is the number of its picture, `max` above 0 that of the pressed one
    scrollBarProc = 16,
    popupMenuProc = 1008 // `min` is the menu's number, the value its chosen item
};

enum ControlPart : int16_t {
    kNoPart = 0,
    inButton = 10,
    inCheckBox = 11,
    inUpButton = 20,
    inDownButton = 21,
    inPageUp = 22,
    inPageDown = 23,
    inThumb = 129,
    kDisabledPart = 255
};

struct ControlRecord {
    ControlRef nextControl; // of the same window
    WindowPtr contrlOwner;
    Rect contrlRect;
    bool contrlVis;
    int16_t contrlHilite; // the pressed part, 0 none, 255 disabled
    int16_t contrlValue, contrlMin, contrlMax;
    int16_t contrlDefinition;
    Ref contrlRfCon;
    ControlAction contrlAction;
    uint8_t contrlTitle[256];
    int16_t contrlPage;    // scroll bars: how much is seen at once, 0 when unknown
    MenuHandle contrlMenu; // pop-up menus: their choices
    bool isDefault;        // the button that Return presses
    bool hasFocus;
};

ControlRef NewControl(WindowPtr window, const Rect* bounds, ConstPascal title, bool visible, int16_t value,
                      int16_t minimum, int16_t maximum, int16_t definition, Ref ref_con);
ControlRef GetNewControl(int16_t id, WindowPtr window); // from the resource 'CNTL'; null when missing
void DisposeControl(ControlRef control);
void KillControls(WindowPtr window);

void SetControlValue(ControlRef control, int16_t value); // kept between minimum and maximum
int16_t GetControlValue(ControlRef control);
void SetControlMinimum(ControlRef control, int16_t minimum);
int16_t GetControlMinimum(ControlRef control);
void SetControlMaximum(ControlRef control, int16_t maximum);
int16_t GetControlMaximum(ControlRef control);
void SetControlTitle(ControlRef control, ConstPascal title);
Ref GetControlReference(ControlRef control);
void SetControlAction(ControlRef control, ControlAction action);

void HiliteControl(ControlRef control, int16_t part);
int16_t GetControlHilite(ControlRef control);
void ShowControl(ControlRef control);
void HideControl(ControlRef control);
void MoveControl(ControlRef control, int16_t h, int16_t v);
void SizeControl(ControlRef control, int16_t width, int16_t height);

// Points are local to the window. Disabled controls are not found.
int16_t FindControl(Point point, WindowPtr window, ControlRef* control);

// Follows the mouse until its release; the part when it ends inside, else 0. The action repeats while a part of a
// scroll bar is held, never for the thumb, which moves the value at its release. Action -1: the control's own.
int16_t TrackControl(ControlRef control, Point start, ControlAction action);

// A press by key: buttons flash, pop-up menus open. The part, as from TrackControl.
int16_t PressControl(ControlRef control);

void DrawControls(WindowPtr window);
void Draw1Control(ControlRef control);
