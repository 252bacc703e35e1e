#include "platform/toolbox/port.h"

#include "platform/toolbox/files.h"
#include "platform/toolbox/text.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <string>

namespace
{

constexpr size_t kPathRoom = 2048;

// Cuts at a character; the number of bytes that fit.
int32_t cut_length(const std::string& text, int32_t room)
{
    if (int32_t(text.size()) <= room)
        return int32_t(text.size());
    size_t length = size_t(std::max(room, 0));
    while (length > 0 && (uint8_t(text[length]) & 0xC0) == 0x80)
        --length;
    return int32_t(length);
}

int32_t store(const std::string& text, char* to, int32_t room)
{
    const int32_t length = cut_length(text, room);
    std::memcpy(to, text.data(), size_t(length));
    return length;
}

void copy_path(const std::wstring& path, wchar_t* to)
{
    const size_t length = path.copy(to, kPathRoom - 1);
    to[length] = 0;
}

} // namespace

void Qmw_CopyCtoP(const char* text, PascalBuffer pascal)
{
    const std::string copy = text;
    pascal[0] = uint8_t(store(copy, reinterpret_cast<char*>(pascal + 1), 255));
}

void Qmw_CopyPtoC(ConstPascal pascal, char* text)
{
    const size_t length = pascal[0];
    std::memmove(text, pascal + 1, length);
    text[length] = 0;
}

void Qmw_CopyWtoP(const wchar_t* text, PascalBuffer pascal)
{
    wide_to_pascal(std::wstring(text), pascal);
}

void Qmw_CopyPtoW(ConstPascal pascal, wchar_t* text)
{
    const std::wstring wide = pascal_to_wide(pascal);
    wide.copy(text, wide.size());
    text[wide.size()] = 0;
}

int32_t Qmw_MacToAnsiBuf(char* text, int32_t length, int32_t room)
{
    std::wstring wide;
    for (const char byte : std::string_view(text, size_t(std::max(length, 0))))
        wide += wchar_t(mac_roman_character(uint8_t(byte)));
    return store(wide_to_utf8(wide), text, room);
}

int32_t Qmw_AnsiToMacBuf(char* text, int32_t length, int32_t room)
{
    std::string mac;
    for (const wchar_t character : bytes_to_wide({text, size_t(std::max(length, 0))}))
        mac += char(mac_roman_byte(char32_t(character)).value_or('?'));
    mac.resize(std::min(mac.size(), size_t(std::max(room, 0))));
    std::memcpy(text, mac.data(), mac.size());
    return int32_t(mac.size());
}

void Qmw_MakeAppPathName(wchar_t* path, const std::wstring& name)
{
    FSRef program = {};
    CFURLGetFSRef(CFBundleCopyExecutableURL(CFBundleGetMainBundle()), &program);
    const std::string folder = std::filesystem::path(program.path).parent_path().string();
    copy_path(utf8_to_wide(folder) + L"/" + name, path);
}

bool Qmw_HFSpec(int16_t volume, int32_t folder, wchar_t* path)
{
    const std::wstring found = numbered_path(volume, folder, nullptr);
    copy_path(found, path);
    return !found.empty();
}

std::wstring Qmw_GetMenuShortcutString(const std::wstring& key, bool ctrl, bool alt, bool shift)
{
    std::wstring text;
    for (const auto& [held, name] : {std::pair(ctrl, L"Ctrl+"), std::pair(alt, L"Alt+"), std::pair(shift, L"Shift+")})
        if (held)
            text += name;
    return text + key;
}
