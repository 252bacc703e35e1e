#include "tavolin/base/content/damaged_contents.h"

#include "platform/toolbox/damaged_files.h"
#include "platform/toolbox/paths.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_table.h"

#include <utility>

namespace
{

bool note_damaged(const std::string& path)
{
    if (!path.empty())
        damaged_contents().push_back(to_wide(path));
    return !path.empty();
}

} // namespace

std::vector<std::wstring>& damaged_contents()
{
    static std::vector<std::wstring> files;
    return files;
}

bool set_damaged_aside(const std::wstring& path)
{
    return note_damaged(set_damaged_file_aside(to_path(path)));
}

void keep_damaged_content(const std::string& path)
{
    note_damaged(keep_damaged_file(path));
}

std::vector<std::wstring>& missing_libraries()
{
    static std::vector<std::wstring> files;
    return files;
}

static void tell_files(const wchar_t* message, const std::vector<std::wstring>& files)
{
    std::wstring names;
    for (const std::wstring& file : files)
        names += L"\n" + file;
    if (!names.empty())
        show_message_box(StringTable::Instance().Lookup(L"Message Boxes", message) + names);
}

void tell_damaged_contents()
{
    tell_files(L"Damaged Files", std::exchange(damaged_contents(), {}));
    tell_files(L"Missing Libraries", std::exchange(missing_libraries(), {}));
}
