#include "tavolin/framework/widgets/html_view.h"

#include "ostro/exchange/pages.h"
#include "platform/windows/window.h"
#include "tavolin/base/content/resource_folders.h"

#include <algorithm>

namespace Framework
{

namespace
{

std::wstring located_page(const std::wstring& address)
{
    constexpr std::wstring_view localized = L"{$LOC}";
    TNxStringUTF8 path;
    if (address.starts_with(localized) && find_resource_folder(address.substr(localized.size()), path))
        return path;
    return address;
}

bool is_in_web(const std::wstring& address)
{
    return address.starts_with(L"http://") || address.starts_with(L"https://");
}

} // namespace

HtmlView::~HtmlView()
{
    DeleteChildren();
}

void HtmlView::LoadAttributes(AttributeMap& attributes)
{
    Object::LoadAttributes(attributes);
    m_address = located_page(mb_to_w(attributes["href"]));
    m_scrolls = attributes["scroll"] == "true";
}

RECT HtmlView::PlaceInParent()
{
    const Utility::Size corner = GetPositionIn(GetParent());
    const Utility::Bounds area = Object::GetClientRect();
    return {corner.x, corner.y, corner.x + std::max(area.width, 0), corner.y + std::max(area.height, 0)};
}

void HtmlView::OpenPage()
{
    if (!is_in_web(m_address)) {
        m_view->Navigate(m_address);
        return;
    }
    fetch_page(w_to_mb(m_address), Purpose::messages, [seen = std::weak_ptr(m_view)](const std::wstring& file) {
        if (const std::shared_ptr<WebView> view = seen.lock(); view && !file.empty())
            view->Navigate(file);
    });
}

void HtmlView::BindDataSource()
{
    if (HWND parent = GetParentWindow()) {
        m_view = std::make_shared<WebView>(parent, PlaceInParent(), m_scrolls);
        OpenPage();
    }
    Object::BindDataSource();
}

void HtmlView::SetBounds(int32_t x, int32_t y, int32_t width, int32_t height)
{
    Object::SetBounds(x, y, width, height);
    if (!m_view)
        return;
    const RECT place = PlaceInParent();
    MoveWindow(m_view->Window(), place.left, place.top, place.right - place.left, place.bottom - place.top, true);
}

void HtmlView::Show()
{
    Object::Show();
    if (m_view)
        ShowWindow(m_view->Window(), SW_SHOWNOACTIVATE);
}

void HtmlView::Hide()
{
    Object::Hide();
    if (m_view)
        ShowWindow(m_view->Window(), SW_HIDE);
}

void HtmlView::HandleNotification(const std::string& name, NotificationMap& arguments)
{
    Object::HandleNotification(name, arguments);
    if (name == "application-refresh" && m_view)
        m_view->Refresh();
}

} // namespace Framework
