#pragma once

#include "tavolin/base/binding/preference_values.h"

#include <functional>
#include <set>
#include <string>
#include <type_traits>
#include <vector>

// Named values that the interface binds to. A source holds one value and tells its listeners when it changes; a named
// source is found by its name (source_registry.h), and a persistent one keeps its value in the user's preferences.
// All of it runs on the UI thread, and listeners are told at once, on the caller's stack.
namespace DataBinding
{

class IDataSource;

// Receives the source that a listener watches.
class ISourceVisitor
{
public:
    virtual ~ISourceVisitor() = default;
    virtual void Add(IDataSource* source) = 0;
};

// Watches a source. A listener that ends leaves every source that still knows it.
class IDataListener
{
public:
    IDataListener() = default;
    virtual ~IDataListener();
    IDataListener(const IDataListener&) = delete;
    IDataListener& operator=(const IDataListener&) = delete;

    void VisitSource(ISourceVisitor* visitor);
    virtual IDataSource* GetSource() { return m_source; } // null when detached
    virtual void SetSource(IDataSource* source) { m_source = source; }
    virtual void OnDataChanged(IDataSource* source) = 0;

private:
    friend class IDataSource;
    friend class DataSourceRegistry;

    IDataSource* m_source = nullptr;
    std::multiset<IDataSource*> m_known_by;
    bool m_pending = false; // waits in the registry
};

class IDataSource
{
public:
    IDataSource() = default;
    virtual ~IDataSource();
    IDataSource(const IDataSource&) = delete;
    IDataSource& operator=(const IDataSource&) = delete;

    // With `notifyNow` the listener is told of the current value at once. A listener that changes from one source to
    // another has to be removed from the old one.
    virtual void AddListener(IDataListener* listener, bool notifyNow);
    virtual void RemoveListener(IDataListener* listener);

    // A second set of listeners, told after the first, that only DisconnectAll or their own end removes.
    void Connect(IDataListener* listener, bool notifyNow);
    void DisconnectAll();

    // In ascending order of their addresses. Listeners may come and go meanwhile, and the source may end.
    void NotifyChanged();

protected:
    virtual void Forget(IDataListener* listener); // it ends
    bool IsNotifying() const { return m_notification != nullptr; }
    virtual void NotificationEnded() {} // may delete the source

private:
    friend class IDataListener;
    struct Notification;

    void Attach(std::set<IDataListener*>& set, IDataListener* listener, bool notifyNow);
    void Detach(std::set<IDataListener*>& set, IDataListener* listener);

    std::set<IDataListener*> m_listeners;
    std::set<IDataListener*> m_connections;
    Notification* m_notification = nullptr;
};

template <class T>
class TypedDataSource : public virtual IDataSource
{
public:
    const T& GetValue() const { return m_value; }

    // An equal value changes nothing and tells nobody.
    virtual TypedDataSource& SetValue(const T& value)
    {
        if (!(m_value == value)) {
            m_value = value;
            NotifyChanged();
        }
        return *this;
    }
    TypedDataSource& AssignFrom(const TypedDataSource& other) { return SetValue(other.m_value); }

protected:
    explicit TypedDataSource(const T& value) : m_value(value) {}

    T m_value;
};

class INamedDataSource : public virtual IDataSource
{
public:
    virtual const std::string& GetName() const = 0;
    virtual void Load() = 0;
    virtual void Store() = 0;

    // Another preference file takes over: the value goes into the old one, and comes from the new one.
    virtual void Write() const = 0;
    virtual void Reload() = 0;
};

class IDataSourceSerializable : public INamedDataSource
{
public:
    virtual void GetText(std::wstring& out) const = 0;
    virtual void SetText(const std::wstring& text) = 0; // throws BadConversion and changes nothing

    // What gives the source its present value back, which a text might cut short.
    virtual std::function<void()> KeepValue() = 0;
};

void register_source(INamedDataSource* source);
void unregister_source(INamedDataSource* source);

// Named, and registered by its constructor unless the name is empty.
template <class T>
class DataSource : public IDataSourceSerializable, public TypedDataSource<T>
{
public:
    DataSource(const std::string& name, const T& value, bool persistent = false)
        : TypedDataSource<T>(value), m_name(name), m_persistent(persistent), m_first(value)
    {
        if (!m_name.empty())
            register_source(this);
    }
    ~DataSource() override
    {
        if (!m_stored)
            DataSource::Store();
    }

    const std::string& GetName() const override { return m_name; }

    // The stored value, when there is one.
    void Load() override
    {
        T value = this->m_value;
        if (m_persistent && read_preference(m_name, value))
            this->SetValue(value);
    }

    // Writes the value and takes leave: the source is no longer found and has no listeners.
    void Store() override
    {
        if (!m_name.empty())
            unregister_source(this);
        this->DisconnectAll();
        DataSource::Write();
        m_stored = true;
    }

    void Write() const override
    {
        if (m_persistent)
            write_preference(m_name, this->m_value);
    }

    void Reload() override
    {
        T value = m_first;
        if (m_persistent) {
            read_preference(m_name, value);
            this->SetValue(value);
        }
    }

    void GetText(std::wstring& out) const override { out = ConversionPolicy<T>::ToText(this->m_value); }
    void SetText(const std::wstring& text) override { this->SetValue(ConversionPolicy<T>::FromText(text)); }
    std::function<void()> KeepValue() override
    {
        return [this, value = this->m_value] { this->SetValue(value); };
    }

private:
    const std::string m_name;
    const bool m_persistent;
    const T m_first; // without a stored one
    bool m_stored = false;
};

// Tells a member function of its owner.
template <class Owner>
class ReflectBinding : public IDataListener
{
public:
    using Handler = void (Owner::*)(IDataSource* source);

    ReflectBinding() = default;
    ReflectBinding(Owner* owner, Handler handler) : m_owner(owner), m_handler(handler) {}
    void OnDataChanged(IDataSource* source) override
    {
        if (m_owner && m_handler)
            (m_owner->*m_handler)(source);
    }

private:
    Owner* m_owner = nullptr;
    Handler m_handler = nullptr;
};

} // namespace DataBinding
