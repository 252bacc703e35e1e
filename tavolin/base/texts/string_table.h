#pragma once

#include <cstdint>
#include <map>
#include <string>

// The program's texts, by category and key. Later files replace what earlier ones say.
class StringTable
{
public:
    static StringTable& Instance(); // reads the program's string files when it is first asked for
    static void Release();

    // A missing text gives its key between two "~".
    std::wstring Lookup(const std::wstring& category, const std::wstring& key) const;
    std::wstring LookupPath(const std::wstring& path, wchar_t separator = L'|') const; // category, separator, key
    bool Contains(const std::wstring& category, const std::wstring& key) const;

    // Walking a category; the index is the place in its file.
    int32_t CategorySize(const std::wstring& category) const;
    std::wstring KeyAt(const std::wstring& category, int32_t index) const;
    std::wstring TextAt(const std::wstring& category, int32_t index) const;

    // Adds a string file: by its path, or by a name that is looked up in the folders of the interface's language.
    // Placeholders such as "{ShortProductName}" are only replaced, once each, when that is asked for.
    bool LoadFile(const std::wstring& path, bool replace_placeholders);
    bool LoadResourceFile(const std::wstring& name, bool replace_placeholders);

private:
    struct Entry {
        int32_t index = 0;
        std::wstring text;
    };
    std::map<std::wstring, std::map<std::wstring, Entry>> m_categories;
};
