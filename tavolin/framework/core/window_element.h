#pragma once

#include "tavolin/framework/core/object.h"

namespace Framework
{

// An element with a native window of its own, which follows the element's place, visibility and end. Subclasses make
// the window in BindDataSource, hand it over with TakeWindow, and answer its messages in HandleMessage.
class WindowElement : public Object, public Win::SubclassHelper
{
public:
    using Object::Object;
    ~WindowElement() override;

    HWND GetWindow() override { return IsWindow(m_window) ? m_window : nullptr; }
    HWND GetInnerWindow() override { return GetWindow(); }
    bool HandleMessage(HWND, UINT, WPARAM, LPARAM, LRESULT&) override { return false; }

    void SetBounds(int32_t x, int32_t y, int32_t width, int32_t height) override;
    void Show() override;
    void Hide() override;

protected:
    // A child window at the element's place in the window around it. Null, and the element stays without one, when
    // nothing around it has a window.
    HWND MakeChildWindow(const wchar_t* windowClass, uint32_t style, uint32_t extendedStyle = 0);
    void TakeWindow(HWND window);
    void DestroyOwnWindow(); // and everything inside the element, first

    // Elements that draw all of their window override the first and let the second answer; other messages it leaves.
    virtual void Paint(Graphics&) {}
    bool PaintOnDemand(HWND window, UINT message, LRESULT& result);

private:
    HWND m_window = nullptr;
};

} // namespace Framework
