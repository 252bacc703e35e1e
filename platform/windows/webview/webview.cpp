#include "platform/windows/webview.h"

#include "platform/toolbox/text.h"
#include "platform/windows/controls.h"
#include "platform/windows/messages.h"
#include "platform/windows/services.h"
#include "platform/windows/webview/viewer.h"
#include "platform/windows/window.h"

#include <algorithm>

WebView::WebView(HWND parent, const RECT& place, bool scroll_bars)
    : m_viewer(std::make_unique<Viewer>(*this, parent, place, scroll_bars))
{
}

WebView::~WebView() = default;

HWND WebView::Window() const
{
    return m_viewer->window;
}

const std::wstring& WebView::Address() const
{
    return m_viewer->address;
}

bool WebView::Navigate(const std::wstring& address)
{
    if (before_navigate && before_navigate(address))
        return true;
    if (PathIsURL(address) && !address.starts_with(L"file:")) {
        const bool web =
            address.starts_with(L"http://") || address.starts_with(L"https://") || address.starts_with(L"mailto:");
        return web && ShellExecuteW(m_viewer->window, L"open", address, nullptr, nullptr, SW_SHOWNORMAL) > 32;
    }
    const std::wstring path = path_of_page(address);
    std::wstring html;
    if (!read_page_file(path, &html))
        return false;
    m_viewer->address = address;
    m_viewer->Show(html, path.substr(0, path.rfind(L'/') + 1));
    return true;
}

void WebView::ShowHtml(const std::wstring& html, const std::wstring& folder)
{
    m_viewer->address = L"about:blank";
    m_viewer->Show(html, folder);
}

void WebView::SetLook(int text_percent, bool shows_pictures)
{
    constexpr int smallest = 50, largest = 300;
    m_viewer->text_scale = float(std::clamp(text_percent, smallest, largest)) / 100;
    m_viewer->pictures.shown = shows_pictures;
    m_viewer->LayOut();
}

void WebView::SetWaiting(bool waiting)
{
    m_viewer->waiting = waiting;
}

void WebView::Refresh()
{
    std::wstring html;
    const std::wstring path = path_of_page(m_viewer->address);
    if (read_page_file(path, &html))
        m_viewer->Show(html, m_viewer->folder);
}

bool WebView::HasElement(const std::wstring& name) const
{
    return find_element(*m_viewer->root, name);
}

bool WebView::IsFrame(const std::wstring& name) const
{
    const PageNode* const node = find_element(*m_viewer->root, name);
    return node && node->Is(L"iframe");
}

std::wstring WebView::InnerText(const std::wstring& name) const
{
    const PageNode* node = find_element(*m_viewer->root, name);
    return node ? node->InnerText() : std::wstring();
}

bool WebView::SetInnerHTML(const std::wstring& name, const std::wstring& html)
{
    PageNode* const element = find_element(*m_viewer->root, name);
    if (element)
        m_viewer->Replace(*element, html);
    return element;
}

bool WebView::SetValue(const std::wstring& name, const std::wstring& text)
{
    return SetWindowTextW(m_viewer->Field(name), text);
}

std::wstring WebView::Value(const std::wstring& name) const
{
    const PageNode* node = find_element(*m_viewer->root, name);
    if (!node || !node->Is(L"select"))
        return GetWindowText(m_viewer->Field(name));
    int index = SelectedIndex(name);
    for (const auto& option : node->children)
        if (option->Is(L"option") && index-- == 0)
            return option->InnerText();
    return {};
}

bool WebView::SetCheckBox(const std::wstring& name, bool ticked)
{
    const HWND field = m_viewer->Field(name);
    if (field)
        SendMessage(field, BM_SETCHECK, ticked ? BST_CHECKED : BST_UNCHECKED, 0);
    return field;
}

bool WebView::IsChecked(const std::wstring& name) const
{
    return SendMessage(m_viewer->Field(name), BM_GETCHECK, 0, 0) == BST_CHECKED;
}

bool WebView::AddSelectOption(const std::wstring& name, const std::wstring& text)
{
    PageNode* node = find_element(*m_viewer->root, name);
    const HWND field = m_viewer->Field(name);
    if (!field || !node->Is(L"select"))
        return false;
    auto option = std::make_unique<PageNode>();
    option->tag = L"option";
    option->text = text;
    option->parent = node;
    node->children.insert(node->children.begin(), std::move(option));
    while (SendMessage(field, CB_GETCOUNT, 0, 0) > 0)
        SendMessage(field, CB_DELETESTRING, 0, 0);
    for (const auto& child : node->children)
        if (child->Is(L"option"))
            SendMessage(field, CB_ADDSTRING, 0, LPARAM(child->InnerText().c_str()));
    return SetSelectedIndex(name, 0);
}

bool WebView::SetSelectedIndex(const std::wstring& name, int index)
{
    const PageNode* node = find_element(*m_viewer->root, name);
    const HWND field = m_viewer->Field(name);
    if (!field || !node->Is(L"select"))
        return false;
    SendMessage(field, CB_SETCURSEL, WPARAM(index), 0);
    return true;
}

int WebView::SelectedIndex(const std::wstring& name) const
{
    const HWND field = m_viewer->Field(name);
    return field ? int(SendMessage(field, CB_GETCURSEL, 0, 0)) : -1;
}

bool WebView::FocusNext(bool backwards)
{
    return m_viewer->FocusNext(backwards);
}

bool WebView::HasFocusedElement() const
{
    return m_viewer->HasFocusedElement();
}

void WebView::DefineFunction(const std::wstring& name, std::function<void(const std::wstring&)> function)
{
    m_viewer->functions[name] = std::move(function);
}

bool WebView::CallScriptFunction(const std::wstring& name, const std::wstring& argument)
{
    const auto found = m_viewer->functions.find(name);
    if (found == m_viewer->functions.end())
        return false;
    const auto function = found->second; // the page, and this entry, may change meanwhile
    function(argument);
    return true;
}
