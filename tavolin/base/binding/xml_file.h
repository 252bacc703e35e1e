#pragma once

#include "tavolin/base/binding/value_conversion.h"

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace DataBinding
{

// An XML file in memory whose values are read by XPath and written by paths of elements, such as
// "/presets/preset[@name='A']/size" or "/presets/@version". Steps of a written path that are missing are made.
class XmlFile
{
public:
    explicit XmlFile(const std::wstring& path); // an empty document when it cannot be read
    ~XmlFile();
    XmlFile(const XmlFile&) = delete;
    XmlFile& operator=(const XmlFile&) = delete;

    bool Save(const std::wstring& path) const; // beside the file, then a rename

    // Where relative paths begin.
    void SetBasePath(const std::wstring& path) { m_base_path = path; }

    bool NodeExists(const std::wstring& path) const;
    std::optional<std::wstring> GetText(const std::wstring& relativePath) const;
    std::optional<std::vector<std::wstring>> GetList(const std::wstring& relativePath) const;

    // Nothing when the path selects nothing or the text is no value of the type.
    template <class T>
    std::optional<T> Get(const std::wstring& relativePath) const
    {
        const std::optional<std::wstring> text = GetText(relativePath);
        try {
            return text ? std::optional<T>(ConversionPolicy<T>::FromText(*text)) : std::nullopt;
        } catch (const BadConversion&) {
            return std::nullopt;
        }
    }

    // False for a path that is not absolute or ends with "/".
    bool SetText(const std::wstring& path, const std::wstring& text);
    bool SetList(const std::wstring& path, const std::wstring& itemName, const std::vector<std::wstring>& items);

    template <class T>
    bool Set(const std::wstring& path, const T& value)
    {
        return SetText(path, ConversionPolicy<T>::ToText(value));
    }

private:
    struct Document;

    std::unique_ptr<Document> m_document;
    std::wstring m_base_path;
};

// With exactly one "/" between them.
std::wstring join_xml_path(const std::wstring& base, const std::wstring& relative);
bool xpath_selects_attribute(const std::wstring& path);

} // namespace DataBinding
