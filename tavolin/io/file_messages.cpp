#include "tavolin/io/file_messages.h"

#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_table.h"

void tell_file_problem(const std::wstring& key, const TNxStringUTF8& path)
{
    message_box_text(StringTable::Instance().Lookup(L"Error Messages", key), path);
}

TNxStringUTF8 shorten_middle(const TNxStringUTF8& text, uint32_t length)
{
    if (text.Length() <= length || length <= 3)
        return text;
    const uint32_t end = (length - 3) / 2;
    return text.SubString(0, length - 3 - end) + "..." + text.SubString(text.Length() - end, end);
}
