#include "tavolin/base/content/application_defaults.h"

#include "nxcore/strings/wide_string.h"
#include "tavolin/base/content/resource_folders.h"
#include "tavolin/base/texts/xml_tree.h"

#include <locale>
#include <sstream>

namespace
{

template <class T>
T read_value(const std::map<std::string, std::string>& values, const std::string& key, T fallback)
{
    const auto found = values.find(key);
    if (found == values.end())
        return fallback;
    std::istringstream text(found->second);
    text.imbue(std::locale::classic());
    T value;
    return text >> value ? value : fallback;
}

} // namespace

const ApplicationDefaults& ApplicationDefaults::Instance()
{
    static const ApplicationDefaults defaults;
    return defaults;
}

ApplicationDefaults::ApplicationDefaults()
{
    TNxStringUTF8 path;
    XmlTreeReader reader;
    if (!find_resource_folder(L"ApplicationDefaults.xml", path) || !reader.Load(path))
        return;
    for (const XmlElement* value : reader.Root()->ChildrenNamed("default"))
        m_values[value->Attribute("key")] = value->Attribute("value");
}

std::string ApplicationDefaults::GetString(const std::string& key, const std::string& fallback) const
{
    return read_value(m_values, key, fallback);
}

float ApplicationDefaults::GetFloat(const std::string& key, float fallback) const
{
    return read_value(m_values, key, fallback);
}

int ApplicationDefaults::GetInt(const std::string& key, int fallback) const
{
    return read_value(m_values, key, fallback);
}

float max_brush_radius()
{
    return ApplicationDefaults::Instance().GetFloat("max-brush-radius", 0);
}

float max_brush_radius_clamp()
{
    return ApplicationDefaults::Instance().GetFloat("max-brush-radius-clamp", 0);
}
