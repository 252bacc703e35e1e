#pragma once

#include "nxcore/strings/wide_string.h"
#include "tavolin/base/binding/data_source.h"

#include <memory>
#include <string>

namespace DataBinding
{

// A text that the painter's preferences keep: the libraries that were opened last, the folder for paging. From the
// first time that somebody asks for it, it is a source named "Daubery/Preferences/" and its own name.
class StringPreference
{
public:
    StringPreference(std::string name, std::wstring usual) : m_name(std::move(name)), m_usual(std::move(usual)) {}

    DataSource<TNxStringUTF8>& GetDataSource();
    std::wstring Get() { return GetDataSource().GetValue(); }
    void Set(const std::wstring& text) { GetDataSource().SetValue(text); }
    bool FileExists(); // false for an empty text

    void Release() { m_source.reset(); }

private:
    const std::string m_name;
    const std::wstring m_usual; // until the painter chooses
    std::unique_ptr<DataSource<TNxStringUTF8>> m_source;
};

// By its name; always the same object. Names of content (contents_manager.h) are the usual texts of those that name a
// library; all others are empty.
StringPreference& string_preference(const std::string& name);

void release_string_preferences(); // at the end, before the sources are stored

} // namespace DataBinding
