#include "tavolin/framework/widgets/list_box.h"

#include "nxcore/strings/letter_case.h"
#include "nxcore/strings/wide_string.h"
#include "platform/drawing/theme.h"
#include "platform/windows/controls.h"
#include "platform/windows/messages.h"
#include "tavolin/framework/core/attribute_numbers.h"
#include "tavolin/framework/widgets/combo_box.h"

#include <algorithm>

namespace Framework
{

int32_t ListBox::GetNormalWidth()
{
    return theme::scaled(150);
}

int32_t ListBox::GetSmallWidth()
{
    return theme::scaled(70);
}

int32_t ListBox::GetNormalHeight()
{
    return theme::scaled(150);
}

void ListBox::LoadAttributes(AttributeMap& attributes)
{
    HostedControl::LoadAttributes(attributes);
    constexpr std::string_view table = "string-table:";
    const std::string& items = attributes["items"];
    if (const size_t at = items.find(table); at != items.npos) {
        const std::wstring category = utf8_to_w(items.substr(items.find_first_not_of(' ', at + table.size())));
        m_items = string_table_items(category.substr(0, category.find(L';')));
    } else if (const std::string source = DataBinding::data_source_name(items); !source.empty()) {
        SetDataSourceName(source);
    } else {
        m_items = split_items(items);
    }
    const std::string& selected = attributes["selected"];
    const std::string& filter = attributes["filter"];
    if (DataBinding::data_source_name(selected).empty())
        read_number(selected, m_selected);
    else
        m_selected_spec = selected;
    if (DataBinding::data_source_name(filter).empty())
        m_filter = utf8_to_w(filter);
    else
        m_filter_spec = filter;
    if (const std::string& responder = attributes["onDoubleClick"]; !responder.empty())
        DataBinding::bind_event_to_responder(responder, m_double_click);
    if (const std::string& responder = attributes["onRightClick"]; !responder.empty())
        DataBinding::bind_event_to_responder(responder, m_right_click);
}

void ListBox::BindDataSource()
{
    MakeControl({L"ListBox", WS_VSCROLL | LBS_HASSTRINGS | LBS_NOTIFY, 0, 88});
    HostedControl::BindDataSource();
    if (!m_filter_spec.empty())
        m_filter_source.Bind(m_filter_spec, [this](auto*) {
            m_filter = m_filter_source.GetValue();
            ApplyFilter();
        });
    Refresh();
    if (!m_selected_spec.empty())
        m_selected_source.Bind(m_selected_spec, [this](auto*) { SetSelection(m_selected_source.GetValue()); });
}

void ListBox::OnDataChanged(DataBinding::IDataSource* source)
{
    const auto* const items = dynamic_cast<DataBinding::TypedDataSource<std::vector<std::wstring>>*>(source);
    if (!items)
        return;
    m_items = items->GetValue();
    Refresh();
}

// The first item that is left becomes the chosen one.
void ListBox::ApplyFilter()
{
    Refresh();
    if (m_filter.empty() || m_rows.empty())
        return;
    SetSelection(m_rows.front());
    StoreSelection();
}

void ListBox::Refresh()
{
    const HWND list = GetInnerWindow();
    for (auto count = SendMessage(list, LB_GETCOUNT, 0, 0); count > 0; --count)
        SendMessage(list, LB_DELETESTRING, WPARAM(count - 1), 0);
    m_rows.clear();
    const std::wstring filter = upper_case(m_filter);
    for (size_t index = 0; index < m_items.size(); ++index) {
        const std::wstring& item = m_items[index];
        if (item == L"-" || upper_case(item).find(filter) == item.npos)
            continue;
        m_rows.push_back(int(index));
        SendMessage(list, LB_ADDSTRING, 0, LPARAM(item.c_str()));
    }
    SetSelection(m_selected);
}

void ListBox::SetSelection(int index)
{
    m_selected = index;
    const auto row = std::ranges::find(m_rows, index);
    const intptr_t chosen = row == m_rows.end() ? -1 : row - m_rows.begin();
    SendMessage(GetInnerWindow(), LB_SETCURSEL, WPARAM(chosen), 0);
}

int ListBox::GetSelection()
{
    const auto row = SendMessage(GetInnerWindow(), LB_GETCURSEL, 0, 0);
    return GetInnerWindow() && row >= 0 && row < LRESULT(m_rows.size()) ? m_rows[size_t(row)] : -1;
}

void ListBox::StoreSelection()
{
    m_selected = GetSelection();
    if (m_selected >= 0)
        m_selected_source.SetValue(m_selected);
}

bool ListBox::HandleMessage(HWND window, UINT message, WPARAM w, LPARAM l, LRESULT& result)
{
    HostedControl::HandleMessage(window, message, w, l, result);
    if (message != WM_LBUTTONDBLCLK && message != WM_RBUTTONDBLCLK && message != WM_RBUTTONUP)
        return false;
    result = CallReplaced(window, message, w, l); // the row under the pointer is chosen first
    if (message == WM_RBUTTONUP)
        SendRightClick();
    else
        SendDoubleClick();
    return true;
}

bool ListBox::HandleHostMessage(UINT message, WPARAM w, LPARAM, LRESULT&)
{
    if (message == WM_COMMAND && high_word(w) == LBN_SELCHANGE)
        StoreSelection();
    return false;
}

} // namespace Framework
