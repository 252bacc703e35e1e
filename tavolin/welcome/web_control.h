#pragma once

#include "platform/windows/webview.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

// A page in a window of its own that stands over a part of another one. Links that begin with a claimed prefix go to
// the program when they stand on the program's own pages; no other page commands it.
class CWebControl
{
public:
    // `place` is in the parent's client coordinates. With `keys_go_back` the main window gets the keys again after a
    // click into the page, which then has a border, too.
    CWebControl(HWND parent, const RECT& place, bool scroll_bars = false, bool keys_go_back = false);
    ~CWebControl();
    CWebControl(const CWebControl&) = delete;
    CWebControl& operator=(const CWebControl&) = delete;

    bool Create(); // the window, hidden; all others make it when they need it
    void Show(bool show);
    void SetBounds(const RECT& place, const RECT& visible); // in the parent; what lies outside of `visible` is cut off
    bool Navigate(const std::wstring& address, const std::wstring& suffix = {});
    void SetDocumentCompleteCallback(std::function<void(const std::wstring& address)> callback);

    // Elements of the page, by their id or name. False when there is none.
    bool FindElement(const std::wstring& name);
    bool AddSelectOption(const std::wstring& list, const std::wstring& text); // before the others
    bool SetSelectedIndex(const std::wstring& list, int index);
    int SelectedIndex(const std::wstring& list);
    bool SetInnerHTML(const std::wstring& element, const std::wstring& html);
    bool SetCheckBox(const std::wstring& box, bool ticked);
    bool IsChecked(const std::wstring& box);
    bool SetScriptVariable(const std::wstring& name,
                           const std::wstring& value); // the text of the element with its name
    void DefineFunction(const std::wstring& name, std::function<void(const std::wstring& element)> function);
    bool CallScriptFunction(const std::wstring& name);

    // The first that fits takes an address, and keeps the page from following it by answering true. The handler runs
    // inside the page: what ends the page has to wait for the next message.
    struct UrlHandler {
        std::wstring prefix;
        bool (*run)(const std::wstring& address);
    };
    static void RegisterUrlHandlers(const std::vector<UrlHandler>& handlers);

    HWND Window() const { return m_window; }
    WebView* Page() { return Create() ? m_view.get() : nullptr; }

private:
    static LRESULT Procedure(HWND window, UINT message, WPARAM wparam, LPARAM lparam);
    bool TakeAddress(const std::wstring& address) const;
    LRESULT Handle(UINT message, WPARAM wparam, LPARAM lparam);

    const HWND m_parent;
    RECT m_place;
    const bool m_scroll_bars;
    const bool m_keys_go_back;
    HWND m_window = nullptr;
    std::unique_ptr<WebView> m_view;
    std::function<void(const std::wstring&)> m_complete;
};
