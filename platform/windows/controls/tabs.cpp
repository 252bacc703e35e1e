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
    ~Tabs() override { DestroyWindow(tips); }

    LRESULT Handle(UINT message, WPARAM w, LPARAM l) override
    {
        switch (message) {
        case TCM_INSERTITEM:
            return Insert(int(w), *reinterpret_cast<const TCITEM*>(l));
        case TCM_DELETEALLITEMS:
            tabs.clear();
            selected = -1;
            RenewTips();
            Redraw();
            return true;
        case TCM_SETCURSEL:
            Redraw();
            return std::exchange(selected, int(w) < int(tabs.size()) ? int(w) : -1);
        case TCM_GETCURSEL:
            return selected;
        case TCM_SETMINTABWIDTH:
            Redraw();
            return std::exchange(least_width, int(l));
        case TCM_SETPADDING:
            padding = {low_word(uintptr_t(l)), high_word(uintptr_t(l))};
            Redraw();
            return 0;
        case TTM_SETDELAYTIME:
            return SendMessage(tips, message, w, l);
        case WM_LBUTTONDOWN:
            for (size_t i = 0; i < tabs.size(); ++i)
                if (contains(Place(i), message_point(l)))
                    Choose(int(i));
            return 0;
        case WM_KEYDOWN:
            if (w != VK_LEFT && w != VK_RIGHT)
                break;
            if (!tabs.empty())
                Choose(std::clamp(selected + (w == VK_LEFT ? -1 : 1), 0, int(tabs.size()) - 1));
            return 0;
        case WM_NOTIFY: // the text of a tip comes from the parent
            return SendMessage(GetParent(window), message, w, l);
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
        for (size_t i = 0; i < tabs.size(); ++i) {
            const RECT place = Place(i);
            const bool chosen = int(i) == selected;
            if (chosen) {
                context->FillRect(place, theme::button_hot);
                context->FillRect({place.left, place.bottom - theme::scaled(2), place.right, place.bottom},
                                  theme::accent);
            }
            const Tab& tab = tabs[i];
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
        return std::max(inside + 2 * int(padding.cx), least_width);
    }

    int HeightOf(const Tab& tab) const
    {
        return 2 * int(padding.cy) + (tab.picture ? tab.picture->Height() : int(measure_text(tab.text, Font()).cy));
    }

    // In as many rows as they need.
    RECT Place(size_t index) const
    {
        int all = 0;
        for (const Tab& tab : tabs)
            all += WidthOf(tab);
        const bool wraps = all > Client().right;
        int left = 0, top = 0;
        for (size_t i = 0; i <= index; ++i) {
            const int width = WidthOf(tabs[i]);
            if (wraps && left > 0 && left + width > Client().right) {
                left = 0;
                top += HeightOf(tabs[i]);
            }
            left += width;
        }
        return {left - WidthOf(tabs[index]), top, left, wraps ? top + HeightOf(tabs[index]) : Client().bottom};
    }

    LRESULT Insert(int at, const TCITEM& item)
    {
        at = std::clamp(at, 0, int(tabs.size()));
        tabs.insert(tabs.begin() + at, {item.text ? item.text : L"", item.picture});
        if (selected < 0)
            selected = 0;
        if (Style() & TCS_TOOLTIPS)
            RenewTips();
        Redraw();
        return at;
    }

    void RenewTips()
    {
        DestroyWindow(tips);
        tips =
            CreateWindowExW(WS_EX_TOPMOST, L"tooltips_class32", L"", WS_POPUP, 0, 0, 0, 0, window, 0, nullptr, nullptr);
        for (size_t i = 0; i < tabs.size(); ++i) {
            TOOLINFO tool;
            tool.window = window;
            tool.id = i;
            tool.place = Place(i);
            SendMessage(tips, TTM_ADDTOOLW, 0, LPARAM(&tool));
        }
    }

    void Choose(int index)
    {
        if (index == selected)
            return;
        selected = index;
        Redraw();
        const NMHDR notice{window, uintptr_t(GetDlgCtrlID(window)), TCN_SELCHANGE};
        SendMessage(GetParent(window), WM_NOTIFY, notice.id, LPARAM(&notice));
    }

    std::vector<Tab> tabs;
    int selected = -1;
    int least_width = 0;
    SIZE padding{8, 3};
    HWND tips = nullptr;
};
} // namespace

void register_tabs()
{
    register_control<Tabs>(L"SysTabControl32");
}
