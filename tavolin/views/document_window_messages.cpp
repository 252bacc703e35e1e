#include "tavolin/views/document_window.h"

#include "platform/screen/region.h"
#include "platform/toolbox/port.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/toolbox/regions.h"
#include "platform/toolbox/windows.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/window.h"
#include "riplib/tile.h"
#include "tavolin/base/content/features.h"
#include "tavolin/document/compositing/view_rendering.h"
#include "tavolin/document/rects.h"
#include "tavolin/undo/memory_shortage.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/event_loop.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/views/context_menus.h"
#include "tavolin/views/document_controls.h"
#include "tavolin/views/document_input.h"
#include "tavolin/views/pen_memory.h"
#include "tavolin/views/ruler_input.h"
#include "tavolin/views/tools/tool_holder.h"
#include "tavolin/views/view_gestures.h"
#include "tavolin/views/view_zoom.h"

// What the window system tells a document window. Pointer and pen go to the current tool without a detour through the
// toolbox's events, which would cost time while painting.

namespace
{

constexpr int document_slot = 36;                                       // of the native window: its DbryDocWindow
constexpr uintptr_t idle_timer = 1, help_timer = 3, refining_timer = 4; // the magnifier has 2
constexpr POINT least_size = {40, 60};

constexpr uint32_t rest_before_refining = 200; // milliseconds without a hasty redraw
constexpr int refined_at_once = 4 * tile_size; // pixels of the picture, each way

bool is_mouse_message(UINT message)
{
    return message >= WM_MOUSEFIRST && message < WM_MOUSEWHEEL;
}

LRESULT doc_window_proc(HWND native, UINT message, WPARAM wparam, LPARAM lparam)
{
    auto* const window = reinterpret_cast<DbryDocWindow*>(GetWindowLong(native, document_slot));
    LRESULT answer = 0;
    const auto handle = [&] {
        try {
            answer = window->HandleMessage(message, wparam, lparam);
        } catch (const std::exception&) {
            if (is_mouse_message(message) || message == WM_CAPTURECHANGED) // the tool does not know how far it came
                Tools::current_tool().CancelStroke();
            throw;
        }
    };
    run_within_memory(handle);
    return answer;
}

// A press in the picture takes the mouse until its release. When another program or a dialog takes it away, the release
// never comes, and what the press began ends here. Not while a tool is at work on a message: it ends by itself, or
// right after.
class ToolAtWork
{
public:
    explicit ToolAtWork(HWND window) : m_window(window), m_held(GetCapture() == window) { ++count(); }
    ~ToolAtWork() { --count(); }
    ToolAtWork(const ToolAtWork&) = delete;

    static bool IsAny() { return count() > 0; }
    bool HasLostMouse() const { return m_held && GetCapture() != m_window; }

private:
    static int& count()
    {
        static int works = 0;
        return works;
    }
    const HWND m_window;
    const bool m_held;
};

void end_gesture_without_release(HWND native)
{
    if (!is_document_busy())
        return;
    POINT place = message_point(LPARAM(GetMessagePos()));
    ScreenToClient(native, &place);
    const DocMouseEvent event = DocMouseEvent::FromWindowMessage(native, 0, LPARAM(pack_words(place.x, place.y)));
    const ToolAtWork works(native);
    if (event.IsValid())
        edit_area_mouse_up(event);
}

void move_mouse(HWND native, const DocMouseEvent& event)
{
    bool lost = false;
    {
        const ToolAtWork works(native);
        edit_area_mouse_move(event);
        lost = works.HasLostMouse();
    }
    if (lost)
        end_gesture_without_release(native);
}

void idle_step(HWND native, UINT, uintptr_t id, uint32_t)
{
    KillTimer(native, id);
    const DocMouseEvent event = DocMouseEvent::FromCursor();
    if (event.IsValid() && !is_document_busy() && Tools::current_tool().UsesBrush())
        edit_area_adjust_cursor(event);
}

// Turns of the wheel that make no whole notch yet.
int whole_notches(int delta)
{
    static int remainder = 0;
    remainder += delta;
    const int notches = remainder / WHEEL_DELTA;
    remainder %= WHEEL_DELTA;
    return notches;
}

} // namespace

WNDPROC DbryDocWindow::TakeMessages()
{
    SetWindowLong(m_window->native, document_slot, intptr_t(this));
    return WNDPROC(SetWindowLong(m_window->native, GWL_WNDPROC, intptr_t(doc_window_proc)));
}

LRESULT DbryDocWindow::PassOn(UINT message, WPARAM wparam, LPARAM lparam)
{
    return CallWindowProc(m_shell_procedure, m_window->native, message, wparam, lparam);
}

void DbryEditArea::StartIdleTimer(uint32_t milliseconds)
{
    SetTimer(m_window->native, idle_timer, milliseconds, idle_step);
}

void DbryEditArea::RefineAtRest(const std::vector<Rect>& parts)
{
    for (const Rect& part : parts)
        m_coarse.insert({part.top / refined_at_once, part.left / refined_at_once});
    SetTimer(m_window->native, refining_timer, rest_before_refining, nullptr);
}

void DbryEditArea::Refine()
{
    if (is_document_busy() || GetKeyState(VK_LBUTTON) < 0) { // what is dragged may have drawn over the picture
        SetTimer(m_window->native, refining_timer, rest_before_refining, nullptr);
        return;
    }
    if (this == get_current_edit_area())
        Tools::current_tool().HideFeedback(*this, false);
    const uint32_t begin = GetTickCount();
    constexpr uint32_t longest = 20; // milliseconds: then events have their turn
    while (!m_coarse.empty() && GetTickCount() - begin < longest) {
        const auto [row, column] = *m_coarse.begin();
        m_coarse.erase(m_coarse.begin());
        constexpr int side = refined_at_once;
        refine_view(*this, common_rect(moved_rect({0, 0, side, side}, column * side, row * side), m_document.Whole()));
    }
    if (m_coarse.empty())
        KillTimer(m_window->native, refining_timer);
    else
        SetTimer(m_window->native, refining_timer, 1, nullptr);
    StartIdleTimer();
}

void DbryDocWindow::Paint()
{
    Tools::CTool& tool = Tools::current_tool();
    if (m_edit_area == get_current_edit_area())
        tool.HideFeedback(*m_edit_area, false);
    if (!tool.AllowsPartialRedraw())
        m_edit_area->Invalidate();
    BeginUpdate(m_window);
    std::vector<Rect> parts;
    for (const RECT& part : (*m_window->visRgn)->pixels->Rects())
        parts.push_back({to_short(part.top), to_short(part.left), to_short(part.bottom), to_short(part.right)});
    if (!parts.empty())
        render_window_rects(m_edit_area, parts);
    EndUpdate(m_window);
    m_edit_area->StartIdleTimer();
}

// A press may pick a colour from a document instead of making it the current one.
LRESULT DbryDocWindow::AnswerMouseActivate(UINT press)
{
    const DocMouseEvent event = DocMouseEvent::FromCursor();
    if (!event.IsValid() || event.editArea == get_current_edit_area())
        return MA_ACTIVATE;
    if (menu_bar_is_modal())
        return MA_NOACTIVATE;
    if (press != WM_LBUTTONDOWN || !pick_from_other_document(event))
        return MA_ACTIVATE;
    SetCapture(m_window->native); // for the release, wherever it comes
    return MA_NOACTIVATEANDEAT;
}

void DbryDocWindow::TakeKey(UINT message, LPARAM lparam)
{
    const DocMouseEvent event = DocMouseEvent::FromCursor();
    if (!event.IsValid())
        return;
    if (!is_document_busy())
        edit_area_adjust_cursor(event);
    if (message == WM_KEYUP || message == WM_SYSKEYUP)
        Tools::current_tool().KeyUp(event);
    else if (!(lparam & KEY_REPEATS))
        Tools::current_tool().KeyDown(event);
}

// True: the command means nothing while documents fill the program, or has been run.
bool DbryDocWindow::TakeSystemCommand(uint32_t command)
{
    if (menu_bar_is_modal() || !get_current_edit_area())
        return true;
    switch (command) {
    case SC_NEXTWINDOW:
    case SC_PREVWINDOW:
        select_next_document(command == SC_PREVWINDOW);
        return true;
    case SC_RESTORE:
        if (!full_screen_is_active())
            return feature_enabled("FullScreenMode");
        toggle_screen_mode();
        return true;
    case SC_MAXIMIZE:
        return m_edit_area->IsBrushCreatorPad() && !feature_enabled("FullScreenMode");
    case SC_CLOSE: // passed on, it becomes a press that only palettes answer
        PostMessage(m_window->native, WM_CLOSE, 0, 0);
        return true;
    case SC_KEYMENU:
        return false;
    default:
        return feature_enabled("FullScreenMode");
    }
}

LRESULT DbryDocWindow::HandleMessage(UINT message, WPARAM wparam, LPARAM lparam)
{
    const HWND native = m_window->native;
    if (is_mouse_message(message) && menu_bar_is_modal() && !Tools::current_tool().HasPainted())
        return PassOn(message, wparam, lparam); // to the dialog or the playback that goes on
    switch (message) {
    case WM_PAINT:
        Paint();
        return 0;
    case WM_ERASEBKGND:
        return 1;
    case WM_SIZE:
        FitToWindow();
        return PassOn(message, wparam, lparam);
    case WM_CLOSE:
        if (!menu_bar_is_modal())
            close_document(&m_document);
        return 0;
    case WM_MOUSEACTIVATE:
        return AnswerMouseActivate(high_word(uintptr_t(lparam)));
    case WM_SYSCOMMAND:
        return TakeSystemCommand(uint32_t(wparam) & ~0xFu) ? 0 : PassOn(message, wparam, lparam);
    case WM_CHILDACTIVATE:
        if (m_edit_area != get_current_edit_area()) {
            if (DbryDocWindow* const before = current_document_window())
                before->Activate(false);
            BringToFront();
            Activate(true);
        }
        return PassOn(message, wparam, lparam);
    case WM_GETMINMAXINFO:
        reinterpret_cast<MINMAXINFO*>(lparam)->min_track = least_size;
        return 0;
    case WM_HSCROLL:
        m_horizontal_scroll_bar->Scroll(wparam);
        return 0;
    case WM_VSCROLL:
        m_vertical_scroll_bar->Scroll(wparam);
        return 0;
    case WM_SETCURSOR:
        if (const DocMouseEvent event = DocMouseEvent::FromCursor(); event.IsValid()) {
            constexpr UINT rest = 166; // milliseconds
            if (!TrackHelpPoint(event.WindowPoint()))
                SetTimer(native, help_timer, rest, nullptr);
            if (!is_document_busy())
                edit_area_adjust_cursor(event);
        }
        return 1;
    case WM_TIMER:
        if (wparam == refining_timer) {
            m_edit_area->Refine();
            return 0;
        }
        if (wparam != help_timer)
            return PassOn(message, wparam, lparam);
        KillTimer(native, help_timer);
        if (GetCapture())
            return 0; // a button or the pen was pressed meanwhile
        if (const DocMouseEvent event = DocMouseEvent::FromCursor(); event.IsValid() && event.window == m_window)
            ShowHelpTip(event.WindowPoint());
        return 0;
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN:
    case WM_KEYUP:
    case WM_SYSKEYUP:
        TakeKey(message, lparam);
        return PassOn(message, wparam, lparam);
    case WM_MOUSEMOVE:
        reset_idle_timer();
        if (const DocMouseEvent event = DocMouseEvent::FromWindowMessage(native, wparam, lparam); event.IsValid())
            move_mouse(native, event);
        return 0;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
        reset_idle_timer();
        EndZoomTyping();
        SetFocus(native); // ends typing elsewhere
        follow_pen_of_press();
        Tools::current_tool().HideFeedback(*m_edit_area, true);
        if (const DocMouseEvent event = DocMouseEvent::FromWindowMessage(native, wparam, lparam); event.IsValid()) {
            const ToolAtWork works(native);
            edit_area_mouse_down(event);
            if (Tools::current_tool().HasPainted() && GetKeyState(VK_LBUTTON) >= 0) // a question took the release
                edit_area_mouse_up(event);
        }
        if (Tools::current_tool().HasPainted() || ruler_is_dragged())
            SetCapture(native);
        return 0;
    case WM_LBUTTONUP: {
        const ToolAtWork works(native);
        reset_idle_timer();
        if (const DocMouseEvent event = DocMouseEvent::FromWindowMessage(native, wparam, lparam); event.IsValid())
            edit_area_mouse_up(event);
        if (GetCapture() == native)
            ReleaseCapture();
        post_keys_after_stroke();
        return 0;
    }
    case WM_CAPTURECHANGED:
        if (!ToolAtWork::IsAny())
            end_gesture_without_release(native);
        return 0;
    case WM_RBUTTONUP:
        // The button on the side of a pen does not end its stroke.
        if (DocMouseEvent event = DocMouseEvent::FromCursor(); event.IsValid() && !is_document_busy()) {
            event.modifiers |= controlKey;
            edit_area_mouse_up(event);
        }
        return 0;
    case WM_RBUTTONDOWN:
        if (const DocMouseEvent event = DocMouseEvent::FromWindowMessage(native, wparam, lparam);
            event.IsValid() && !is_document_busy())
            show_tool_context_menu(event);
        return 0;
    case WM_MOUSELEAVE:
        Tools::current_tool().HideFeedback(*m_edit_area, true);
        return 1;
    case WM_GESTURE:
        reset_idle_timer();
        follow_view_gesture(*m_edit_area, gesture_of(wparam, lparam));
        return 0;
    case WM_MOUSEWHEEL:
        wheel_on_current_document(keys_of_mouse_message(wparam), whole_notches(int16_t(high_word(wparam))));
        return 0;
    default:
        return PassOn(message, wparam, lparam);
    }
}
