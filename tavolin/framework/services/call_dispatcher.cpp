#include "tavolin/framework/services/call_dispatcher.h"

#include "platform/windows/messages.h"
#include "platform/windows/window.h"

namespace Framework
{

namespace
{

constexpr UINT call_message = WM_USER + 22; // the callback, and whether it is the last call
constexpr const wchar_t* class_name = L"Daubery_CallDispatcher";

bool run(ICallDispatcherCallback* callback, bool final)
{
    if (!callback)
        return false;
    return final ? callback->Finish() : callback->Step();
}

LRESULT answer_calls(HWND window, UINT message, WPARAM w, LPARAM l)
{
    if (message == call_message)
        return run(reinterpret_cast<ICallDispatcherCallback*>(w), l != 0);
    return DefWindowProc(window, message, w, l);
}

HWND make_window()
{
    WindowClass description;
    description.name = class_name;
    description.procedure = answer_calls;
    RegisterClass(description);
    return CreateWindowExW(WS_EX_TRANSPARENT, class_name, L"", WS_POPUP, 0, 0, 100, 100, nullptr, 0, nullptr, nullptr);
}

} // namespace

bool BaseCallDispatcher::Dispatch(ICallDispatcherCallback* callback, bool final)
{
    return run(callback, final);
}

CallDispatcher::CallDispatcher() : m_window(make_window()) {}

CallDispatcher::~CallDispatcher()
{
    DestroyWindow(m_window);
}

bool CallDispatcher::Dispatch(ICallDispatcherCallback* callback, bool final)
{
    return IsWindow(m_window) && SendMessage(m_window, call_message, WPARAM(callback), final) != 0;
}

} // namespace Framework
