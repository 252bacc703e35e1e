#pragma once

#include "platform/windows/messages.h"
#include "platform/windows/webview/page_layout.h"

#include <map>
#include <string>

// To the page's window: the right mouse button, or the key for menus, in a field. WPARAM is a field for text, or null
// for any other; LPARAM the point on the screen. 1 when a menu opened.
constexpr UINT page_field_menu = WM_USER + 1;

// The form fields of a page: controls inside its window, one for each element.
class PageFields
{
public:
    explicit PageFields(HWND page_window) : m_page(page_window) {}

    void Place(const PageLayout& layout, int scroll); // makes those that are missing
    void Drop(const PageNode& inside);

    HWND Find(const PageNode* element) const;
    const PageNode* ElementOf(HWND field) const;
    bool IsEnabled(const PageNode* element) const;

private:
    HWND Make(const PageNode& element);

    const HWND m_page;
    std::map<const PageNode*, HWND> m_fields;
    int m_next_id = 1;
};

// The function that an element names for an event such as "onclick", with or without brackets; empty when it has none.
std::wstring function_of(const PageNode& element, const wchar_t* event);
