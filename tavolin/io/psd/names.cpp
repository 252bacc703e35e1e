#include "tavolin/io/psd/names.h"

#include "platform/toolbox/utf16.h"
#include "tavolin/base/toolbox/code_page.h"
#include "tavolin/base/toolbox/record_fields.h"

#include <algorithm>

std::vector<uint8_t> psd_old_name(const TNxStringUTF8& name, size_t longest)
{
    const std::string text = utf8_to_code_page(w_to_utf8(name));
    std::vector<uint8_t> bytes(1 + std::min(text.size(), longest));
    bytes[0] = uint8_t(bytes.size() - 1);
    std::copy_n(text.begin(), bytes.size() - 1, bytes.begin() + 1);
    return bytes;
}

std::vector<uint8_t> psd_unicode_name(const TNxStringUTF8& name)
{
    constexpr size_t longest = 32;
    std::u16string text = wide_to_utf16(static_cast<const std::wstring&>(name));
    if (text.size() > longest) {
        const bool splits_character = (text[longest] & 0xFC00) == 0xDC00;
        text.resize(splits_character ? longest - 1 : longest);
    }
    BigEndianWriter out;
    out.Add(uint32_t(text.size()));
    for (const char16_t unit : text)
        out.Add(uint16_t(unit));
    return out.bytes();
}
