#pragma once

#include "platform/toolbox/types.h"

#include <optional>
#include <span>
#include <string>

// Shows the pictures of a folder side by side, to choose one by its looks: only files of these types. Its name without
// the folder; nothing when the painter cancels.
std::optional<std::wstring> browse_picture_folder(const std::wstring& folder, std::span<const OSType> types);
