#include "tavolin/base/toolbox/pascal_strings.h"

#include "nxcore/strings/byte_string.h"
#include "nxcore/strings/characters.h"
#include "nxcore/strings/wide_string.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/toolbox/text.h"

#include <algorithm>
#include <cstring>

namespace
{

constexpr char kEllipsis[] = "…";

std::string_view view(ConstPascal text)
{
    return {reinterpret_cast<const char*>(text + 1), text[0]};
}

void store(std::string_view text, PascalBuffer out, size_t limit = 255)
{
    const std::string_view kept = cut_to_bytes(text, limit);
    std::memmove(out + 1, kept.data(), kept.size());
    out[0] = uint8_t(kept.size());
}

} // namespace

void copy_pstring(PascalBuffer to, ConstPascal from)
{
    store(from ? view(from) : std::string_view(), to);
}

void copy_pstring32(PascalBuffer to, ConstPascal from)
{
    store(view(from), to, 32);
}

void append_pstring(PascalBuffer to, ConstPascal more)
{
    const std::string_view kept = cut_to_bytes(view(more), size_t(255 - to[0]));
    std::memmove(to + 1 + to[0], kept.data(), kept.size());
    to[0] = uint8_t(to[0] + kept.size());
}

bool equal_pstrings(ConstPascal a, ConstPascal b)
{
    return view(a) == view(b);
}

std::string pstring_to_string(ConstPascal text)
{
    const std::string_view bytes = view(text);
    return std::string(bytes.substr(0, bytes.find('\0')));
}

std::wstring pstring_to_wstring(ConstPascal text)
{
    return mb_to_w(pstring_to_string(text));
}

void string_to_pstring(const std::string& text, PascalBuffer out)
{
    store(text, out);
}

void wstring_to_pstring(const std::wstring& text, PascalBuffer out)
{
    store(w_to_mb(text), out);
}

void translate_pascal_text(ConstPascal text, PascalBuffer out)
{
    TNxString255 translated;
    translated.FromPPtr(text);
    if (!NxIsJapanSystem())
        translated.TranslateAscii(true);
    translated.ToPPtr(out);
}

bool truncate_pstring_to_width(PascalBuffer text, int16_t width)
{
    if (StringWidth(text) <= width)
        return false;
    uint8_t ellipsis[8];
    string_to_pstring(kEllipsis, ellipsis);
    const int room = width - StringWidth(ellipsis);
    std::string kept(view(text));
    while (character_count(kept) > 1 && StringWidth(text) > room) {
        kept.resize(character_offset(kept, character_count(kept) - 1));
        string_to_pstring(kept, text);
    }
    kept = cut_to_bytes(kept, 255 - ellipsis[0]);
    string_to_pstring(kept + kEllipsis, text);
    return true;
}
