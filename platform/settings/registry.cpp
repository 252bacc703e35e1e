#include "platform/settings/registry.h"

#include "platform/settings/settings_file.h"
#include "platform/settings/settings_lock.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <sstream>

namespace
{

// The first of the desktop's folders for all users that has such a file.
std::string machine_file()
{
    const char* folders = std::getenv("XDG_CONFIG_DIRS");
    std::istringstream list(folders && *folders ? folders : "/etc/xdg");
    std::error_code error;
    for (std::string folder; std::getline(list, folder, ':');)
        if (folder.starts_with('/') && std::filesystem::exists(folder + "/tavolin/settings", error))
            return folder + "/tavolin/settings";
    return "/etc/xdg/tavolin/settings";
}

// Those that a lock holds, or else what is read into `own`.
const SettingsFile& read_settings(HKEY root, SettingsFile& own)
{
    if (root != HKEY_LOCAL_MACHINE)
        if (const SettingsFile* held = SettingsLock::Held())
            return *held;
    return own = SettingsFile::Read(root == HKEY_LOCAL_MACHINE ? machine_file() : user_settings_path());
}

// Keys stand on lines of their own, in brackets.
std::wstring cleaned(std::wstring path)
{
    std::erase_if(path, [](wchar_t character) { return character == L'\n' || character == L'\r'; });
    while (path.ends_with(L'\\'))
        path.pop_back();
    return path;
}

bool is_below(const std::wstring& path, const std::wstring& key)
{
    return path.size() > key.size() + 1 && path[key.size()] == L'\\' && same_name(path.substr(0, key.size()), key);
}

template <class Change>
bool change_file(HKEY root, Change&& change)
{
    if (root == HKEY_LOCAL_MACHINE)
        return false;
    const SettingsLock lock;
    change(lock.File());
    return lock.Changed();
}

template <class Type>
std::optional<Type> read_value(HKEY root, const std::wstring& path, const std::wstring& name)
{
    SettingsFile own;
    const SettingsFile::Key* key = read_settings(root, own).Find(path);
    const SettingsFile::Value* value = key ? key->Find(name) : nullptr;
    const Type* typed = value ? std::get_if<Type>(value) : nullptr;
    return typed ? std::optional(*typed) : std::nullopt;
}

bool write_value(HKEY root, const std::wstring& path, const std::wstring& name, SettingsFile::Value value)
{
    return change_file(root, [&](SettingsFile& file) { file.FindOrAdd(path).Set(name, std::move(value)); });
}

} // namespace

std::optional<SettingsKey> SettingsKey::Open(HKEY root, const std::wstring& path)
{
    SettingsKey key(root, cleaned(path));
    SettingsFile own;
    const bool found = std::ranges::any_of(read_settings(root, own).keys, [&](const SettingsFile::Key& other) {
        return same_name(other.path, key.m_path) || is_below(other.path, key.m_path);
    });
    return found ? std::optional(key) : std::nullopt;
}

std::optional<SettingsKey> SettingsKey::Create(HKEY root, const std::wstring& path)
{
    if (std::optional<SettingsKey> key = Open(root, path))
        return key;
    SettingsKey key(root, cleaned(path));
    const bool made = change_file(root, [&](SettingsFile& file) { file.FindOrAdd(key.m_path); });
    return made ? std::optional(key) : std::nullopt;
}

std::optional<std::wstring> SettingsKey::ReadText(const std::wstring& name) const
{
    return read_value<std::wstring>(m_root, m_path, name);
}

std::optional<uint32_t> SettingsKey::ReadNumber(const std::wstring& name) const
{
    return read_value<uint32_t>(m_root, m_path, name);
}

std::optional<std::vector<uint8_t>> SettingsKey::ReadBytes(const std::wstring& name) const
{
    return read_value<std::vector<uint8_t>>(m_root, m_path, name);
}

bool SettingsKey::WriteText(const std::wstring& name, const std::wstring& text)
{
    return write_value(m_root, m_path, name, text);
}

bool SettingsKey::WriteNumber(const std::wstring& name, uint32_t number)
{
    return write_value(m_root, m_path, name, number);
}

bool SettingsKey::WriteBytes(const std::wstring& name, std::span<const uint8_t> bytes)
{
    return write_value(m_root, m_path, name, std::vector<uint8_t>(bytes.begin(), bytes.end()));
}

std::vector<std::wstring> SettingsKey::ValueNames() const
{
    std::vector<std::wstring> names;
    SettingsFile own;
    if (const SettingsFile::Key* key = read_settings(m_root, own).Find(m_path))
        for (const SettingsFile::NamedValue& value : key->values)
            names.push_back(value.name);
    return names;
}

std::vector<std::wstring> SettingsKey::SubkeyNames() const
{
    std::vector<std::wstring> names;
    SettingsFile own;
    for (const SettingsFile::Key& key : read_settings(m_root, own).keys) {
        if (!is_below(key.path, m_path))
            continue;
        const std::wstring rest = key.path.substr(m_path.size() + 1);
        const std::wstring name = rest.substr(0, rest.find(L'\\'));
        if (std::ranges::none_of(names, [&](const std::wstring& other) { return same_name(other, name); }))
            names.push_back(name);
    }
    return names;
}

bool SettingsKey::RemoveValue(const std::wstring& name)
{
    bool found = false;
    const bool written = change_file(m_root, [&](SettingsFile& file) {
        for (SettingsFile::Key& key : file.keys)
            if (same_name(key.path, m_path))
                found = std::erase_if(key.values, [&](const auto& value) { return same_name(value.name, name); }) > 0;
    });
    return found && written;
}

bool SettingsKey::RemoveTree(const std::wstring& subkey)
{
    const std::wstring path = cleaned(m_path + L"\\" + subkey);
    if (path.size() <= m_path.size())
        return false;
    bool found = false;
    const bool written = change_file(m_root, [&](SettingsFile& file) {
        found = std::erase_if(file.keys, [&](const SettingsFile::Key& key) {
                    return same_name(key.path, path) || is_below(key.path, path);
                }) > 0;
    });
    return found && written;
}
