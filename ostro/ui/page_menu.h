#pragma once

#include "platform/windows/handles.h"

#include <functional>
#include <string>

class WHeskMFCUI;

// What the right mouse button opens at `where` on the screen: the usual menu in a field for text, else that of the
// page, with the link under the pointer.
void open_text_menu(const WHeskMFCUI& texts, HWND field, POINT where);
void open_page_menu(const WHeskMFCUI& texts, const std::wstring& link, POINT where,
                    const std::function<void()>& refresh);
