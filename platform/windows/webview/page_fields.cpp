#include "platform/windows/webview/page_fields.h"

#include "platform/windows/controls.h"
#include "platform/windows/input.h"
#include "platform/windows/window.h"

#include <algorithm>
#include <set>

namespace
{

constexpr size_t most_fields = 500; // each is a window

std::map<std::wstring, WNDPROC>& own_procedures()
{
    static std::map<std::wstring, WNDPROC> procedures; // of the classes of controls
    return procedures;
}

// A field leaves its menu to the page.
LRESULT field_procedure(HWND field, UINT message, WPARAM w, LPARAM l)
{
    const std::wstring name = GetClassName(field);
    const bool by_key = message == WM_KEYDOWN && w == VK_APPS;
    if (message == WM_RBUTTONUP || by_key) {
        const bool for_text = name == L"Edit";
        if (for_text)
            SetFocus(field);
        POINT point = by_key ? POINT{} : message_point(l);
        ClientToScreen(field, &point);
        if (SendMessage(GetParent(field), page_field_menu, for_text ? WPARAM(field) : 0,
                        LPARAM(pack_words(point.x, point.y))))
            return 0;
    }
    return CallWindowProc(own_procedures()[name], field, message, w, l);
}

} // namespace

HWND PageFields::Find(const PageNode* element) const
{
    const auto found = m_fields.find(element);
    return element && found != m_fields.end() ? found->second : nullptr;
}

const PageNode* PageFields::ElementOf(HWND field) const
{
    const auto found = std::ranges::find_if(m_fields, [field](const auto& entry) { return entry.second == field; });
    return found == m_fields.end() ? nullptr : found->first;
}

bool PageFields::IsEnabled(const PageNode* element) const
{
    const HWND field = Find(element);
    return field && IsWindowEnabled(field);
}

void PageFields::Drop(const PageNode& inside)
{
    std::erase_if(m_fields, [&inside](const auto& entry) {
        const PageNode* node = entry.first;
        while (node && node != &inside)
            node = node->parent;
        if (node)
            DestroyWindow(entry.second);
        return node != nullptr;
    });
}

void PageFields::Place(const PageLayout& layout, int scroll)
{
    std::set<HWND> shown;
    for (const PageItem& item : layout.items) {
        if (item.kind != PageItem::Kind::Field || (m_fields.size() >= most_fields && !m_fields.contains(item.node)))
            continue;
        HWND& field = m_fields[item.node];
        if (!field)
            field = Make(*item.node);
        const RECT& place = item.place;
        MoveWindow(field, place.left, place.top - scroll, place.right - place.left, place.bottom - place.top, true);
        ShowWindow(field, SW_SHOWNOACTIVATE);
        shown.insert(field);
    }
    for (const auto& [element, field] : m_fields)
        if (!shown.contains(field)) // the page has no room for it any more
            ShowWindow(field, SW_HIDE);
}

HWND PageFields::Make(const PageNode& element)
{
    const std::wstring type = element.Attribute(L"type");
    const bool ticks = type == L"checkbox" || type == L"radio";
    const bool presses = element.Is(L"button") || type == L"button" || type == L"submit";
    const wchar_t* const name = element.Is(L"select") ? L"ComboBox" : ticks || presses ? L"Button" : L"Edit";
    uint32_t style = WS_CHILD | WS_VISIBLE | WS_TABSTOP;
    if (element.Is(L"select"))
        style |= CBS_DROPDOWNLIST | CBS_HASSTRINGS;
    else if (ticks)
        style |= type == L"radio" ? BS_AUTORADIOBUTTON : BS_AUTOCHECKBOX;
    const std::wstring text = ticks                                              ? std::wstring()
                              : element.Is(L"button") || element.Is(L"textarea") ? element.InnerText()
                                                                                 : element.Attribute(L"value");
    const bool framed = name == std::wstring_view(L"Edit");
    const HWND field = CreateWindowExW(framed ? WS_EX_CLIENTEDGE : 0, name, text.c_str(), style, 0, 0, 10, 10, m_page,
                                       intptr_t(m_next_id++), nullptr, nullptr);
    if (const auto before = WNDPROC(SetWindowLong(field, GWL_WNDPROC, intptr_t(field_procedure)));
        before != field_procedure)
        own_procedures()[name] = before;
    if (element.attributes.contains(L"checked"))
        SendMessage(field, BM_SETCHECK, BST_CHECKED, 0);
    int index = 0;
    for (const auto& option : element.children)
        if (option->Is(L"option")) {
            SendMessage(field, CB_ADDSTRING, 0, LPARAM(option->InnerText().c_str()));
            if (index == 0 || option->attributes.contains(L"selected"))
                SendMessage(field, CB_SETCURSEL, WPARAM(index), 0);
            ++index;
        }
    return field;
}

std::wstring function_of(const PageNode& element, const wchar_t* event)
{
    const std::wstring call = element.Attribute(event);
    return call.substr(0, call.find(L'('));
}
