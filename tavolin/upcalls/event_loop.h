#pragma once

#include "platform/toolbox/events.h"

#include <cstdint>

struct WindowRecord;

struct WindowKindRec;

// The program's one event loop. Events go to the records of the windows (see window_kinds.h), to the menus and to the
// keyboard commands; null events do the work that waits for a quiet moment.

void RunEventLoop(); // until quit_application agreed

// What the loop and the dispatcher tell each other about passing time, in ticks.
struct IdleState {
    bool background_work_armed = false;
    bool user_activity = false;
    uint32_t last_activity = 0;
    uint32_t sleep = 0; // for the next wait
    uint32_t requested_sleep = 0;
    uint32_t wait_start = 0;
};
void reset_idle_timer();

class MainDispatcher
{
public:
    static MainDispatcher& Instance();

    // Modal loops pass no state: they want no background work. True: wait again at once for the rest of the time.
    bool DispatchEvent(const EventRecord& event, IdleState* state);
};

void dispatch_mouse_down(const EventRecord& event);

// Keys wait until the brush is lifted, and come before whatever the hand does next.
void post_keys_after_stroke();

void update_window(const EventRecord& event); // lets a window draw what waits for it
void update_all_windows();
void redraw_windows();                                 // while nothing else is done: all input stays where it waits
uint32_t idle_adjust_cursor(const EventRecord& event); // for what lies under the mouse; how long it may stay, in ticks

// For events that are not for a modal dialog's own items: documents only redraw, palettes go on working. `updated` runs
// after the current document was drawn.
void dialog_event_filter(const EventRecord& event, WindowRecord* dialog, void (*updated)() = nullptr);

// While a dialog or a message waits for an answer, recovery copies are made of documents as they were when the first
// one opened: some dialogs show in them what they will do.
void follow_waiting(bool begins);
struct AnswerWait {
    AnswerWait() { follow_waiting(true); }
    ~AnswerWait() { follow_waiting(false); }
    AnswerWait(const AnswerWait&) = delete;
    AnswerWait& operator=(const AnswerWait&) = delete;
};

void redraw_menu_bar_soon();
void forget_clicked_window(const WindowKindRec& record);

// Quitting is possible while the loop waits for events, and nowhere else.
bool loop_is_waiting();

bool& application_is_active();
