#pragma once

#include "platform/windows/webview.h"
#include "tavolin/framework/core/object.h"

#include <memory>

namespace Framework
{

// One page: a file of the program ("{$LOC}NAME" is looked for in the folders of the interface's language), a path,
// or an address in the web, which shows when the painter agreed to ask there.
class HtmlView : public Object
{
public:
    using Object::Object;
    ~HtmlView() override;

    void LoadAttributes(AttributeMap& attributes) override;
    void BindDataSource() override;
    void SetBounds(int32_t x, int32_t y, int32_t width, int32_t height) override;
    void Show() override;
    void Hide() override;
    void HandleNotification(const std::string& name, NotificationMap& arguments) override;
    bool HasCaption() const override { return false; }
    HWND GetWindow() override { return m_view ? m_view->Window() : nullptr; }
    HWND GetHostWindow() { return GetWindow(); }

private:
    RECT PlaceInParent();
    void OpenPage();

    std::wstring m_address;
    bool m_scrolls = false;
    std::shared_ptr<WebView> m_view; // none where nothing around it has a window
};

namespace Win
{
using HtmlView = Framework::HtmlView;
}

} // namespace Framework
