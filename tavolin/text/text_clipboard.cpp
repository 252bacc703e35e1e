#include "tavolin/text/text_clipboard.h"

#include "platform/toolbox/memory.h"
#include "platform/toolbox/scrap.h"
#include "platform/toolbox/text.h"
#include "platform/toolbox/utf16.h"

namespace
{

constexpr OSType wide_text = 'utxt', narrow_text = 'TEXT';

} // namespace

void put_text_on_scrap(const std::wstring& text)
{
    const std::u16string units = wide_to_utf16(text);
    ZeroScrap();
    PutScrap(int32_t(units.size() * 2 + 2), wide_text, units.c_str());
}

std::optional<std::wstring> get_text_from_scrap()
{
    const Handle data = NewHandle(0);
    if (!data)
        return std::nullopt;
    std::optional<std::wstring> text;
    if (GetScrap(data, wide_text, nullptr) > 0)
        text = utf16_to_wide({reinterpret_cast<const char16_t*>(*data), size_t(GetHandleSize(data)) / 2});
    else if (GetScrap(data, narrow_text, nullptr) > 0)
        text = bytes_to_wide({reinterpret_cast<const char*>(*data), size_t(GetHandleSize(data))});
    DisposeHandle(data);
    return text;
}

// Menus ask this often, and the answer may have to come from another program.
bool scrap_has_text()
{
    static std::optional<int16_t> asked;
    static bool has_text = false;
    const int16_t changes = InfoScrap()->scrapCount;
    if (asked != changes)
        has_text = GetScrap(nullptr, wide_text, nullptr) > 0 || GetScrap(nullptr, narrow_text, nullptr) > 0;
    asked = changes;
    return has_text;
}
