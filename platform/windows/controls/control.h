#pragma once

#include "platform/drawing/context.h"
#include "platform/drawing/control_parts.h"
#include "platform/windows/controls.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/window.h"

#include <memory>
#include <string>

// What all native controls share. Each window of a control class owns one object.
class Control
{
public:
    explicit Control(HWND window) : m_window(window) {}
    virtual ~Control() = default;
    Control(const Control&) = delete;
    Control& operator=(const Control&) = delete;

    // Controls answer their own messages and leave the rest to this.
    virtual LRESULT Handle(UINT message, WPARAM w, LPARAM l);

protected:
    virtual void Paint(HDC context, const RECT& client) = 0;
    virtual UINT ColourMessage() const { return WM_CTLCOLORBTN; }

    uint32_t Style() const { return uint32_t(GetWindowLong(m_window, GWL_STYLE)); }
    bool Enabled() const { return IsWindowEnabled(m_window); }
    bool Focused() const { return GetFocus() == m_window; }
    bool Hot() const { return m_hot; }
    RECT Client() const;
    const NativeFont& Font() const;
    int LineHeight() const;
    std::wstring Text() const { return GetWindowText(m_window); }
    void Redraw() const { InvalidateRect(m_window, nullptr, false); }
    void Report(int event) const; // WM_COMMAND to the parent
    void TakeFocus() const;       // at a press, unless it is WS_EX_NOACTIVATE

    const HWND m_window;

private:
    void PaintWindow();

    HFONT m_font = nullptr;
    bool m_hot = false; // the mouse is over it
};

constexpr int control_slot = -200; // of the window: its Control

template <class T>
LRESULT control_procedure(HWND window, UINT message, WPARAM w, LPARAM l)
{
    auto* control = reinterpret_cast<Control*>(GetWindowLong(window, control_slot));
    if (!control) {
        if (message == WM_NCCALCSIZE)
            return 0;
        if (message != WM_CREATE)
            return DefWindowProc(window, message, w, l);
        control = new T(window);
        SetWindowLong(window, control_slot, intptr_t(control));
    }
    if (message == WM_NCDESTROY) {
        SetWindowLong(window, control_slot, 0);
        delete control;
        return 0;
    }
    return control->Handle(message, w, l);
}

// The cursor is a standard one; none: the arrow.
void register_control_class(const wchar_t* name, WNDPROC procedure, const wchar_t* cursor);

template <class T>
void register_control(const wchar_t* name, const wchar_t* cursor = nullptr)
{
    register_control_class(name, control_procedure<T>, cursor);
}

// One function for each control, called by `register_native_controls`.
void register_button();
void register_static();
void register_edit();
void register_list_box();
void register_combo_box();
void register_scroll_bar();
void register_trackbar();
void register_tooltips();
void register_tabs();
