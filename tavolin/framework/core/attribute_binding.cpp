#include "tavolin/framework/core/attribute_binding.h"

#include "tavolin/base/texts/string_table.h"

namespace DataBinding
{

std::string data_source_name(const std::string& text)
{
    return Utility::field_text(text, "data-source:");
}

std::string data_source_name(const std::wstring& text)
{
    return w_to_mb(Utility::field_text(text, L"data-source:"));
}

template <>
std::wstring attribute_value_from_text(const std::wstring& text)
{
    return StringTable::Instance().LookupPath(text);
}

template <>
std::string AttributeType<bool>::GetSchemaType() const
{
    return "xs:boolean";
}

template <>
std::string AttributeType<int16_t>::GetSchemaType() const
{
    return "xs:string";
}

template <>
std::string AttributeType<int32_t>::GetSchemaType() const
{
    return "xs:long";
}

template <>
std::string AttributeType<float>::GetSchemaType() const
{
    return "xs:float";
}

template <>
std::string AttributeType<double>::GetSchemaType() const
{
    return "xs:double";
}

template <>
std::string AttributeType<std::string>::GetSchemaType() const
{
    return "xs:string";
}

template <>
std::string AttributeType<std::wstring>::GetSchemaType() const
{
    return "xs:string";
}

template <>
std::string AttributeType<Utility::UnitValue<int32_t>>::GetSchemaType() const
{
    return "Object.attributeType.UnitValueLong";
}

template <>
bool AttributeType<Utility::UnitValue<int32_t>>::IsSchemaBuiltIn() const
{
    return false;
}

template <>
std::string AttributeType<Utility::UnitValue<int32_t>>::GetDefinition() const
{
    std::string definition = "<xs:simpleType name=\"" + GetSchemaType() + "\"><xs:restriction base=\"xs:string\">";
    for (const char* unit : {"cm", "mm", "in", "u", "%w", "%h", ""})
        definition += std::string("<xs:pattern value=\"([0-9])*([ ])*") + unit + "\"/>";
    return definition + "</xs:restriction></xs:simpleType>";
}

Utility::UnitValue<int32_t> ConversionPolicy<Utility::UnitValue<int32_t>>::FromText(const std::wstring& text)
{
    Utility::UnitValue<int32_t> value;
    if (text.empty())
        value.Set(0);
    else
        value.SetFromText(text);
    return value;
}

} // namespace DataBinding
