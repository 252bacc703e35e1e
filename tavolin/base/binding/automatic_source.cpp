#include "tavolin/base/binding/automatic_source.h"

#include "tavolin/base/binding/declared_names.h"
#include "tavolin/base/binding/source_registry.h"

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

std::string delimited_value(const std::string& text, std::string_view key, char end)
{
    const size_t found = text.find(key);
    if (found == text.npos)
        return {};
    const size_t start = found + key.size();
    const size_t stop = text.find(end, start);
    if (stop == text.npos)
        return {};
    const std::string value = text.substr(start, stop - start);
    const size_t first = value.find_first_not_of(' ');
    return first == value.npos ? std::string() : value.substr(first, value.find_last_not_of(' ') + 1 - first);
}

Fixed fixed_from_text(const std::wstring& text)
{
    return Fixed(ConversionPolicy<float>::FromText(text) * 65536 + 0.5);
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
    const std::string sourceName = delimited_value(name, ">", '=');
    if (sourceName.empty())
        return nullptr;
    if (IDataSource* source = DataSourceRegistry::Instance().Find(sourceName))
        return source;
    const std::string type = delimited_value(name, "<", '>');
    const std::wstring text = mb_to_w(delimited_value(name, "=", ';'));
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
