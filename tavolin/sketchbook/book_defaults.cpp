#include "tavolin/sketchbook/book_defaults.h"

#include "platform/settings/folders.h"
#include "tavolin/base/texts/filled_text.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/windows/monitor_manager.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/rects.h"

namespace Drafton
{

int16_t valid_page_side(int value, int16_t otherwise)
{
    return value >= 1 && value <= max_picture_side ? int16_t(value) : otherwise;
}

int16_t default_page_width()
{
    static const int width = rect_width(MonitorManager::Instance().MainMonitorRect()) * 3 / 4;
    return valid_page_side(width, 960);
}

int16_t default_page_height()
{
    static const int height = rect_height(MonitorManager::Instance().MainMonitorRect()) * 3 / 4;
    return valid_page_side(height, 600);
}

double default_page_resolution()
{
    constexpr double usual = 96;
    static const double told = MonitorManager::Instance().ScreenDpi();
    return told > 0 ? told : usual;
}

BookParams default_book_params()
{
    return {default_page_width(), default_page_height(), 0, default_page_resolution(), 0};
}

std::wstring sketchbook_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Sketchbook Strings", key);
}

const std::wstring& sketchbook_extension()
{
    static const std::wstring extension =
        L"." + StringTable::Instance().Lookup(L"NTS File Type Extension", std::to_wstring('SKTP'));
    return extension;
}

const std::wstring& default_sketchbook_folder()
{
    static const std::wstring folder = user_folder(FolderId::documents) + L"/";
    return folder;
}

std::wstring default_sketchbook_name(bool advance)
{
    static int number = 1;
    const std::wstring name = filled_text(sketchbook_text(L"Default_Sketchbook_Format"), {std::to_wstring(number)});
    number += advance;
    return name;
}

} // namespace Drafton
