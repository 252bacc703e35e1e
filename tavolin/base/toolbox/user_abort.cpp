#include "tavolin/base/toolbox/user_abort.h"

#include "platform/windows/input.h"

namespace
{

constexpr int was_pressed = 1, is_down = 0x8000;

bool aborted = false;

} // namespace

bool user_abort_pressed()
{
    // Each key is asked for, because an answer also forgets the presses so far.
    const bool escape = GetAsyncKeyState(VK_ESCAPE) & was_pressed;
    const bool period = GetAsyncKeyState(VK_OEM_PERIOD) & was_pressed;
    const bool control = GetAsyncKeyState(VK_CONTROL) & (was_pressed | is_down);
    if (escape || (period && control))
        aborted = true;
    return aborted;
}

void clear_user_abort()
{
    user_abort_pressed(); // what was typed before was meant for something else
    aborted = false;
}
