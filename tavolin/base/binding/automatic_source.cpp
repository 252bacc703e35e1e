#include "tavolin/base/binding/automatic_source.h"

#include "bristlon/shared/fixed_math.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/texts/delimited_values.h"

#include <set>

namespace DataBinding
{
namespace
{

std::set<IDataSource*>& live_sources()
{
    static auto* const sources = new std::set<IDataSource*>; // some end at exit
    return *sources;
}

template <class T>
IDataSource* make_source(const std::string& name, const std::wstring& text)
{
    return new AutomaticDataSource<T>(name, ConversionPolicy<T>::FromText(text));
}

IDataSource* make_fixed_source(const std::string& name, const std::wstring& text)
{
    return new AutomaticDataSource<Fixed>(name, fixed_from_text(text));
}

} // namespace

Fixed fixed_from_text(const std::wstring& text)
{
    return to_fixed(ConversionPolicy<float>::FromText(text));
}

void remember_automatic_source(IDataSource* source)
{
    live_sources().insert(source);
}

void forget_automatic_source(IDataSource* source)
{
    live_sources().erase(source);
}

IDataSource* find_automatic_source(const std::string& name)
{
    if (name.find("automatic") == name.npos)
        return nullptr;
    const std::string sourceName = extract_delimited_value(name, ">", '=');
    if (sourceName.empty())
        return nullptr;
    if (IDataSource* source = DataSourceRegistry::Instance().Find(sourceName))
        return source;
    const std::string type = extract_delimited_value(name, "<", '>');
    const std::wstring text = mb_to_w(extract_delimited_value(name, "=", ';'));
    if (text.empty())
        return nullptr;

    constexpr std::pair<std::string_view, IDataSource* (*)(const std::string& name, const std::wstring& text)>
        kTypes[] = {
            {"bool", make_source<bool>},
            {"long", make_source<int32_t>},
            {"float", make_source<float>},
            {"Fixed", make_fixed_source},
        };
    for (const auto& [typeName, make] : kTypes)
        if (type == typeName)
            return make(sourceName, text);
    return nullptr;
}

void destroy_automatic_sources()
{
    while (!live_sources().empty())
        delete *live_sources().begin();
}

} // namespace DataBinding
