#pragma once

#include "platform/windows/controls.h"
#include "platform/windows/dialogs.h"
#include "platform/windows/messages.h"
#include "platform/windows/window.h"

#include <string>

// A dialog that the platform builds itself: a captioned window over its owner, with controls, that runs until it ends.
class DialogWindow
{
public:
    DialogWindow(HWND owner, const std::wstring& title);
    virtual ~DialogWindow();
    DialogWindow(const DialogWindow&) = delete;
    DialogWindow& operator=(const DialogWindow&) = delete;

    int Run(); // what `End` was given

protected:
    virtual void Command(int id, int event, HWND control) = 0; // the close button comes as IDCANCEL
    virtual void Paint(HDC context, const RECT& client);
    virtual void Resized(SIZE client); // also before the dialog appears
    virtual bool PressKey(int key);    // before the controls see it

    void SetSize(SIZE client, bool resizable = false); // centred over the owner, within the desktop
    HWND Add(const wchar_t* class_name, const std::wstring& text, uint32_t style, const RECT& place, int id,
             uint32_t extended_style = 0);
    void FocusFirst(HWND control) { m_first_focus = control; } // when the dialog appears
    void End(int answer);

    HWND m_window = nullptr;

private:
    static LRESULT Procedure(HWND window, UINT message, WPARAM w, LPARAM l);
    void FollowScreen(); // no larger than it is

    HWND m_owner;
    HWND m_first_focus = nullptr;
    SIZE m_full{}, m_least{}; // the latter within the desktop
    int m_answer = 0;
    bool m_ended = false;
};
