#include "platform/windows/native_window.h"
#include "platform/windows/services.h"

void DragAcceptFiles(HWND window, bool accept)
{
    if (live_window(window))
        window->accepts_files = accept;
}

void DragFinish(HDROP drop)
{
    delete drop;
}
