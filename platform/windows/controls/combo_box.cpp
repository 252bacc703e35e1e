#include "platform/screen/screen.h"
#include "platform/windows/controls/list_view.h"
#include "platform/windows/opening_click.h"

#include <algorithm>

namespace
{
constexpr const wchar_t* drop_list_class = L"ComboBoxList";

class ComboBox;

// The open list: a window above all others that has the mouse until something is chosen.
class DropList : public ListView
{
public:
    explicit DropList(HWND window) : ListView(window) {}

    LRESULT Handle(UINT message, WPARAM w, LPARAM l) override;
    void Open(const std::vector<std::wstring>& lines, int chosen);
    int Selected() const { return m_selected; }
    bool Press(int key) { return PressKey(key); }
    void TypeCharacter(wchar_t character) { Type(character); }
    int HeightOf(int rows) { return rows * ItemHeight() + 2; }

protected:
    void Chosen(Reason reason) override;

private:
    void PressList(WPARAM w, LPARAM l);

    ComboBox* m_owner = nullptr;
    OpeningClick m_click;
};

class ComboBox : public Control
{
public:
    explicit ComboBox(HWND window) : Control(window) {}
    ~ComboBox() override { DestroyWindow(m_list); }

    LRESULT Handle(UINT message, WPARAM w, LPARAM l) override
    {
        switch (message) {
        case WM_WINDOWPOSCHANGING:
            TakeHeight(*reinterpret_cast<WINDOWPOS*>(l));
            return 0;
        case WM_CREATE:
            SetWindowPos(m_window, nullptr, 0, 0, reinterpret_cast<CREATESTRUCT*>(l)->width,
                         reinterpret_cast<CREATESTRUCT*>(l)->height, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
            return 0;
        case WM_SETFONT: {
            Control::Handle(message, w, l);
            const RECT client = Client();
            SetWindowPos(m_window, nullptr, 0, 0, client.right, client.bottom,
                         SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
            return 0;
        }
        case WM_LBUTTONDOWN:
        case WM_LBUTTONDBLCLK:
            TakeFocus();
            if (IsWindow(m_window))
                Open();
            return 0;
        case WM_SYSKEYDOWN: // with Alt
            if (w != VK_DOWN && w != VK_UP)
                break;
            [[fallthrough]];
        case WM_KEYDOWN:
            return PressKey(int(w)) ? 0 : Control::Handle(message, w, l);
        case WM_CHAR:
            if (w > ' ')
                TypeCharacter(wchar_t(w));
            return 0;
        case WM_KILLFOCUS:
        case WM_ENABLE:
            Close(false);
            break;
        case WM_MOUSEWHEEL:
            if (Focused()) // else it was turned for what the pointer has left
                Step(int16_t(high_word(w)) > 0 ? -1 : 1);
            return 0;
        case WM_GETDLGCODE:
            return DLGC_WANTARROWS | DLGC_WANTCHARS | (m_list ? DLGC_WANTALLKEYS : 0);
        case CB_ADDSTRING:
            m_items.emplace_back(reinterpret_cast<const wchar_t*>(l));
            return LRESULT(m_items.size()) - 1;
        case CB_DELETESTRING:
            return Delete(int(w));
        case CB_GETCOUNT:
            return LRESULT(m_items.size());
        case CB_GETCURSEL:
            return m_selected;
        case CB_SETCURSEL:
            m_selected = intptr_t(w) >= 0 && w < m_items.size() ? int(w) : CB_ERR;
            Redraw();
            return m_selected;
        case CB_SETDROPPEDWIDTH:
            m_dropped_width = int(w);
            return m_dropped_width;
        default:
            break;
        }
        return Control::Handle(message, w, l);
    }

    // Called by the list for a press beside it.
    void CloseByPress()
    {
        RECT box{};
        GetWindowRect(m_window, &box);
        if (!contains(box, message_point(LPARAM(GetMessagePos()))))
            press_only_closes();
        Close(false);
    }

    // Called by the list.
    void Close(bool choose)
    {
        if (!m_list)
            return;
        const int chosen = choose ? Drop().Selected() : m_selected;
        DestroyWindow(std::exchange(m_list, nullptr));
        Redraw();
        Report(CBN_CLOSEUP);
        if (IsWindow(m_window))
            Choose(chosen);
    }

protected:
    void Paint(HDC context, const RECT& client) override
    {
        const std::wstring text = m_selected >= 0 ? m_items[size_t(m_selected)] : std::wstring();
        draw_pop_up(*context, client, text, {!Enabled(), m_list != nullptr, Hot(), false, Focused(), false});
    }

private:
    DropList& Drop() const { return *reinterpret_cast<DropList*>(GetWindowLong(m_list, control_slot)); }

    // What the caller gives is the height with the open list, which takes what it needs.
    void TakeHeight(WINDOWPOS& position)
    {
        if (position.flags & SWP_NOSIZE)
            return;
        const int closed = std::max(LineHeight() + theme::scaled(6), theme::scaled(theme::field_height));
        if (position.height < closed || position.height > closed + theme::scaled(8)) // else it is the box alone
            position.height = closed;
    }

    void Choose(int index)
    {
        if (index == m_selected || index < 0 || index >= int(m_items.size()))
            return;
        m_selected = index;
        Redraw();
        Report(CBN_SELCHANGE);
    }

    void Step(int way)
    {
        if (!m_items.empty())
            Choose(std::clamp(m_selected + way, 0, int(m_items.size()) - 1));
    }

    LRESULT Delete(int index)
    {
        if (index < 0 || index >= int(m_items.size()))
            return CB_ERR;
        m_items.erase(m_items.begin() + index);
        if (m_selected >= index)
            m_selected = m_selected == index ? CB_ERR : m_selected - 1;
        Redraw();
        return LRESULT(m_items.size());
    }

    int ListWidth() const
    {
        int width = std::max(int(Client().right), m_dropped_width);
        for (const std::wstring& item : m_items)
            width = std::max(width, int(measure_text(item, Font()).cx) + 2 * theme::scaled(theme::padding) +
                                        theme::scaled(theme::scroll_bar_width) + 4);
        return std::min(width, int(screen_size().cx));
    }

    // Below the box, or above it where there is more room.
    void Open()
    {
        if (m_list || m_items.empty() || !Enabled())
            return;
        Report(CBN_DROPDOWN);
        m_list = CreateWindowExW(WS_EX_TOPMOST | WS_EX_NOACTIVATE | WS_EX_TOOLWINDOW, drop_list_class, L"", WS_POPUP, 0,
                                 0, 10, 10, m_window, 0, nullptr, this);
        SendMessage(m_list, WM_SETFONT, WPARAM(SendMessage(m_window, WM_GETFONT, 0, 0)), 0);
        RECT box{};
        GetWindowRect(m_window, &box);
        const SIZE desktop = screen_size();
        const int below = desktop.cy - box.bottom, above = box.top;
        int height = Drop().HeightOf(int(m_items.size()));
        const bool upwards = height > below && above > below;
        height = std::min(height, std::max(upwards ? above : below, 40));
        const int width = ListWidth(), left = std::clamp(int(box.left), 0, std::max(0, int(desktop.cx) - width));
        SetWindowPos(m_list, HWND_TOPMOST, left, upwards ? box.top - height : box.bottom, width, height,
                     SWP_NOACTIVATE);
        Drop().Open(m_items, m_selected);
        Redraw();
    }

    bool PressKey(int key)
    {
        const bool alt = GetKeyState(VK_MENU) & 0x8000;
        if (key == VK_F4 || (alt && (key == VK_DOWN || key == VK_UP))) {
            if (m_list)
                Close(true);
            else
                Open();
            return true;
        }
        if (m_list) {
            if (key == VK_RETURN || key == VK_ENTER || key == VK_ESCAPE || key == VK_TAB)
                Close(key != VK_ESCAPE);
            else
                return Drop().Press(key);
            return true;
        }
        switch (key) {
        case VK_UP:
        case VK_LEFT:
            Step(-1);
            return true;
        case VK_DOWN:
        case VK_RIGHT:
            Step(1);
            return true;
        case VK_HOME:
            Choose(0);
            return true;
        case VK_END:
            Choose(int(m_items.size()) - 1);
            return true;
        case VK_SPACE:
            Open();
            return true;
        default:
            return false;
        }
    }

    void TypeCharacter(wchar_t character)
    {
        if (m_list) {
            Drop().TypeCharacter(character);
            return;
        }
        const int count = int(m_items.size());
        for (int i = 1; i <= count; ++i) {
            const int index = (m_selected + i) % count;
            const std::wstring& item = m_items[size_t(index)];
            if (!item.empty() && std::towlower(wint_t(item[0])) == std::towlower(wint_t(character))) {
                Choose(index);
                return;
            }
        }
    }

    std::vector<std::wstring> m_items;
    int m_selected = CB_ERR;
    int m_dropped_width = 0;
    HWND m_list = nullptr;
};

void DropList::Open(const std::vector<std::wstring>& lines, int chosen)
{
    m_items = lines;
    Select(chosen);
    ShowWindow(m_window, SW_SHOWNOACTIVATE);
    SetCapture(m_window);
}

void DropList::Chosen(Reason reason)
{
    if (reason == Reason::Press)
        m_owner->Close(true);
}

void DropList::PressList(WPARAM w, LPARAM l)
{
    const HWND own_window = m_window; // choosing a line destroys the list
    ListView::Handle(WM_LBUTTONDOWN, w, l);
    if (IsWindow(own_window)) // the scroll bar has given the mouse back
        SetCapture(own_window);
}

LRESULT DropList::Handle(UINT message, WPARAM w, LPARAM l)
{
    const POINT point = message_point(l);
    switch (message) {
    case WM_CREATE:
        m_owner = static_cast<ComboBox*>(reinterpret_cast<CREATESTRUCT*>(l)->data);
        return 0;
    case WM_MOUSEACTIVATE:
        return MA_NOACTIVATE;
    case WM_MOUSEMOVE:
        if (const int index = IndexAt(point); index >= 0 && !OverBar(point) && index != m_selected)
            Select(index);
        return 0;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
    case WM_RBUTTONDOWN:
        if (m_click.Press() && (tip_bounced() || contains(Client(), point)))
            return 0;
        if (!contains(Client(), point)) {
            m_owner->CloseByPress();
            return 0;
        }
        PressList(w, l);
        return 0;
    case WM_LBUTTONUP: // a press on the box that ends on a line chooses it
        if (m_click.Release() && IndexAt(point) >= 0)
            m_owner->Close(true);
        return 0;
    default:
        return ListView::Handle(message, w, l);
    }
}
} // namespace

void register_combo_box()
{
    register_control<ComboBox>(L"ComboBox");
    register_control<DropList>(drop_list_class);
}
