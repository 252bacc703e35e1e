#pragma once

#include "tavolin/base/texts/xml_tree.h"

#include <map>
#include <string>

namespace DataBinding
{

class IAttributeType
{
public:
    virtual ~IAttributeType() = default;
    virtual std::string GetSchemaType() const = 0; // such as "xs:boolean"
    virtual bool IsSchemaBuiltIn() const = 0;
    virtual std::string GetDefinition() const = 0; // of a type that is not built in
};

class IAttribute
{
public:
    virtual ~IAttribute() = default;
    virtual void SetFromText(const std::wstring& text) = 0;
    virtual const IAttributeType& GetType() const = 0;
};

// The attributes of an element of the interface: its layout sets them, and a schema describes them.
class Attributable
{
public:
    virtual ~Attributable() = default;

    // The attribute belongs to the element. A second one of the same name takes its place.
    void DeclareAttribute(const std::string& name, IAttribute* attribute) { m_attributes[name] = attribute; }

    // Attributes without a value, or with one that doesn't read, stay as they are; missing ones get an empty entry in
    // `values`.
    void ApplyAttributes(std::map<std::string, std::string>& values);

    // Appends one "xs:attribute" each. `types` receives the definitions of types that are not built in, once.
    void DescribeAttributes(XmlElement& schema, std::map<std::string, std::string>* types) const;

protected:
    virtual void OnBadAttribute(const std::string& /*name*/, const std::string& /*value*/) {}

private:
    std::map<std::string, IAttribute*> m_attributes;
};

} // namespace DataBinding
