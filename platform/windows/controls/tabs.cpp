#include "platform/windows/controls/control.h"

#include <algorithm>

namespace
{
struct Tab {
    std::wstring text;
    const NativeBitmap* picture = nullptr;
};

// A row of tabs with texts or pictures.
class Tabs : public Control
{
public:
    explicit Tabs(HWND window) : Control(window) {}
    ~Tabs() override { DestroyWindow(m_tips); }

    LRESULT Handle(UINT message, WPARAM w, LPARAM l) override
    {
        switch (message) {
        case TCM_INSERTITEM:
            return Insert(int(w), *reinterpret_cast<const TCITEM*>(l));
        case TCM_DELETEALLITEMS:
            m_tabs.clear();
            m_selected = -1;
            RenewTips();
            Redraw();
            return true;
        case TCM_SETCURSEL:
            Redraw();
            return std::exchange(m_selected, int(w) < int(m_tabs.size()) ? int(w) : -1);
        case TCM_GETCURSEL:
            return m_selected;
        case TCM_SETMINTABWIDTH:
            Redraw();
            return std::exchange(m_least_width, int(l));
        case TCM_SETPADDING:
            m_padding = {low_word(uintptr_t(l)), high_word(uintptr_t(l))};
            Redraw();
            return 0;
        case TTM_SETDELAYTIME:
            return SendMessage(m_tips, message, w, l);
        case WM_LBUTTONDOWN:
            for (size_t i = 0; i < m_tabs.size(); ++i)
                if (contains(Place(i), message_point(l)))
                    Choose(int(i));
            return 0;
        case WM_KEYDOWN:
            if (w != VK_LEFT && w != VK_RIGHT)
                break;
            if (!m_tabs.empty())
                Choose(std::clamp(m_selected + (w == VK_LEFT ? -1 : 1), 0, int(m_tabs.size()) - 1));
            return 0;
        case WM_NOTIFY: // the text of a tip comes from the parent
            return SendMessage(GetParent(m_window), message, w, l);
        case WM_GETDLGCODE:
            return DLGC_WANTARROWS;
        default:
            break;
        }
        return Control::Handle(message, w, l);
    }

protected:
    void Paint(HDC context, const RECT& client) override
    {
        context->FillRect({0, client.bottom - 1, client.right, client.bottom}, theme::soft_border);
        for (size_t i = 0; i < m_tabs.size(); ++i) {
            const RECT place = Place(i);
            const bool chosen = int(i) == m_selected;
            if (chosen) {
                context->FillRect(place, theme::button_hot);
                context->FillRect({place.left, place.bottom - theme::scaled(2), place.right, place.bottom},
                                  theme::accent);
            }
            const Tab& tab = m_tabs[i];
            if (tab.picture)
                context->DrawBitmap(*tab.picture, float(place.left + place.right - tab.picture->Width()) / 2,
                                    float(place.top + place.bottom - tab.picture->Height()) / 2);
            else
                context->DrawString(tab.text,
                                    {float(place.left), float(place.top), float(place.right - place.left),
                                     float(place.bottom - place.top)},
                                    Enabled() ? theme::text : theme::disabled_text,
                                    {Align::Centre, Align::Centre, false, true, false});
        }
    }

private:
    int WidthOf(const Tab& tab) const
    {
        const int inside = tab.picture ? tab.picture->Width() : int(measure_text(tab.text, Font()).cx);
        return std::max(inside + 2 * int(m_padding.cx), m_least_width);
    }

    int HeightOf(const Tab& tab) const
    {
        return 2 * int(m_padding.cy) + (tab.picture ? tab.picture->Height() : int(measure_text(tab.text, Font()).cy));
    }

    // In as many rows as they need.
    RECT Place(size_t index) const
    {
        int all = 0;
        for (const Tab& tab : m_tabs)
            all += WidthOf(tab);
        const bool wraps = all > Client().right;
        int left = 0, top = 0;
        for (size_t i = 0; i <= index; ++i) {
            const int width = WidthOf(m_tabs[i]);
            if (wraps && left > 0 && left + width > Client().right) {
                left = 0;
                top += HeightOf(m_tabs[i]);
            }
            left += width;
        }
        return {left - WidthOf(m_tabs[index]), top, left, wraps ? top + HeightOf(m_tabs[index]) : Client().bottom};
    }

    LRESULT Insert(int at, const TCITEM& item)
    {
        at = std::clamp(at, 0, int(m_tabs.size()));
        m_tabs.insert(m_tabs.begin() + at, {item.text ? item.text : L"", item.picture});
        if (m_selected < 0)
            m_selected = 0;
        if (Style() & TCS_TOOLTIPS)
            RenewTips();
        Redraw();
        return at;
    }

    void RenewTips()
    {
        DestroyWindow(m_tips);
        m_tips = CreateWindowExW(WS_EX_TOPMOST, L"tooltips_class32", L"", WS_POPUP, 0, 0, 0, 0, m_window, 0, nullptr,
                                 nullptr);
        for (size_t i = 0; i < m_tabs.size(); ++i) {
            TOOLINFO tool;
            tool.window = m_window;
            tool.id = i;
            tool.place = Place(i);
            SendMessage(m_tips, TTM_ADDTOOLW, 0, LPARAM(&tool));
        }
    }

    void Choose(int index)
    {
        if (index == m_selected)
            return;
        m_selected = index;
        Redraw();
        const NMHDR notice{m_window, uintptr_t(GetDlgCtrlID(m_window)), TCN_SELCHANGE};
        SendMessage(GetParent(m_window), WM_NOTIFY, notice.id, LPARAM(&notice));
    }

    std::vector<Tab> m_tabs;
    int m_selected = -1;
    int m_least_width = 0;
    SIZE m_padding{8, 3};
    HWND m_tips = nullptr;
};
} // namespace

void register_tabs()
{
    register_control<Tabs>(L"SysTabControl32");
}
