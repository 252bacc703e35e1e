#pragma once

#include "tavolin/base/binding/data_formatters.h"
#include "tavolin/framework/core/attribute_binding.h"

#include <functional>
#include <map>
#include <memory>
#include <string>

// How an element shows and reads its value: by "format" ("percent", "log", "float", "degrees", "path", "preset", else
// as a text), or with the formatter that a source of the program holds ("format-source"). Its own formatter has the
// limits "min" and "max", the "step" and the "precision" of the layout; without limits a number may have any value.
namespace Framework
{

class FormatterObject
{
public:
    void LoadFormatAttributes(const std::map<std::string, std::string>& attributes);

    // `changed` runs whenever another formatter holds, at first at once.
    void BindFormatter(std::function<void()> changed);
    void SetFormatSource(const std::string& name);

    // Without a formatter a value reads as an empty text, and what is typed changes nothing.
    std::wstring Format(IDataSource& source, const IFormatHost* host = nullptr) const;
    void Parse(const std::wstring& text, IDataSource& source) const;

    IDataFormatter* GetFormatter() const;
    MaskedEditDataFormatter* GetNumberFormatter() const; // null: it is not for numbers

private:
    std::unique_ptr<IDataFormatter> m_own;
    std::string m_source_name;
    DataBinding::SourceBinding<IDataFormatter*> m_source;
    std::function<void()> m_changed;
};

} // namespace Framework
