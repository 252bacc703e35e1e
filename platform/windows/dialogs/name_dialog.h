#pragma once

#include "platform/windows/handles.h"

#include <optional>
#include <string>

// Asks for one line of text. Nothing when it is cancelled.
std::optional<std::wstring> ask_for_name(HWND owner, const std::wstring& title, const std::wstring& prompt,
                                         const std::wstring& proposal);
