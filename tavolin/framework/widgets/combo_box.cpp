#include "tavolin/framework/widgets/combo_box.h"

#include "nxcore/strings/wide_string.h"
#include "platform/drawing/theme.h"
#include "platform/windows/controls.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "tavolin/base/texts/delimited_values.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/framework/core/window_areas.h"
#include "tavolin/framework/drawing/captions.h"
#include "tavolin/framework/widgets/label.h"

#include <algorithm>

namespace Framework
{

using DataBinding::TypedDataSource;
using Utility::Bounds;
using Utility::kUnset;

namespace
{

constexpr const wchar_t* separator = L"-"; // is not shown
constexpr int label_height = 15;

std::wstring shown_text(const std::string& text)
{
    return StringTable::Instance().LookupPath(utf8_to_w(text));
}

} // namespace

// An entry without letters ends the list.
std::vector<std::wstring> split_items(const std::string& text)
{
    std::vector<std::wstring> items;
    constexpr const char* separators = ";:,";
    for (size_t at = text.find_first_not_of(separators); at != text.npos;) {
        const size_t end = std::min(text.find_first_of(separators, at), text.size());
        std::string item = text.substr(at, end - at);
        trim_spaces(item);
        if (item.empty())
            break;
        items.push_back(shown_text(item));
        at = text.find_first_not_of(separators, end);
    }
    return items;
}

std::vector<std::wstring> string_table_items(const std::wstring& category)
{
    std::vector<std::wstring> items;
    const StringTable& texts = StringTable::Instance();
    for (int32_t index = 0; index < texts.CategorySize(category); ++index)
        items.push_back(texts.TextAt(category, index));
    return items;
}

ComboBox::~ComboBox() = default;

int32_t ComboBox::GetNormalWidth()
{
    return theme::scaled(150);
}

int32_t ComboBox::GetSmallWidth()
{
    return theme::scaled(70);
}

int32_t ComboBox::GetNormalHeight()
{
    return theme::scaled(35);
}

// --- What the layout says

void ComboBox::LoadEntries(AttributeMap& attributes)
{
    constexpr int most_numbered = 256;
    const std::string& items = attributes["items"];
    if (const std::string& category = attributes["string-table"]; !category.empty()) {
        m_entries = string_table_items(utf8_to_w(category));
    } else if (!items.empty()) {
        m_entries_name = DataBinding::data_source_name(items);
        if (m_entries_name.empty())
            m_entries = split_items(items);
    } else {
        for (int number = 0; number < most_numbered; ++number) {
            const std::string item = attribute_text(attributes, "item_" + std::to_string(number));
            if (item.empty())
                break;
            m_entries.push_back(shown_text(item));
        }
    }
}

void ComboBox::LoadAttributes(AttributeMap& attributes)
{
    HostedControl::LoadAttributes(attributes);
    LoadFormatAttributes(attributes);
    m_scales_font = attributes["style"].find("scale") != std::string::npos;
    const std::string& set = attributes["data-set"];
    if (set.empty())
        return LoadEntries(attributes);
    m_data_set = std::make_unique<DataSet>();
    m_data_set->Initialize(set, utf8_to_w(attributes["default"]));
    m_data_set->PublishItems();
    m_entries_name = m_data_set->GetContentName();
    SetDataSourceName(m_data_set->GetSelectedName());
}

void ComboBox::BindDataSource()
{
    MakeControl({L"ComboBox", WS_VSCROLL | CBS_HASSTRINGS | CBS_DROPDOWNLIST, WS_EX_TRANSPARENT, 88});
    const auto follow = [this] {
        if (GetSource())
            OnDataChanged(GetSource());
    };
    BindFormatter(follow);
    HostedControl::BindDataSource();
    RefillList();
    if (!m_entries_name.empty())
        m_entries_source.Bind(m_entries_name, [this, follow](auto*) {
            m_entries = m_entries_source.GetValue();
            RefillList();
            follow();
        });
    if (HasCaption() && !m_label) {
        m_label = new Label(this);
        m_label->CreateWithText(GetCaption(), {0, 0, GetClientRect().width, theme::scaled(label_height)});
    }
    follow();
}

// --- The list

Bounds ComboBox::GetControlRect()
{
    const Bounds area = GetClientRect();
    const int32_t top = HasCaption() ? theme::scaled(label_height) : 0;
    return {0, top, area.width, DropHeight()};
}

// The control's height includes its open list.
int ComboBox::DropHeight()
{
    return get_main_screen_rect().height;
}

void ComboBox::RefillList()
{
    const HWND list = GetInnerWindow();
    if (!list)
        return;
    for (auto count = SendMessage(list, CB_GETCOUNT, 0, 0); count > 0; --count)
        SendMessage(list, CB_DELETESTRING, WPARAM(count - 1), 0);
    m_rows.clear();
    int widest = GetClientRect().width;
    for (size_t index = 0; index < m_entries.size(); ++index) {
        const std::wstring text = StringTable::Instance().LookupPath(m_entries[index]);
        if (text == separator)
            continue;
        m_rows.push_back(int(index));
        SendMessage(list, CB_ADDSTRING, 0, LPARAM(text.c_str()));
        widest = std::max(widest, measure_window_text(list, text).cx + GetSystemMetrics(SM_CYHSCROLL));
    }
    SendMessage(list, CB_SETDROPPEDWIDTH, WPARAM(widest), 0);
}

void ComboBox::SelectByText(const std::wstring& text)
{
    const auto entry = std::ranges::find(m_entries, text);
    SelectIndex(entry == m_entries.end() ? -1 : int(entry - m_entries.begin()));
}

void ComboBox::SelectIndex(int index)
{
    const auto row = std::ranges::find(m_rows, index);
    const intptr_t chosen = row == m_rows.end() ? -1 : row - m_rows.begin();
    SendMessage(GetInnerWindow(), CB_SETCURSEL, WPARAM(chosen), 0);
}

int ComboBox::GetSelectedIndex()
{
    const auto row = SendMessage(GetInnerWindow(), CB_GETCURSEL, 0, 0);
    return GetInnerWindow() && row >= 0 && row < LRESULT(m_rows.size()) ? m_rows[size_t(row)] : -1;
}

std::wstring ComboBox::GetSelectedText()
{
    const int index = GetSelectedIndex();
    return index < 0 ? std::wstring() : m_entries[size_t(index)];
}

// --- The value

void ComboBox::OnDataChanged(DataBinding::IDataSource* source)
{
    if (const auto* const index = dynamic_cast<TypedDataSource<int16_t>*>(source))
        SelectIndex(index->GetValue());
    else if (const auto* const text = dynamic_cast<TypedDataSource<std::wstring>*>(source))
        SelectByText(text->GetValue());
    else
        SelectByText(Format(*source));
    if (m_data_set)
        m_data_set->OnSelectionChanged(source);
}

void ComboBox::StoreSelection(int index)
{
    DataBinding::IDataSource* const source = GetSource();
    if (!source || index < 0 || index >= int(m_entries.size()))
        return;
    const std::wstring text = m_entries[size_t(index)];
    if (auto* const number = dynamic_cast<TypedDataSource<int16_t>*>(source))
        number->SetValue(int16_t(index));
    else if (auto* const chosen = dynamic_cast<TypedDataSource<std::wstring>*>(source))
        chosen->SetValue(text);
    else
        Parse(text, *source);
}

// --- Its window

void ComboBox::SetBounds(int32_t x, int32_t y, int32_t width, int32_t height)
{
    HostedControl::SetBounds(x, y, width, height);
    if (m_scales_font && height != kUnset)
        set_window_font_height(GetInnerWindow(), int((height + 0.5) * 0.45));
    if (m_label)
        m_label->SetBounds(0, 0, GetClientRect().width, theme::scaled(label_height));
}

Utility::Size ComboBox::GetCaptionExtent()
{
    RECT box = {};
    ::GetClientRect(GetInnerWindow(), &box);
    return {GetClientRect().width, std::max<int32_t>(box.bottom, theme::scaled(theme::field_height))};
}

bool ComboBox::FitToContent(Bounds& place)
{
    if (m_scales_font || !GetInnerWindow())
        return true;
    const int32_t height = GetCaptionExtent().y + (HasCaption() ? theme::scaled(label_height) : 0);
    place.y += (place.height - height) / 2;
    place.height = height;
    return true;
}

bool ComboBox::HandleMessage(HWND window, UINT message, WPARAM w, LPARAM l, LRESULT& result)
{
    if (message == WM_CHAR && (w == VK_RETURN || w == VK_TAB))
        GiveFocusBack();
    return HostedControl::HandleMessage(window, message, w, l, result);
}

// The open list has the keys until it closes.
bool ComboBox::HandleHostMessage(UINT message, WPARAM w, LPARAM, LRESULT&)
{
    if (message != WM_COMMAND)
        return false;
    const int event = high_word(w);
    if (event == CBN_DROPDOWN)
        SetFocus(GetInnerWindow());
    else if (event == CBN_CLOSEUP && GetFocus() == GetInnerWindow())
        GiveFocusBack();
    else if (event == CBN_SELCHANGE)
        StoreSelection(GetSelectedIndex());
    return false;
}

} // namespace Framework
