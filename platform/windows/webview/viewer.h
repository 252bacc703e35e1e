#pragma once

#include "platform/windows/webview.h"
#include "platform/windows/webview/page_fields.h"
#include "platform/windows/webview/page_files.h"
#include "platform/windows/webview/page_pictures.h"

#include <map>
#include <vector>

// The window that shows a page: draws and scrolls it, and hears the mouse and the keys.
class WebView::Viewer
{
public:
    Viewer(WebView& view, HWND parent, const RECT& place, bool scroll_bars);
    ~Viewer();
    Viewer(const Viewer&) = delete;

    void Show(const std::wstring& html, const std::wstring& folder);
    void LayOut(); // the page's elements have changed
    void Replace(PageNode& element, const std::wstring& html);
    HWND Field(const std::wstring& name) { return m_fields.Find(find_element(*root, name)); }

    bool HasFocusedElement() const { return FocusedNode() != nullptr; }
    bool FocusNext(bool backwards);

    WebView& view;
    const bool scroll_bars;
    const HWND window;
    std::wstring address, folder;
    float text_scale = 1;
    bool waiting = false;
    std::unique_ptr<PageNode> root = std::make_unique<PageNode>();
    PagePictures pictures;
    std::map<std::wstring, std::function<void(const std::wstring&)>> functions;

private:
    static HWND Create(HWND parent, const RECT& place);
    static LRESULT Procedure(HWND window, UINT message, WPARAM w, LPARAM l);
    LRESULT Handle(UINT message, WPARAM w, LPARAM l);
    bool TakeInput(UINT message, WPARAM w, LPARAM l);

    void Paint();
    void FrameFocusedLink(Graphics& graphics) const;

    void ScrollTo(int position);
    void Scroll(int code, int position);
    void ScrollIntoView(const RECT& place);

    const PageNode* NodeOfStop(const PageItem& item) const;
    const PageNode* FocusedNode() const;
    const PageNode* LinkAt(POINT point) const;
    void Press(POINT point);
    bool PressKey(int key);
    void FieldChanged(HWND field, int event);
    bool OpenMenu(HWND field, const PageNode* link, POINT screen);
    bool OpenMenuByKey();

    void Follow(const PageNode& link);
    void FollowInPage(const PageNode& link, const std::wstring& target);
    void FollowInFrame(PageNode& frame, const std::wstring& page);
    PageNode* FrameFor(const PageNode& link);
    void TellFrames(const std::vector<LoadedFrame>& frames) const;
    void ForgetLinks() { m_focused_link = m_pressed_link = nullptr; }

    PageLayout m_layout;
    PageFields m_fields;
    int m_scroll = 0;
    bool m_sizing = false;
    const PageNode* m_focused_link = nullptr;
    const PageNode* m_pressed_link = nullptr;
};
