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
            if (IsWindow(m_window) && IndexAt(message_point(l)) >= 0 && Style() & LBS_NOTIFY)
                Report(LBN_DBLCLK);
            return 0;
        case LB_ADDSTRING:
            if (Style() & LBS_OWNERDRAWFIXED && !(Style() & LBS_HASSTRINGS)) {
                m_items.emplace_back();
                m_data.push_back(l);
            } else {
                m_items.emplace_back(reinterpret_cast<const wchar_t*>(l));
                m_data.push_back(0);
            }
            Redraw();
            return Count() - 1;
        case LB_DELETESTRING:
            return Delete(int(w));
        case LB_GETCURSEL:
            return m_selected;
        case LB_SETCURSEL:
            Select(int16_t(w));
            return m_selected;
        case LB_GETCOUNT:
            return Count();
        case LB_GETITEMDATA:
            return w < m_data.size() ? m_data[w] : LB_ERR;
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
        if (m_own_height == 0) {
            MEASUREITEMSTRUCT measure{ODT_LISTBOX, UINT(GetDlgCtrlID(m_window)), 0, 0, ListView::ItemHeight(), 0};
            SendMessage(GetParent(m_window), WM_MEASUREITEM, measure.id, LPARAM(&measure));
            m_own_height = std::max(1, measure.height);
        }
        return m_own_height;
    }

    void PaintItem(HDC context, const RECT& place, int index) override
    {
        if (!(Style() & LBS_OWNERDRAWFIXED)) {
            ListView::PaintItem(context, place, index);
            return;
        }
        DRAWITEMSTRUCT item{};
        item.type = ODT_LISTBOX;
        item.id = UINT(GetDlgCtrlID(m_window));
        item.item = index;
        item.action = index == m_selected ? ODA_SELECT : ODA_DRAWENTIRE;
        item.state = (index == m_selected ? ODS_SELECTED : 0u) | (Enabled() ? 0u : ODS_DISABLED);
        item.window = m_window;
        item.context = context;
        item.place = place;
        item.data = m_data[size_t(index)];
        SendMessage(GetParent(m_window), WM_DRAWITEM, item.id, LPARAM(&item));
    }

private:
    LRESULT Delete(int index)
    {
        if (index < 0 || index >= Count())
            return LB_ERR;
        m_items.erase(m_items.begin() + index);
        m_data.erase(m_data.begin() + index);
        Select(m_selected == index ? -1 : m_selected > index ? m_selected - 1 : m_selected);
        return Count();
    }

    std::vector<intptr_t> m_data;
    int m_own_height = 0;
};
} // namespace

void register_list_box()
{
    register_control<ListBox>(L"ListBox");
}
