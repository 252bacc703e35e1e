#include "tavolin/upcalls/help_pages.h"

#include "nxcore/files/platform_utilities.h"
#include "nxcore/memory/result.h"
#include "tavolin/base/content/resource_folders.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/texts/string_table.h"

#include <cctype>
#include <cstdio>
#include <string>

namespace
{

std::string url_of_file(const std::string& path)
{
    std::string url = "file://";
    for (const char character : path) {
        const auto byte = uint8_t(character);
        if (std::isalnum(byte) || std::string_view("/-._~").find(character) != std::string_view::npos) {
            url += character;
        } else {
            char escaped[4];
            std::snprintf(escaped, sizeof escaped, "%%%02X", unsigned(byte));
            url += escaped;
        }
    }
    return url;
}

} // namespace

void show_help_page(HelpPage page)
{
    constexpr int16_t page_names = 601; // string list
    std::wstring name;
    get_ind_string_w(name, page_names, int16_t(page));
    TNxStringUTF8 path;
    if (find_resource_folder(TNxStringUTF8(name), path) &&
        TNxPlatformUtilities::OpenURLInBrowser(TNxStringUTF8(utf8_to_w(url_of_file(std::string(path))))) == kNxGood)
        return;
    show_message_box(StringTable::Instance().Lookup(L"Message Boxes", L"No Browser") + L"\n" + std::wstring(path));
}
