#pragma once

#include <string>

namespace Drafton
{

// Makes the file the program's sketchbook and shows its current page. False after a message.
bool open_sketchbook_file(const std::wstring& path);

} // namespace Drafton
