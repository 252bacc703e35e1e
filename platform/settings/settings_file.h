#pragma once

#include <cstdint>
#include <string>
#include <variant>
#include <vector>

// Keys and values as they stand in a settings file, one line each:
//
//   [Software\Maker\Program]
//   "Language"="EN"
//   "Visits"=number:12
//   "Place"=bytes:00ff12
struct SettingsFile {
    using Value = std::variant<std::wstring, uint32_t, std::vector<uint8_t>>;

    struct NamedValue {
        std::wstring name;
        Value value;
    };

    struct Key {
        std::wstring path;
        std::vector<NamedValue> values;

        const Value* Find(const std::wstring& name) const;
        void Set(const std::wstring& name, Value value);
    };

    std::vector<Key> keys;
    bool is_whole = true;

    // A line that cannot be read is left out, with a word on stderr. Writing keeps a file with such lines under a
    // second name.
    static SettingsFile Read(const std::string& path);
    bool Write(const std::string& path) const;

    const Key* Find(const std::wstring& path) const;
    Key& FindOrAdd(const std::wstring& path);
};

bool same_name(const std::wstring& a, const std::wstring& b); // case ignored
