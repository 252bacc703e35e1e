#pragma once

#include "platform/toolbox/events.h"
#include "platform/toolbox/quickdraw.h"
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
