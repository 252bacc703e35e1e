#include "tavolin/upcalls/window_procedures.h"

#include "mvxtheme/theme.h"
#include "platform/drawing/theme.h"
#include "platform/toolbox/dialog_focus.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/port.h"
#include "platform/toolbox/windows.h"
#include "platform/windows/messages.h"
#include "platform/windows/modal.h"
#include "platform/windows/window.h"
#include "tavolin/app/startup/process_entry.h"
#include "tavolin/base/content/application_defaults.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/windows/monitor_manager.h"
#include "tavolin/base/windows/program_windows.h"
#include "tavolin/base/windows/transient_popup.h"
#include "tavolin/base/windows/window_kinds.h"
#include "tavolin/document/canvas.h"
#include "tavolin/framework/core/item_factory.h"
#include "tavolin/framework/core/layout_loader.h"
#include "tavolin/interface/typing_field.h"
#include "tavolin/io/document_opening.h"
#include "tavolin/sketchbook/sketchbook.h"
#include "tavolin/text/text_commands.h"
#include "tavolin/touch/tactiva.h"
#include "tavolin/upcalls/event_loop.h"
#include "tavolin/upcalls/first_document.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/palettes.h"
#include "tavolin/upcalls/quitting.h"
#include "tavolin/views/document_input.h"
#include "tavolin/views/monitor_changes.h"
#include "tavolin/welcome/welcome_book.h"

#include <algorithm>
#include <deque>
#include <iterator>
#include <utility>

namespace
{

constexpr uint16_t first_toolbox_menu_item = 256;
constexpr UINT kAbortMessage = WM_USER + 1;

std::deque<std::wstring> dropped_files; // that nobody has opened yet

bool is_program_window(HWND window)
{
    return window && Qmw_GetwPtr(window);
}

// Elements of the interface that stand at its edges may change what is left for the palettes.
void tell_interface(const char* what)
{
    Framework::NotificationMap answers = Framework::ItemFactory::Instance().BroadcastNotification(what);
    if (answers["docked-area-changed"] == "true")
        arrange_palette_windows();
}

LRESULT resize_main_window(HWND window, WPARAM how)
{
    if (window != program_windows().main)
        return 0;
    arrange_palette_windows();
    if (how != SIZE_MINIMIZED)
        tell_interface("main-frame-resize");
    if (is_modal_state() && window_kind_rec(FrontWindow())) // the loops of native dialogs draw nothing behind them
        update_all_windows();
    return 0;
}

// The window manager learns the smallest size from this too.
LRESULT limit_frame_size(HWND window, RECT& wanted)
{
    if (window != program_windows().main)
        return 0;
    const ApplicationDefaults& defaults = ApplicationDefaults::Instance();
    wanted.right = std::max(wanted.right, wanted.left + defaults.GetInt("Application-Minimum-Width", 0));
    wanted.bottom = std::max(wanted.bottom, wanted.top + defaults.GetInt("Application-Minimum-Height", 0));
    return 1;
}

LRESULT on_display_change()
{
    static double laid_out_scale = theme::scale();
    MonitorManager::Instance().Refresh();
    if (std::exchange(laid_out_scale, theme::scale()) != theme::scale()) {
        destroy_top_level_elements();
        reload_layouts();
    }
    arrange_palette_windows();
    follow_monitors();
    return 0;
}

LRESULT activate_program(bool active)
{
    application_is_active() = active;
    if (!active && popup_option_on())
        close_transient_popup();
    Qmw_ActivateApp(active);
    return 0;
}

LRESULT answer_menu_command(HWND window, WPARAM wparam, LPARAM lparam)
{
    if (low_word(wparam) >= first_toolbox_menu_item && (wparam & 0xF000) != 0xF000) {
        Qmw_EventMenuSel(low_word(wparam), lparam);
        return 0;
    }
    return DefFrameProcW(window, program_windows().client, WM_COMMAND, wparam, lparam);
}

LRESULT close_program(HWND window)
{
    close_welcome_book();
    if (quit_application() && window == program_windows().main)
        Qmw_EventMenuSel(0xFFFF, 0);
    return 0;
}

LRESULT answer_main_window(HWND window, UINT message, WPARAM wparam, LPARAM lparam)
{
    switch (message) {
    case WM_CREATE:
        DragAcceptFiles(window, feature_enabled("DragAcceptFiles"));
        return 0;
    case WM_DESTROY:
        if (window == program_windows().main) {
            end_toolbox_session();
            MvxTheme_ClearThemeCache();
            program_windows().main = program_windows().client = nullptr;
        }
        return 0;
    case WM_SIZE:
        return resize_main_window(window, wparam);
    case WM_MOVE:
        if (window == program_windows().main && !IsIconic(window))
            tell_interface("main-frame-move");
        return 0;
    case WM_EXITSIZEMOVE:
        if (window == program_windows().main)
            tell_interface("main-frame-resize-complete");
        break;
    case WM_ACTIVATE:
    case WM_MOUSEACTIVATE:
        return Qmw_EventActivate(window, message, wparam, lparam);
    case WM_CLOSE:
        return close_program(window);
    case WM_QUERYENDSESSION: {
        Qmw_EndSession(true);
        const bool agreed = quit_application();
        Qmw_EndSession(false);
        return agreed;
    }
    case WM_ACTIVATEAPP:
        return activate_program(wparam != 0);
    case WM_SIZING:
        return limit_frame_size(window, *reinterpret_cast<RECT*>(lparam));
    case kWelcomeBookMessage:
        answer_welcome_book_message(wparam, lparam);
        return 0;
    case WM_POWERBROADCAST: // the machine goes to sleep, and may not wake up
        if (wparam == PBT_APMSUSPEND)
            Drafton::save_sketchbook(true);
        return 0;
    case WM_DISPLAYCHANGE:
        return on_display_change();
    case WM_THEMECHANGED:
        MvxTheme_ClearThemeCache();
        return 0;
    case kAbortMessage:
        throw ProgramAbort{};
    case WM_SETCURSOR:
    case WM_NCHITTEST:
    case WM_NCLBUTTONDOWN:
    case WM_NCLBUTTONUP:
    case WM_MOUSEMOVE:
    case WM_LBUTTONDOWN:
    case WM_LBUTTONUP:
    case WM_RBUTTONDOWN:
    case WM_RBUTTONUP:
        return Qmw_EventMouse(window, message, wparam, lparam);
    case WM_DRAWITEM:
    case WM_MEASUREITEM:
        return Qmw_MenuUserItem(window, message, wparam, lparam);
    case WM_NCACTIVATE:
        return Qmw_NCMessage(window, message, is_program_window(HWND(lparam)) ? 1 : wparam, lparam);
    case WM_NCCALCSIZE:
    case WM_NCPAINT:
        return Qmw_NCMessage(window, message, wparam, lparam);
    case WM_KEYDOWN:
    case WM_KEYUP:
    case WM_CHAR:
    case WM_DEADCHAR:
        Qmw_EventKey(window, message, wparam, lparam);
        return 0;
    case WM_COMMAND:
        return answer_menu_command(window, wparam, lparam);
    case WM_SYSCOMMAND:
        if (Qmw_SysCommand(true, window, wparam))
            return 0;
        break;
    case WM_GETDLGCODE:
        return text_is_edited() ? DLGC_WANTCHARS : 0;
    case WM_INITMENU:
        close_typing_field(true); // its change can then be undone from the menu
        return 1;
    case WM_INITMENUPOPUP:
        Qmw_InitMenuMsg(window, message, wparam, lparam);
        return 1;
    case WM_MENUSELECT:
        return Qmw_MenuSelect(window, message, wparam, lparam);
    case WM_ENTERIDLE:
        Qmw_EnterIdle(window, message, wparam, lparam);
        return 0;
    case WM_DROPFILES:
        handle_dropped_files(HDROP(wparam));
        return 0;
    case WM_MOUSEWHEEL:
        return Qmw_EventMouseWheel(window, message, wparam, lparam);
    default:
        break;
    }
    return DefFrameProcW(window, program_windows().client, message, wparam, lparam);
}

LRESULT answer_sub_window(HWND window, UINT message, WPARAM wparam, LPARAM lparam, bool document)
{
    const auto by_default = [&] {
        return document ? DefMDIChildProcW(window, message, wparam, lparam)
                        : DefWindowProcW(window, message, wparam, lparam);
    };
    switch (message) {
    case WM_CREATE:
        DragAcceptFiles(window, feature_enabled("DragAcceptFiles"));
        return by_default();
    case WM_ACTIVATE:
    case WM_CHILDACTIVATE:
    case WM_MDIACTIVATE:
        Qmw_EventActivate(window, message, wparam, lparam);
        return by_default();
    case WM_MOUSEACTIVATE:
        return Qmw_EventActivate(window, message, wparam, lparam);
    case WM_PAINT:
        return Qmw_EventUpdate(window) ? 0 : by_default();
    case WM_QUERYENDSESSION:
        return 1;
    case WM_ERASEBKGND:
    case WM_MOVE:
    case WM_SIZE:
    case WM_HSCROLL:
    case WM_VSCROLL:
    case WM_SIZING:
    case WM_MOVING:
        return Qmw_WindChange(window, message, wparam, lparam);
    case WM_EXITSIZEMOVE:
        follow_monitors();
        return Qmw_WindChange(window, message, wparam, lparam);
    case WM_SETCURSOR:
    case WM_NCHITTEST:
    case WM_MOUSEMOVE:
    case WM_LBUTTONDOWN:
    case WM_LBUTTONUP:
    case WM_RBUTTONDOWN:
    case WM_RBUTTONUP:
    case WM_NCLBUTTONDOWN:
    case WM_NCLBUTTONUP:
        return Qmw_EventMouse(window, message, wparam, lparam);
    case WM_GETMINMAXINFO:
        if (!Qmw_GetwPtr(window) || Qmw_GetMinMaxInfo(window, reinterpret_cast<MINMAXINFO*>(lparam)))
            return 0;
        return by_default();
    case WM_DRAWITEM:
    case WM_MEASUREITEM:
        return Qmw_UserItem(window, message, wparam, lparam);
    case WM_NCCALCSIZE:
    case WM_NCPAINT:
        return Qmw_NCMessage(window, message, wparam, lparam);
    case WM_NCACTIVATE:
        Qmw_NCMessage(window, message, application_is_active(), lparam);
        return 1;
    case WM_KEYDOWN:
    case WM_KEYUP:
    case WM_CHAR:
    case WM_DEADCHAR:
    case WM_SYSKEYDOWN:
    case WM_SYSKEYUP:
        Qmw_EventKey(window, message, wparam, lparam);
        return 0;
    case WM_GETDLGCODE:
        return (document ? text_is_edited() : text_field_has_keyboard(Qmw_GetwPtr(window))) ? DLGC_WANTCHARS : 0;
    case WM_COMMAND:
        Qmw_EventCommand(window, message, wparam, lparam);
        return by_default();
    case WM_SYSCOMMAND:
        return Qmw_SysCommand(false, window, wparam) ? 0 : by_default();
    case WM_INITMENUPOPUP:
        Qmw_FixupSystemMenu(window, message, wparam, lparam);
        return by_default();
    case WM_ENTERIDLE:
        Qmw_EnterIdle(window, message, wparam, lparam);
        return 0;
    case WM_MOUSEWHEEL:
        return Qmw_EventMouseWheel(window, message, wparam, lparam);
    case WM_DROPFILES:
        handle_dropped_files(HDROP(wparam));
        return 0;
    default:
        return by_default();
    }
}

// Some programs drop names between quotation marks.
std::wstring without_quotes(std::wstring path)
{
    if (path.starts_with(L'"'))
        path.erase(0, 1);
    if (path.ends_with(L'"'))
        path.pop_back();
    return path;
}

} // namespace

LRESULT MainWindowProc(HWND window, UINT message, WPARAM wparam, LPARAM lparam)
{
    if (touch_mode_is_on())
        get_tactiva().HandleShellMessage(window, message, wparam, lparam);
    return answer_main_window(window, message, wparam, lparam);
}

LRESULT SubWindowProc(HWND window, UINT message, WPARAM wparam, LPARAM lparam)
{
    return answer_sub_window(window, message, wparam, lparam, false);
}

LRESULT DocumentWindowProc(HWND window, UINT message, WPARAM wparam, LPARAM lparam)
{
    return answer_sub_window(window, message, wparam, lparam, true);
}

void abort_program()
{
    PostMessage(program_windows().main, kAbortMessage, 0, 0);
}

void handle_dropped_files(HDROP drop)
{
    if (!drop)
        return;
    // A dialog that is open keeps the keys.
    SetForegroundWindow(menu_bar_is_modal() ? nullptr : program_windows().main);
    std::ranges::transform(drop->paths, std::back_inserter(dropped_files), without_quotes);
    DragFinish(drop);
    close_welcome_book();    // it has no quiet moments
    PPostEvent(osEvt, 0, 0); // the loop has a quiet moment soon, but first come the keys that were pressed before
}

bool dropped_files_wait()
{
    MSG message;
    while (PeekMessage(&message, nullptr, WM_DROPFILES, WM_DROPFILES, PM_REMOVE))
        DispatchMessage(&message);
    return !dropped_files.empty();
}

void open_dropped_files()
{
    static bool opening = false;
    if (dropped_files.empty() || opening)
        return;
    if (touch_mode_is_on())
        get_tactiva().MakeWayForFile();
    if (menu_bar_is_modal() || is_document_busy())
        return;
    opening = true;
    while (!dropped_files.empty()) {
        const std::wstring path = dropped_files.front();
        dropped_files.pop_front();
        open_outside_file(path);
    }
    opening = false;
    // Some files are damaged, or no pictures.
    if (!touch_mode_is_on())
        open_paper_that_waited();
    else if (!current_document())
        get_tactiva().OpenGettingStartedIfIdle();
}
