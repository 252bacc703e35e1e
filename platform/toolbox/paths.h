#pragma once

#include "platform/toolbox/file_names.h"
#include "platform/toolbox/text.h"

#include <filesystem>
#include <string>
#include <string_view>

// Between wide text and paths. What std::filesystem does by itself knows ASCII alone, and throws.

inline std::filesystem::path to_path(std::wstring_view text)
{
    return wide_to_utf8(text);
}

inline std::wstring to_wide(const std::filesystem::path& path)
{
    return file_name_to_wide(path.native());
}
