#pragma once

#include "platform/windows/handles.h"

#include <optional>
#include <string>

// Where a layout shows the button with this tip, on the screen. Nothing: none does.
std::optional<RECT> find_layout_button(const std::wstring& tip);
