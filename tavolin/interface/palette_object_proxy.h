#pragma once

#include "tavolin/base/binding/automatic_source.h"
#include "tavolin/base/binding/events.h"
#include "tavolin/interface/object_registry.h"
#include "tavolin/interface/palette_object.h"
#include "tavolin/upcalls/interface_proxies.h"

#include <memory>
#include <string>

// Lets layouts bind to interface objects and menu commands that know nothing of named values.
namespace DataBinding
{

// An interface object whose value is that of a source. It runs its command when the value changes or it is clicked.
class PaletteObjectProxy final : public palette_obj, public IDataListener, public EventResponder
{
public:
    PaletteObjectProxy(IDataSource* bound, const std::string& responderName); // the source may be null
    ~PaletteObjectProxy() override;

    void SetCommandName(const std::string& command) { m_command = command; }
    void SetObjectId(int16_t id); // and registers the object

    int16_t ObjectId() const override { return m_object_id; }
    bool HasFixedValue() const override;
    bool HasShortValue() const override;
    bool HasStateValue() const override;
    bool HasTextValue() const override;
    Fixed GetFixedValue() const override;
    int16_t GetShortValue() const override;
    bool GetState() const override;
    void GetText(PascalBuffer text) const override;
    void SetValue(Fixed value) override;
    void SetShortValue(int16_t value) override;
    void SetState(bool on) override;
    void SetText(ConstPascal text) override;

    IDataSource* GetSource() override { return m_bound; }
    void OnDataChanged(IDataSource*) override;
    void OnClick(intptr_t, intptr_t) override { RunCommand(); }
    void OnDoubleClick(intptr_t, intptr_t) override; // of a tool

private:
    template <class T>
    TypedDataSource<T>* Bound() const
    {
        return dynamic_cast<TypedDataSource<T>*>(m_bound);
    }
    template <class T>
    void Take(const T& value);
    void RunCommand();

    IDataSource* const m_bound;
    bool m_told = false; // what the program tells is no wish of the painter's
    std::string m_command;
    int16_t m_object_id = kNoObjectId;
};

class IProxyDataSource
{
public:
    virtual ~IProxyDataSource() = default;
    virtual PaletteObjectProxy& GetProxy() = 0;
};

template <class T>
class ProxyDataSource final : public IProxyDataSource, public AutomaticDataSource<T>
{
public:
    ProxyDataSource(const std::string& name, const T& value)
        : AutomaticDataSource<T>(name, value), m_proxy(std::make_unique<PaletteObjectProxy>(this, ""))
    {
    }
    // The proxy listens to the source that it ends with.
    ~ProxyDataSource() override
    {
        this->EndNoMore();
        m_proxy.reset();
    }
    PaletteObjectProxy& GetProxy() override { return *m_proxy; }

private:
    std::unique_ptr<PaletteObjectProxy> m_proxy;
};

} // namespace DataBinding
