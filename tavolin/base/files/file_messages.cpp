#include "tavolin/base/files/file_messages.h"

#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_table.h"

void tell_file_problem(const std::wstring& key, const TNxStringUTF8& path)
{
    message_box_text(StringTable::Instance().Lookup(L"Error Messages", key), path);
}

bool ask_about_file(const std::wstring& key, const TNxStringUTF8& path)
{
    constexpr int yes = 2;
    TNxStringUTF8 question = StringTable::Instance().Lookup(L"Error Messages", key);
    question.Replace(L"%s", path, 0);
    return show_message_box(question, MessageBoxType::NoYes) == yes;
}

TNxStringUTF8 shorten_middle(const TNxStringUTF8& text, uint32_t length)
{
    if (text.Length() <= length || length <= 3)
        return text;
    const uint32_t end = (length - 3) / 2;
    return text.SubString(0, length - 3 - end) + "..." + text.SubString(text.Length() - end, end);
}
