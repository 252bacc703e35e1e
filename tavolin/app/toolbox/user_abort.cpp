#include "tavolin/app/toolbox/user_abort.h"

#include "platform/windows/input.h"

namespace
{

bool aborted = false;

} // namespace

bool user_abort_pressed()
{
    // Each key is asked for, because an answer also forgets an earlier press.
    const bool escape = GetAsyncKeyState(VK_ESCAPE) != 0;
    const bool period = GetAsyncKeyState(VK_OEM_PERIOD) != 0;
    if (escape || (period && GetAsyncKeyState(VK_CONTROL) != 0))
        aborted = true;
    return aborted;
}

void clear_user_abort()
{
    aborted = false;
}
