#include "platform/settings/settings_file.h"

#include "platform/toolbox/damaged_files.h"
#include "platform/toolbox/replace_file.h"
#include "platform/toolbox/text.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <fstream>
#include <optional>

namespace
{

constexpr std::string_view kNumber = "number:";
constexpr std::string_view kBytes = "bytes:";

std::string quoted(const std::wstring& text)
{
    std::string line = "\"";
    for (const char byte : wide_to_utf8(text)) {
        if (byte == '"' || byte == '\\')
            line += '\\';
        line += byte == '\n' ? std::string("\\n") : byte == '\r' ? std::string("\\r") : std::string(1, byte);
    }
    return line + '"';
}

// Takes a quoted text off the front of `line`.
std::optional<std::wstring> take_quoted(std::string_view& line)
{
    if (!line.starts_with('"'))
        return std::nullopt;
    std::string text;
    for (size_t at = 1; at < line.size(); ++at) {
        if (line[at] == '"') {
            line.remove_prefix(at + 1);
            return utf8_to_wide(text);
        }
        if (line[at] == '\\' && at + 1 < line.size())
            text += line[++at] == 'n' ? '\n' : line[at] == 'r' ? '\r' : line[at];
        else
            text += line[at];
    }
    return std::nullopt;
}

std::optional<std::vector<uint8_t>> read_hexadecimal(std::string_view digits)
{
    std::vector<uint8_t> bytes;
    for (; digits.size() >= 2; digits.remove_prefix(2)) {
        uint8_t byte = 0;
        if (std::from_chars(digits.data(), digits.data() + 2, byte, 16).ptr != digits.data() + 2)
            return std::nullopt;
        bytes.push_back(byte);
    }
    return digits.empty() ? std::optional(bytes) : std::nullopt;
}

std::optional<SettingsFile::Value> read_value(std::string_view text)
{
    if (text.starts_with('"')) {
        const std::optional<std::wstring> value = take_quoted(text);
        return value && text.empty() ? std::optional<SettingsFile::Value>(*value) : std::nullopt;
    }
    if (text.starts_with(kNumber)) {
        text.remove_prefix(kNumber.size());
        uint32_t number = 0;
        const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
        return error == std::errc() && end == text.data() + text.size() ? std::optional<SettingsFile::Value>(number)
                                                                        : std::nullopt;
    }
    if (text.starts_with(kBytes))
        if (const auto bytes = read_hexadecimal(text.substr(kBytes.size())))
            return *bytes;
    return std::nullopt;
}

std::string write_value(const SettingsFile::Value& value)
{
    if (const auto* text = std::get_if<std::wstring>(&value))
        return quoted(*text);
    if (const auto* number = std::get_if<uint32_t>(&value))
        return std::string(kNumber) + std::to_string(*number);
    std::string line(kBytes);
    char digits[3];
    for (const uint8_t byte : std::get<std::vector<uint8_t>>(value)) {
        std::snprintf(digits, sizeof digits, "%02x", byte);
        line += digits;
    }
    return line;
}

bool read_line(std::string_view line, SettingsFile& file)
{
    if (line.starts_with('[') && line.ends_with(']')) {
        file.FindOrAdd(utf8_to_wide(line.substr(1, line.size() - 2)));
        return true;
    }
    const std::optional<std::wstring> name = take_quoted(line);
    if (!name || !line.starts_with('=') || file.keys.empty())
        return false;
    std::optional<SettingsFile::Value> value = read_value(line.substr(1));
    if (value)
        file.keys.back().Set(*name, std::move(*value));
    return value.has_value();
}

} // namespace

bool same_name(const std::wstring& a, const std::wstring& b)
{
    return std::ranges::equal(a, b, {}, lower_case, lower_case);
}

const SettingsFile::Value* SettingsFile::Key::Find(const std::wstring& name) const
{
    const auto found =
        std::ranges::find_if(values, [&](const NamedValue& value) { return same_name(value.name, name); });
    return found == values.end() ? nullptr : &found->value;
}

void SettingsFile::Key::Set(const std::wstring& name, Value value)
{
    std::erase_if(values, [&](const NamedValue& old) { return same_name(old.name, name); });
    values.push_back({name, std::move(value)});
}

const SettingsFile::Key* SettingsFile::Find(const std::wstring& path) const
{
    const auto found = std::ranges::find_if(keys, [&](const Key& key) { return same_name(key.path, path); });
    return found == keys.end() ? nullptr : &*found;
}

SettingsFile::Key& SettingsFile::FindOrAdd(const std::wstring& path)
{
    if (const Key* key = Find(path))
        return keys[size_t(key - keys.data())];
    return keys.emplace_back(Key{path, {}});
}

SettingsFile SettingsFile::Read(const std::string& path)
{
    SettingsFile file;
    std::ifstream stream(path);
    int number = 0;
    for (std::string line; std::getline(stream, line);) {
        ++number;
        if (line.empty() || read_line(line, file))
            continue;
        file.is_whole = false;
        std::fprintf(stderr, "%s:%d: this setting cannot be read\n", path.c_str(), number);
    }
    return file;
}

bool SettingsFile::Write(const std::string& path) const
{
    std::string text;
    for (const Key& key : keys) {
        text += (text.empty() ? "[" : "\n[") + wide_to_utf8(key.path) + "]\n";
        for (const NamedValue& value : key.values)
            text += quoted(value.name) + "=" + write_value(value.value) + "\n";
    }
    if (!is_whole)
        keep_damaged_file(path);
    FileReplacement replacement(path);
    replacement.Write({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
    return replacement.Finish();
}
