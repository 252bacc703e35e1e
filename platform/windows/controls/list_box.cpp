#include "platform/windows/controls/list_view.h"

namespace
{
class ListBox : public ListView
{
public:
    explicit ListBox(HWND window) : ListView(window) {}

    LRESULT Handle(UINT message, WPARAM w, LPARAM l) override
    {
        switch (message) {
        case WM_LBUTTONDOWN:
            TakeFocus();
            break;
        case WM_LBUTTONDBLCLK:
            ListView::Handle(message, w, l);
            if (IsWindow(window) && IndexAt(message_point(l)) >= 0 && Style() & LBS_NOTIFY)
                Report(LBN_DBLCLK);
            return 0;
        case LB_ADDSTRING:
            if (Style() & LBS_OWNERDRAWFIXED && !(Style() & LBS_HASSTRINGS)) {
                items.emplace_back();
                data.push_back(l);
            } else {
                items.emplace_back(reinterpret_cast<const wchar_t*>(l));
                data.push_back(0);
            }
            Redraw();
            return Count() - 1;
        case LB_DELETESTRING:
            return Delete(int(w));
        case LB_GETCURSEL:
            return selected;
        case LB_SETCURSEL:
            Select(int16_t(w));
            return selected;
        case LB_GETCOUNT:
            return Count();
        case LB_GETITEMDATA:
            return w < data.size() ? data[w] : LB_ERR;
        default:
            break;
        }
        return ListView::Handle(message, w, l);
    }

protected:
    void Chosen(Reason) override
    {
        if (Style() & LBS_NOTIFY)
            Report(LBN_SELCHANGE);
    }

    bool ForReading() const override { return Style() & LBS_NOSEL; }

    int ItemHeight() override
    {
        if (!(Style() & LBS_OWNERDRAWFIXED))
            return ListView::ItemHeight();
        if (own_height == 0) {
            MEASUREITEMSTRUCT measure{ODT_LISTBOX, UINT(GetDlgCtrlID(window)), 0, 0, ListView::ItemHeight(), 0};
            SendMessage(GetParent(window), WM_MEASUREITEM, measure.id, LPARAM(&measure));
            own_height = std::max(1, measure.height);
        }
        return own_height;
    }

    void PaintItem(HDC context, const RECT& place, int index) override
    {
        if (!(Style() & LBS_OWNERDRAWFIXED)) {
            ListView::PaintItem(context, place, index);
            return;
        }
        DRAWITEMSTRUCT item{};
        item.type = ODT_LISTBOX;
        item.id = UINT(GetDlgCtrlID(window));
        item.item = index;
        item.action = index == selected ? ODA_SELECT : ODA_DRAWENTIRE;
        item.state = (index == selected ? ODS_SELECTED : 0u) | (Enabled() ? 0u : ODS_DISABLED);
        item.window = window;
        item.context = context;
        item.place = place;
        item.data = data[size_t(index)];
        SendMessage(GetParent(window), WM_DRAWITEM, item.id, LPARAM(&item));
    }

private:
    LRESULT Delete(int index)
    {
        if (index < 0 || index >= Count())
            return LB_ERR;
        items.erase(items.begin() + index);
        data.erase(data.begin() + index);
        Select(selected == index ? -1 : selected > index ? selected - 1 : selected);
        return Count();
    }

    std::vector<intptr_t> data;
    int own_height = 0;
};
} // namespace

void register_list_box()
{
    register_control<ListBox>(L"ListBox");
}
