#pragma once

#include "tavolin/base/binding/data_source.h"

#include <map>
#include <string>

namespace DataBinding
{

// The named sources of the program, and their way to the preferences.
class DataSourceRegistry
{
public:
    static DataSourceRegistry& Instance();

    // A later source of the same name takes the place of the first.
    void Register(INamedDataSource* source);
    void Unregister(INamedDataSource* source);

    // Null when nobody has the name. A name may also declare its source; see automatic_source.h and
    // upcalls/interface_proxies.h. Throws BadConversion
    // when such a name holds a default that is no value.
    IDataSource* Find(const std::string& name);
    IDataSource* Find(const std::wstring& name);

    // Leaves a listener for a source that does not exist yet, and takes it back.
    void SetPending(const std::string& name, IDataListener* listener);
    void Withdraw(IDataListener* listener);

    // Once at start, before the layouts are read. Sources made later load their values by themselves.
    void LoadAll();

    // Another preference file takes over between the two.
    void WriteAll() const;
    void ReloadAll();

    // Once at quit. Afterwards the registry knows nobody and takes nobody in.
    void StoreAllAndDestroy();

private:
    void ForEachSource(void (INamedDataSource::*operation)());

    std::map<std::string, INamedDataSource*> m_sources;
    std::multimap<std::string, IDataListener*> m_pending;
    bool m_loaded = false;
    bool m_closed = false;
};

// The source of that name when it has values of type T; else null.
template <class T>
TypedDataSource<T>* find_source(const std::string& name)
{
    return dynamic_cast<TypedDataSource<T>*>(DataSourceRegistry::Instance().Find(name));
}

template <class T>
void set_source_value(const std::string& name, const T& value)
{
    if (TypedDataSource<T>* source = find_source<T>(name))
        source->SetValue(value);
}

// Work that waits until the interface exists.
class GeneralInitializer
{
public:
    virtual ~GeneralInitializer() = default;
    virtual void Run() = 0;
};

std::vector<GeneralInitializer*>& general_initializers();
void run_general_initializers();

} // namespace DataBinding
