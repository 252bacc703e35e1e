#include "tavolin/io/file_messages.h"

#include "tavolin/app/localization/message_boxes.h"
#include "tavolin/app/localization/string_table.h"

void tell_file_problem(const std::wstring& key, const TNxStringUTF8& path)
{
    message_box_text(StringTable::Instance().Lookup(L"Error Messages", key), path);
}
