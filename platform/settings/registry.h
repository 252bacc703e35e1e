#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

// Named values in a tree of keys: the user's own in a file of their settings folder, those of the
// machine in a system file that is only read. Names are data, never file paths, and ignore case;
// "\" separates the keys of a path. Every call reads the file, which is small, so that several
// keys and several programs see the same.

enum HKEY { HKEY_CURRENT_USER, HKEY_LOCAL_MACHINE };

class SettingsKey
{
public:
    static std::optional<SettingsKey> Open(HKEY root, const std::wstring& path); // nothing when it is missing
    static std::optional<SettingsKey> Create(HKEY root, const std::wstring& path);

    // A value of another type reads as missing.
    std::optional<std::wstring> ReadText(const std::wstring& name) const;
    std::optional<uint32_t> ReadNumber(const std::wstring& name) const;
    std::optional<std::vector<uint8_t>> ReadBytes(const std::wstring& name) const;

    // False when the value could not be kept on disk. Every change is written at once.
    bool WriteText(const std::wstring& name, const std::wstring& text);
    bool WriteNumber(const std::wstring& name, uint32_t number);
    bool WriteBytes(const std::wstring& name, std::span<const uint8_t> bytes);

    std::vector<std::wstring> ValueNames() const;
    std::vector<std::wstring> SubkeyNames() const;
    bool RemoveValue(const std::wstring& name);
    bool RemoveTree(const std::wstring& subkey);

private:
    SettingsKey(HKEY root, std::wstring path) : m_root(root), m_path(std::move(path)) {}

    HKEY m_root;
    std::wstring m_path;
};
