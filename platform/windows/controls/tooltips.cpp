#include "platform/windows/controls/tooltips.h"

#include "platform/screen/screen.h"
#include "platform/windows/controls/control.h"

#include <algorithm>

namespace
{
constexpr uintptr_t wait_timer = 1, end_timer = 2;
constexpr UINT default_delay = 500, default_duration = 10'000; // milliseconds
constexpr int widest_tip = 320;                                // pixels at scale 1

struct Tool {
    TOOLINFO info;
    std::wstring text;
    bool asks = false; // for its text, when it is to appear
};

class Tooltip : public Control
{
public:
    explicit Tooltip(HWND window) : Control(window) { All().push_back(this); }
    ~Tooltip() override { std::erase(All(), this); }

    static std::vector<Tooltip*>& All()
    {
        static std::vector<Tooltip*> all;
        return all;
    }

    LRESULT Handle(UINT message, WPARAM w, LPARAM l) override
    {
        const auto* info = reinterpret_cast<const TOOLINFO*>(l);
        switch (message) {
        case TTM_ADDTOOLW:
            m_tools.push_back({*info, info->text ? info->text : L"", !info->text});
            return 1;
        case TTM_UPDATETIPTEXTW:
            SetText(*info, info->text ? info->text : L"");
            return 0;
        case TTM_SETDELAYTIME:
            if (w == TTDT_INITIAL || w == TTDT_AUTOMATIC)
                m_delay = UINT(l);
            else if (w == TTDT_AUTOPOP)
                m_duration = UINT(l);
            return 0;
        case TTM_POP:
            Vanish();
            return 0;
        case WM_TIMER:
            KillTimer(m_window, w);
            if (w == wait_timer)
                Appear();
            else
                Vanish();
            return 0;
        case WM_NCHITTEST:
            return HTTRANSPARENT;
        default:
            return Control::Handle(message, w, l);
        }
    }

    void SeeMouse(HWND over, UINT message, POINT point)
    {
        if (message != WM_MOUSEMOVE) {
            Vanish();
            return;
        }
        const int now = Find(over, point);
        // No hand keeps still.
        if (m_waiting && now == m_current && still_clicks(point.x - m_rest.x, point.y - m_rest.y))
            return;
        m_rest = point;
        if (now != m_current) {
            Vanish();
            m_current = now;
            m_waiting = now >= 0;
        }
        if (m_waiting) // until the mouse rests
            SetTimer(m_window, wait_timer, m_delay, nullptr);
    }

    // Until the mouse comes to another tool.
    void Vanish()
    {
        m_waiting = false;
        KillTimer(m_window, wait_timer);
        KillTimer(m_window, end_timer);
        if (IsWindowVisible(m_window))
            ShowWindow(m_window, SW_HIDE);
    }

protected:
    void Paint(HDC context, const RECT& client) override
    {
        context->FillRect(client, theme::tip);
        context->FrameRect(client, theme::border);
        const int side = Margin();
        context->DrawString(m_shown,
                            {float(side), float(side / 2), float(client.right - 2 * side), float(client.bottom)},
                            theme::text, {Align::Near, Align::Near, true, false, false});
    }

private:
    void SetText(const TOOLINFO& info, const std::wstring& text)
    {
        for (Tool& tool : m_tools)
            if (tool.info.window == info.window && tool.info.id == info.id && tool.text != text) {
                tool.text = text;
                if (IsWindowVisible(m_window))
                    Appear();
                else if (m_current == int(&tool - m_tools.data())) { // another part of the same tool
                    m_waiting = true;
                    SetTimer(m_window, wait_timer, m_delay, nullptr);
                }
            }
    }

    static int Margin() { return theme::scaled(theme::padding); }

    int Find(HWND over, POINT point) const
    {
        const auto covers = [&](const Tool& tool) {
            if (tool.info.flags & TTF_IDISHWND)
                return HWND(tool.info.id) == over;
            POINT inside = point;
            ScreenToClient(over, &inside);
            return tool.info.window == over && contains(tool.info.place, inside);
        };
        const auto found = std::find_if(m_tools.begin(), m_tools.end(), covers);
        return found == m_tools.end() ? -1 : int(found - m_tools.begin());
    }

    void Appear()
    {
        m_waiting = false;
        if (m_current < 0)
            return;
        const Tool& tool = m_tools[size_t(m_current)];
        m_shown = tool.text;
        if (tool.asks) {
            NMTTDISPINFO question{{m_window, tool.info.id, TTN_GETDISPINFOA}, {}};
            SendMessage(tool.info.window, WM_NOTIFY, tool.info.id, LPARAM(&question));
            m_shown = question.text;
        }
        if (m_shown.empty()) {
            Vanish();
            return;
        }
        const SIZE text = measure_text(m_shown, Font(), float(theme::scaled(widest_tip)));
        const int width = text.cx + 2 * Margin() + 1, height = text.cy + Margin() + 1;
        POINT pointer;
        GetCursorPos(&pointer);
        const SIZE desktop = screen_size();
        const int below = pointer.y + theme::scaled(20);
        const int top = below + height <= desktop.cy ? below : pointer.y - height - theme::scaled(4);
        const int left = std::clamp(int(pointer.x), 0, std::max(0, int(desktop.cx) - width));
        SetWindowPos(m_window, HWND_TOPMOST, left, std::max(0, top), width, height, SWP_NOACTIVATE | SWP_SHOWWINDOW);
        InvalidateRect(m_window, nullptr, false); // the text may be another one of the same size
        SetTimer(m_window, end_timer, m_duration, nullptr);
    }

    std::vector<Tool> m_tools;
    std::wstring m_shown;
    int m_current = -1;
    POINT m_rest{}; // where the mouse came to rest
    bool m_waiting = false;
    UINT m_delay = default_delay, m_duration = default_duration;
};
} // namespace

void tooltips_see_mouse(HWND window, UINT message, POINT point)
{
    const std::vector<Tooltip*> all = Tooltip::All();
    for (Tooltip* tip : all)
        tip->SeeMouse(window, message, point);
}

void tooltips_see_key(int key)
{
    if (key == VK_SHIFT || key == VK_CONTROL || key == VK_MENU)
        return;
    const std::vector<Tooltip*> all = Tooltip::All();
    for (Tooltip* tip : all)
        tip->Vanish();
}

void register_tooltips()
{
    register_control<Tooltip>(L"tooltips_class32");
}
