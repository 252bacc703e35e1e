#pragma once

#include "platform/windows/handles.h"

#include <functional>
#include <memory>
#include <string>

// A viewer for the program's own pages: texts, headings, lists, tables, pictures, links and form fields of HTML files.
// It loads nothing from the web and runs no scripts: web addresses open in the user's browser, and what a page would
// call in itself are functions that the program defines for it. Elements are found by their id or name.
//
// A page may hold others ("iframe") that lie beside it or below it, and open links in them. An element of such a frame
// goes by the frame's name, a slash and its own.
class WebView
{
public:
    WebView(HWND parent, const RECT& place, bool scroll_bars = true);
    ~WebView();
    WebView(const WebView&) = delete;
    WebView& operator=(const WebView&) = delete;

    HWND Window() const; // a child of the parent; placed, shown and hidden like any other window

    // The program may take an address itself (true), such as its own commands behind links.
    std::function<bool(const std::wstring& address)> before_navigate;
    std::function<void(const std::wstring& address)> document_complete;
    std::function<void(const std::wstring& frame, const std::wstring& address)> frame_complete; // before the page is
    std::function<void(const std::wstring& title)> title_changed;
    // For the right mouse button and the key for menus: in a text field, or (null) on the page, perhaps on a link.
    std::function<void(HWND field, const std::wstring& link, POINT screen)> context_menu;

    bool Navigate(const std::wstring& address); // a path or an address; false when the page cannot be read
    void ShowHtml(const std::wstring& html, const std::wstring& folder = {});
    void Refresh();
    void SetLook(int text_percent, bool shows_pictures);
    void SetWaiting(bool waiting); // for another page: the pointer says so, and this one takes no clicks and keys
    const std::wstring& Address() const;

    bool HasElement(const std::wstring& name) const;
    bool IsFrame(const std::wstring& name) const;
    std::wstring InnerText(const std::wstring& name) const;
    bool SetInnerHTML(const std::wstring& name, const std::wstring& html);

    // Form fields; false when there is no such field.
    bool SetValue(const std::wstring& name, const std::wstring& text);
    std::wstring Value(const std::wstring& name) const; // of a list: the chosen text
    bool SetCheckBox(const std::wstring& name, bool ticked);
    bool IsChecked(const std::wstring& name) const;
    bool AddSelectOption(const std::wstring& name, const std::wstring& text); // in front of the others
    bool SetSelectedIndex(const std::wstring& name, int index);
    int SelectedIndex(const std::wstring& name) const; // -1: none

    // The keyboard goes from one link or field to the next. False: there is none further on, and nothing changed.
    bool FocusNext(bool backwards);
    bool HasFocusedElement() const;

    // Buttons and fields call the function that their "onclick" or "onchange" names.
    void DefineFunction(const std::wstring& name, std::function<void(const std::wstring& argument)> function);
    bool CallScriptFunction(const std::wstring& name, const std::wstring& argument = {});

private:
    class Viewer;
    std::unique_ptr<Viewer> m_viewer;
};
