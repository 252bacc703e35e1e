#pragma once

#include "platform/windows/handles.h"

#include <string>

class WebView;
class WHeskMFCUI;

// What the right mouse button opens at `where` on the screen: the usual menu in a field for text, else that of the
// page, with the link under the pointer.
void open_text_menu(const WHeskMFCUI& texts, HWND field, POINT where);
void open_page_menu(const WHeskMFCUI& texts, WebView& page, const std::wstring& link, POINT where);
