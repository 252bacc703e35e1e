#pragma once

#include "tavolin/base/binding/attributable.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/binding/value_conversion.h"
#include "tavolin/framework/core/unit_value.h"

#include <functional>
#include <memory>
#include <string>

// The values that layouts give to elements. A value is written out, or it is that of a named source of the program
// ("data-source: NAME;"): then the element shows each change, and what it stores reaches everybody else. A source that
// doesn't exist yet is waited for.
namespace DataBinding
{

// Lengths are read, never written.
template <>
struct ConversionPolicy<Utility::UnitValue<int32_t>> {
    static std::wstring ToText(const Utility::UnitValue<int32_t>&) { return {}; }
    static Utility::UnitValue<int32_t> FromText(const std::wstring& text);
};

template <>
struct ConversionPolicy<Utility::Size> {
    static std::wstring ToText(const Utility::Size& value) { return value.ToText(); }
    static Utility::Size FromText(const std::wstring& text) { return Utility::Size::FromText(text); }
};

template <>
struct ConversionPolicy<Utility::TextAlignment> {
    static std::wstring ToText(const Utility::TextAlignment& value) { return value.ToText(); }
    static Utility::TextAlignment FromText(const std::wstring& text) { return Utility::TextAlignment::FromText(text); }
};

// The name behind "data-source:"; empty when there is none.
std::string data_source_name(const std::string& text);
std::string data_source_name(const std::wstring& text);

// How an attribute reads a text that is written out. Throws BadConversion.
template <class T>
T attribute_value_from_text(const std::wstring& text)
{
    return ConversionPolicy<T>::FromText(text);
}
template <>
std::wstring attribute_value_from_text(const std::wstring& text); // "category|key" is a text of the string table

template <class T>
class AttributeType : public IAttributeType
{
public:
    std::string GetSchemaType() const override;
    bool IsSchemaBuiltIn() const override { return true; }
    std::string GetDefinition() const override { return {}; }
};
template <>
std::string AttributeType<bool>::GetSchemaType() const;
template <>
std::string AttributeType<int16_t>::GetSchemaType() const;
template <>
std::string AttributeType<int32_t>::GetSchemaType() const;
template <>
std::string AttributeType<float>::GetSchemaType() const;
template <>
std::string AttributeType<double>::GetSchemaType() const;
template <>
std::string AttributeType<std::string>::GetSchemaType() const;
template <>
std::string AttributeType<std::wstring>::GetSchemaType() const;
template <>
std::string AttributeType<Utility::UnitValue<int32_t>>::GetSchemaType() const;
template <>
bool AttributeType<Utility::UnitValue<int32_t>>::IsSchemaBuiltIn() const;
template <>
std::string AttributeType<Utility::UnitValue<int32_t>>::GetDefinition() const;

// Follows one named source and says when its value changes, at first at once. Lets go by itself.
template <class T>
class SourceBinding : private IDataListener
{
public:
    using Changed = std::function<void(IDataSource* source)>;

    // Names may stand alone or behind "data-source:". False while nobody has the name.
    bool Bind(const std::string& spec, Changed changed = {}, bool notifyNow = true);
    void Unbind();

    bool IsBound() const { return m_typed != nullptr; }
    const std::string& GetName() const { return m_name; }
    TypedDataSource<T>* GetTypedSource() const { return m_typed; } // null: none, or one of another type
    T GetValue() const { return m_typed ? m_typed->GetValue() : T(); }
    void SetValue(const T& value)
    {
        if (m_typed)
            m_typed->SetValue(value);
    }

private:
    void SetSource(IDataSource* source) override;
    void OnDataChanged(IDataSource* source) override;

    TypedDataSource<T>* m_typed = nullptr;
    std::string m_name;
    Changed m_changed;
};

// Copies the value of a source into a member, then tells.
template <class T, class Owner>
class AttributeBinding
{
public:
    using Handler = void (Owner::*)(IDataSource* source);

    bool Bind(const std::string& spec, T* target, Owner* owner, Handler handler)
    {
        return m_binding.Bind(spec, [this, target, owner, handler](IDataSource* source) {
            if (target && m_binding.IsBound())
                *target = m_binding.GetValue();
            if (owner && handler)
                (owner->*handler)(source);
        });
    }
    TypedDataSource<T>* GetTypedSource() const { return m_binding.GetTypedSource(); }
    const std::string& GetName() const { return m_binding.GetName(); }

private:
    SourceBinding<T> m_binding;
};

// A registered attribute of an element. It has a value of its own until a layout binds it. Without a source, because
// nobody has the name or its values are of another type, it reads as T() and takes nothing.
template <class T>
class Attribute : public IAttribute
{
public:
    using Changed = std::function<void(IDataSource* source)>;

    Attribute(Attributable& element, const std::string& name, const T& value, Changed changed = {})
        : m_changed(std::move(changed)),
          m_own(std::make_unique<DataSource<T>>("", value)),
          m_listener(std::make_unique<Listener>(*this))
    {
        element.DeclareAttribute(name, this);
        m_own->AddListener(m_listener.get(), false);
    }

    T GetValue() const { return m_own ? m_own->GetValue() : m_binding.GetValue(); }
    void SetValue(const T& value)
    {
        if (m_own)
            m_own->SetValue(value);
        else
            m_binding.SetValue(value);
    }
    bool IsShared() const { return !m_own; } // bound to a source of the program
    TypedDataSource<T>* GetTypedSource() const { return m_own ? m_own.get() : m_binding.GetTypedSource(); }

    void SetFromText(const std::wstring& text) override;
    const IAttributeType& GetType() const override { return m_type; }

private:
    struct Listener : IDataListener {
        explicit Listener(Attribute& attribute) : attribute(attribute) {}
        void OnDataChanged(IDataSource* source) override
        {
            if (attribute.m_changed)
                attribute.m_changed(source);
        }
        Attribute& attribute;
    };

    const Changed m_changed;
    std::unique_ptr<DataSource<T>> m_own;
    std::unique_ptr<Listener> m_listener; // of the own source
    SourceBinding<T> m_binding;
    AttributeType<T> m_type;
};

template <class T>
bool SourceBinding<T>::Bind(const std::string& spec, Changed changed, bool notifyNow)
{
    Unbind();
    const std::string named = data_source_name(spec);
    m_name = named.empty() ? spec : named;
    m_changed = std::move(changed);
    if (m_name.empty())
        return false;
    DataSourceRegistry& registry = DataSourceRegistry::Instance();
    if (IDataSource* source = registry.Find(m_name)) {
        source->AddListener(this, notifyNow);
        return true;
    }
    registry.SetPending(m_name, this);
    return false;
}

template <class T>
void SourceBinding<T>::Unbind()
{
    m_changed = {};
    DataSourceRegistry::Instance().Withdraw(this);
    if (IDataSource* source = GetSource())
        source->RemoveListener(this);
    m_name.clear();
}

template <class T>
void SourceBinding<T>::SetSource(IDataSource* source)
{
    IDataListener::SetSource(source);
    m_typed = dynamic_cast<TypedDataSource<T>*>(source);
}

template <class T>
void SourceBinding<T>::OnDataChanged(IDataSource* source)
{
    if (const Changed changed = m_changed) // may bind anew
        changed(source);
}

template <class T>
void Attribute<T>::SetFromText(const std::wstring& text)
{
    if (text.find(L"data-source:") != text.npos) {
        m_own.reset();
        m_binding.Bind(data_source_name(text), m_changed, false);
    } else if (text.find(L"proxy-dispatcher:") == text.npos) {
        SetValue(attribute_value_from_text<T>(text));
    }
}

} // namespace DataBinding
