#include "tavolin/base/texts/string_table.h"

#include "nxcore/strings/wide_string.h"
#include "tavolin/base/content/app_services.h"
#include "tavolin/base/content/resource_folders.h"
#include "tavolin/base/texts/xml_tree.h"

#include <memory>

namespace
{

std::unique_ptr<StringTable>& main_table()
{
    static std::unique_ptr<StringTable> table;
    return table;
}

std::wstring attribute(const XmlAttributes& attributes, const char* name)
{
    const auto found = attributes.find(name);
    return found == attributes.end() ? std::wstring() : utf8_to_w(found->second);
}

void replace_product_names(std::wstring& text)
{
    const AppServices& services = AppServices::Instance();
    const std::pair<std::wstring_view, std::wstring> placeholders[] = {
        {L"{ShortProductName}", services.GetShortProductName()},
        {L"{SimpleProductName}", services.GetSimpleProductName()},
        {L"{FullProductName}", services.GetFullProductName()},
        {L"{CopyrightYear}", services.GetProductYear()},
    };
    for (const auto& [placeholder, value] : placeholders) {
        const size_t at = text.find(placeholder);
        if (at != text.npos)
            text.replace(at, placeholder.size(), value);
    }
}

} // namespace

StringTable& StringTable::Instance()
{
    std::unique_ptr<StringTable>& table = main_table();
    if (!table) {
        table = std::make_unique<StringTable>(); // known before it is full: finding the files may ask for texts
        table->LoadResourceFile(L"NTS_StringData.xml", false);
        table->LoadResourceFile(L"DauberyStrings.xml", false);
        table->LoadResourceFile(L"BrandedStrings.xml", true);
        table->LoadResourceFile(L"StringData.xml", false);
    }
    return *table;
}

void StringTable::Release()
{
    main_table().reset();
}

bool StringTable::LoadResourceFile(const std::wstring& name, bool replace_placeholders)
{
    TNxStringUTF8 path;
    return find_resource_folder(name, path) && LoadFile(path, replace_placeholders);
}

bool StringTable::LoadFile(const std::wstring& path, bool replace_placeholders)
{
    std::map<std::wstring, Entry>* category = nullptr;
    int32_t index = 0;
    XmlHandlers handlers;
    handlers.elementStart = [&](const std::string& name, const XmlAttributes& attributes) {
        const std::wstring key = attribute(attributes, "key");
        if (key.empty())
            return;
        if (name == "category") {
            category = &m_categories[key];
            index = 0;
        } else if (name == "string" && category && attributes.contains("value")) {
            const std::wstring system = attribute(attributes, "os");
            if (!system.empty() && system != L"win")
                return;
            std::wstring text = attribute(attributes, "value");
            if (replace_placeholders)
                replace_product_names(text);
            (*category)[key] = {index++, text};
        }
    };
    return XmlTreeReader::ParseFile(path, XmlEncoding::Utf8, handlers);
}

std::wstring StringTable::Lookup(const std::wstring& category, const std::wstring& key) const
{
    const auto texts = m_categories.find(category);
    if (texts != m_categories.end()) {
        const auto entry = texts->second.find(key);
        if (entry != texts->second.end())
            return entry->second.text;
    }
    return L'~' + key + L'~';
}

std::wstring StringTable::LookupPath(const std::wstring& path, wchar_t separator) const
{
    const size_t at = path.find(separator);
    return at == path.npos ? path : Lookup(path.substr(0, at), path.substr(at + 1));
}

bool StringTable::Contains(const std::wstring& category, const std::wstring& key) const
{
    const auto texts = m_categories.find(category);
    return texts != m_categories.end() && texts->second.contains(key);
}

int32_t StringTable::CategorySize(const std::wstring& category) const
{
    const auto texts = m_categories.find(category);
    return texts == m_categories.end() ? 0 : int32_t(texts->second.size());
}

std::wstring StringTable::KeyAt(const std::wstring& category, int32_t index) const
{
    const auto texts = m_categories.find(category);
    if (texts != m_categories.end())
        for (const auto& [key, entry] : texts->second)
            if (entry.index == index)
                return key;
    return {};
}

std::wstring StringTable::TextAt(const std::wstring& category, int32_t index) const
{
    const auto texts = m_categories.find(category);
    if (texts != m_categories.end())
        for (const auto& [key, entry] : texts->second)
            if (entry.index == index)
                return entry.text;
    return {};
}
