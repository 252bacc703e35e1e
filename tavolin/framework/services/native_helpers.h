#pragma once

#include "platform/windows/handles.h"
#include "platform/windows/window.h"
#include "tavolin/framework/core/unit_value.h"

#include <string>

namespace Framework
{

class Object;

namespace Win
{

// Who owns a native window. The inner one is the control that the pointer meets and that tips belong to.
class IWinObject
{
public:
    virtual ~IWinObject() = default;
    virtual HWND GetWindow() { return nullptr; }
    virtual HWND GetInnerWindow() { return nullptr; }
};

// Answers the messages of an existing window in front of that window's own procedure. A window has at most one.
class SubclassHelper : public virtual IWinObject
{
public:
    ~SubclassHelper() override; // lets go of its window
    SubclassHelper() = default;
    SubclassHelper(const SubclassHelper&) = delete;
    SubclassHelper& operator=(const SubclassHelper&) = delete;

    void Attach(HWND window);
    void AttachOwnWindow() { Attach(GetWindow()); }
    void Detach(HWND window);

    // True: answered, with `result`, which starts as -1.
    virtual bool HandleMessage(HWND window, UINT message, WPARAM w, LPARAM l, LRESULT& result) = 0;

    // What the window would do without this helper.
    LRESULT CallReplaced(HWND window, UINT message, WPARAM w, LPARAM l);

private:
    static LRESULT Procedure(HWND window, UINT message, WPARAM w, LPARAM l);

    HWND m_attached = nullptr;
    WNDPROC m_replaced = nullptr;
};

// The element behind a hosted control: it gets what the control tells its parent.
class IHostedControl
{
public:
    virtual ~IHostedControl() = default;
    virtual bool HandleHostMessage(UINT message, WPARAM w, LPARAM l, LRESULT& result) = 0;
};

// A child window that shows nothing itself and holds one native control.
class ControlHost
{
public:
    ControlHost() = default;
    virtual ~ControlHost(); // the window and its control go, too
    ControlHost(const ControlHost&) = delete;
    ControlHost& operator=(const ControlHost&) = delete;

    HWND Create(IHostedControl* hosted, HWND parent, const Utility::Bounds& place);
    virtual HWND GetHostWindow() const { return m_window; }
    void RestoreProc();

private:
    static LRESULT Procedure(HWND window, UINT message, WPARAM w, LPARAM l);

    HWND m_window = nullptr;
    IHostedControl* m_hosted = nullptr;
    WNDPROC m_replaced = nullptr;
};

} // namespace Win

// Whether an element stands in a dialog; asked once.
class DialogAncestry
{
public:
    explicit DialogAncestry(Object& element) : m_element(element) {}
    bool IsInDialog();

private:
    Object& m_element;
    bool m_tested = false;
    bool m_in_dialog = false;
};

// In the window's font.
SIZE measure_window_text(HWND window, const std::wstring& text);

} // namespace Framework
