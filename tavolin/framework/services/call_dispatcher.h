#pragma once

#include "platform/windows/handles.h"

// Runs calls on the UI thread, whoever asks.
namespace Framework
{

class ICallDispatcherCallback
{
public:
    virtual ~ICallDispatcherCallback() = default;
    virtual bool Step() = 0;
    virtual bool Finish() = 0;
};

// This one runs them where it is called.
class BaseCallDispatcher
{
public:
    virtual ~BaseCallDispatcher() = default;
    virtual bool Dispatch(ICallDispatcherCallback* callback, bool final); // Finish when it is final, else Step
};

// Waits until the UI thread has answered, also within a modal loop. Made and ended on the UI thread; false once it has
// ended its window.
class CallDispatcher : public BaseCallDispatcher
{
public:
    CallDispatcher();
    ~CallDispatcher() override;
    CallDispatcher(const CallDispatcher&) = delete;
    CallDispatcher& operator=(const CallDispatcher&) = delete;

    bool Dispatch(ICallDispatcherCallback* callback, bool final) override;

private:
    const HWND m_window;
};

} // namespace Framework
