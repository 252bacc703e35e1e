#pragma once

#include "platform/screen/memory_screen.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/windows/input.h"
#include "tavolin/upcalls/event_loop.h"

// Runs work as the event loop would: not while it waits.
template <class Work>
void between_events(Work&& work)
{
    EventRecord nothing = {};
    GetMouse(&nothing.where);
    LocalToGlobal(&nothing.where);
    MainDispatcher::Instance().DispatchEvent(nothing, nullptr);
    work();
}

// A program that has just started welcomes the painter. False once that is over; `turns` counts from 0.
inline bool leaves_welcome(MemoryScreen& screen, int& turns)
{
    if (++turns >= 60)
        return false;
    screen.Advance(200);
    if (turns % 20 == 0)
        screen.TypeKey(VK_ESCAPE, L"\x1B");
    screen.MoveMouse(3 + turns % 5, 300);
    return true;
}
