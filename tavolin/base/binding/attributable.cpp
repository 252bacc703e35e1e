#include "tavolin/base/binding/attributable.h"

#include "nxcore/strings/wide_string.h"
#include "tavolin/base/binding/value_conversion.h"

namespace DataBinding
{

void Attributable::ApplyAttributes(std::map<std::string, std::string>& values)
{
    for (const auto& [name, attribute] : m_attributes) {
        const std::string& value = values[name];
        if (value.empty())
            continue;
        try {
            attribute->SetFromText(mb_to_w(value));
        } catch (const BadConversion&) {
            OnBadAttribute(name, value);
        }
    }
}

void Attributable::DescribeAttributes(XmlElement& schema, std::map<std::string, std::string>* types) const
{
    for (const auto& [name, attribute] : m_attributes) {
        const IAttributeType& type = attribute->GetType();
        const std::string typeName = type.GetSchemaType();
        if (types && !type.IsSchemaBuiltIn() && !types->contains(typeName))
            types->emplace(typeName, type.GetDefinition());
        auto description = std::make_unique<XmlElement>("xs:attribute");
        description->attributes = {{"name", name}, {"type", typeName}};
        schema.AddChild(std::move(description));
    }
}

} // namespace DataBinding
