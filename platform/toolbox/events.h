#pragma once

#include "platform/toolbox/types.h"

#include <string>
#include <vector>

struct Region;
using RgnHandle = Region**;

// Events as the program's loop reads them. They come in this order: posted and activate events,
// mouse and keys as they happened, updates, null events. Every call here, also one that only looks
// at the mouse or the keys, first fetches the input that is waiting, so a loop may simply poll.

enum EventKind : uint16_t {
    nullEvent = 0,
    mouseDown = 1, // the message is kTipBounced or 0
    mouseUp = 2,
    keyDown = 3,
    keyUp = 4,
    autoKey = 5,
    updateEvt = 6,   // the message is the window; comes again until BeginUpdate
    activateEvt = 8, // the message is the window
    osEvt = 15       // top byte of the message 0xFA: the mouse left the region of WaitNextEvent
};

enum EventMask : uint16_t {
    mDownMask = 1 << mouseDown,
    mUpMask = 1 << mouseUp,
    keyDownMask = 1 << keyDown,
    autoKeyMask = 1 << autoKey,
    updateMask = 1 << updateEvt,
    activMask = 1 << activateEvt,
    osMask = 1 << osEvt,
    everyEvent = 0xFFFF
};

enum EventModifier : uint16_t {
    activeFlag = 0x0001, // the window becomes active
    cmdKey = 0x0100,     // Ctrl
    shiftKey = 0x0200,
    alphaLock = 0x0400,
    optionKey = 0x0800, // Alt
    controlKey = 0x1000 // the right mouse button
};

// The press belongs to the one before (see `tip_bounced`).
constexpr uintptr_t kTipBounced = 1;

// Message of a key event: Mac Roman character in the low byte, key code in the next, the typed
// character in UTF-16 in the upper half. With Ctrl a letter stays the letter.
enum KeyCharacter : uint8_t {
    kHomeCharacter = 1,
    kEnterCharacter = 3,
    kEndCharacter = 4,
    kHelpCharacter = 5, // Insert
    kBackspaceCharacter = 8,
    kTabCharacter = 9,
    kPageUpCharacter = 11,
    kPageDownCharacter = 12,
    kReturnCharacter = 13,
    kFunctionKeyCharacter = 16,
    kEscapeCharacter = 27,
    kLeftArrowCharacter = 28,
    kRightArrowCharacter = 29,
    kUpArrowCharacter = 30,
    kDownArrowCharacter = 31,
    kDeleteCharacter = 127
};

// Waits up to `sleep` ticks; the mouse leaving `mouse_region` (screen coordinates, may be null)
// ends the wait. False with a null event.
bool WaitNextEvent(uint16_t mask, EventRecord* event, uint32_t sleep, RgnHandle mouse_region);
bool GetNextEvent(uint16_t mask, EventRecord* event); // without waiting
bool OSEventAvail(uint16_t mask, EventRecord* event); // leaves the event in the queue
Err PPostEvent(uint16_t what, uint32_t message, uint16_t modifiers);
void FlushEvents(uint16_t mask, uint16_t stop_mask);

uint32_t TickCount();  // sixtieths of a second
uint32_t GetDblTime(); // ticks between the two presses of a double click
void Delay(uint32_t ticks, uint32_t* end_or_null);
void SysBeep(int16_t duration);
[[noreturn]] void ExitToShell();

void GetMouse(Point* point);    // in the current port; where the button went up, until that event is taken
bool StillDown();               // since the press that was last handed out
bool Button();                  // any mouse button or the pen's tip
void GetKeys(uint8_t keys[16]); // key k is bit k % 8 of byte k / 8
uint16_t current_modifiers();   // as an event would have them now

// The files of the command line; `kind` 0 = open.
void GetAppParms(int16_t* kind, int16_t* count, std::vector<std::wstring>* files);

// Handlers are asked before menus open (class 'menu') and when the wheel turns (class 'mous',
// kind 10). Answer -9874 = not handled.
struct EventType {
    OSType eventClass;
    uint32_t eventKind;
};

struct ToolboxEvent; // begins with an EventType
using EventRef = const ToolboxEvent*;
using EventHandler = Err (*)(void* call, EventRef event, void* data);

constexpr Err kEventNotHandled = -9874;
constexpr uint32_t kMenuOpening = 4; // of 'menu': parameter '----' is the menu
constexpr uint32_t kWheelMoved = 10; // of 'mous': 'kmod' uint32, 'mloc' Point, 'mwdl' int32 (120 a step)

void* GetApplicationEventTarget();
Err InstallEventHandler(void* target, EventHandler handler, int type_count, const EventType* types, void* data);
EventType event_type(EventRef event);
bool GetEventParameter(EventRef event, OSType name, void* value);

Err Gestalt(OSType selector, int32_t* answer); // fails for everything that is not there, such as 'qtim'
