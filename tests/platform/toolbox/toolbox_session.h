#pragma once

#include "platform/drawing/context.h"
#include "platform/screen/memory_screen.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/menus.h"
#include "platform/toolbox/port.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/toolbox/windows.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/window.h"

#include <vector>

// A program as small as can be: a main window with a place for documents, and a toolbox session.
class ToolboxSession
{
public:
    ToolboxSession()
    {
        static const bool s_registered = [] {
            RegisterClass(
                {.name = L"test main", .procedure = MainProcedure, .background = GetSysColorBrush(COLOR_BTNSHADOW)});
            RegisterClass({.name = L"test window", .procedure = SubProcedure});
            RegisterClass({.name = L"test document", .procedure = SubProcedure});
            return true;
        }();
        (void)s_registered;
        session.main_window = CreateWindowExW(0, L"test main", L"Test", WS_OVERLAPPEDWINDOW | WS_CLIPCHILDREN, 0, 0,
                                              1024, 768, nullptr, 0, nullptr, nullptr);
        session.client_window = CreateWindowExW(0, L"mdiclient", L"", WS_CHILD | WS_VISIBLE | WS_CLIPCHILDREN, 0, 0,
                                                1024, 768, session.main_window, 0, nullptr, nullptr);
        session.window_mode = 1;
        session.sub_class = L"test window";
        session.document_class = L"test document";
        Qmw_InitSession(session);
        Qmw_InitGlobals(nullptr);
        InitWindows();
        ShowWindow(session.main_window, SW_SHOW);
        Settle();
    }

    ~ToolboxSession()
    {
        for (const int16_t id : m_menus)
            DisposeMenu(GetMenuHandle(id));
        Qmw_ExitSession();
        DestroyWindow(session.main_window);
        MacSetPort(nullptr);
    }

    WindowPtr Open(const Rect& content, int16_t definition, WindowPtr behind = nullptr)
    {
        const uint8_t title[] = "\4Test";
        return NewCWindow(nullptr, &content, title, true, definition, behind, true, 0);
    }

    MenuHandle AddMenu(int16_t id, const std::wstring& title, const char* pascal_items)
    {
        const MenuHandle menu = NewMenuUnicode(id, title);
        MacAppendMenu(menu, reinterpret_cast<ConstPascal>(pascal_items));
        MacInsertMenu(menu, 0);
        m_menus.push_back(id);
        return menu;
    }

    // Takes events until none is left; updates are answered.
    std::vector<EventRecord> Settle()
    {
        std::vector<EventRecord> events;
        for (EventRecord event; GetNextEvent(everyEvent, &event);) {
            events.push_back(event);
            if (event.what != updateEvt)
                continue;
            const auto window = reinterpret_cast<WindowPtr>(event.message);
            BeginUpdate(window);
            EndUpdate(window);
        }
        return events;
    }

    MemoryScreen screen;
    SessionInit session;

private:
    static LRESULT MainProcedure(HWND window, UINT message, WPARAM w, LPARAM l)
    {
        switch (message) {
        case WM_INITMENUPOPUP:
            return Qmw_InitMenuMsg(window, message, w, l);
        case WM_KEYDOWN:
        case WM_KEYUP:
            return Qmw_EventKey(window, message, w, l);
        default:
            return Qmw_EventMouse(window, message, w, l);
        }
    }

    static LRESULT SubProcedure(HWND window, UINT message, WPARAM w, LPARAM l)
    {
        switch (message) {
        case WM_PAINT:
            return Qmw_EventUpdate(window);
        case WM_ACTIVATE:
        case WM_MDIACTIVATE:
        case WM_MOUSEACTIVATE:
            return Qmw_EventActivate(window, message, w, l);
        case WM_KEYDOWN:
        case WM_KEYUP:
        case WM_SYSKEYDOWN:
        case WM_SYSKEYUP:
            return Qmw_EventKey(window, message, w, l);
        case WM_MOUSEWHEEL:
            return Qmw_EventMouseWheel(window, message, w, l);
        case WM_ERASEBKGND:
            return Qmw_WindChange(window, message, w, l);
        case WM_SYSCOMMAND:
            if (Qmw_SysCommand(false, window, w))
                return 0;
            break;
        default:
            break;
        }
        return Qmw_EventMouse(window, message, w, l);
    }

    std::vector<int16_t> m_menus;
};
