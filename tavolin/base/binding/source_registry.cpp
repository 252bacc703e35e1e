#include "tavolin/base/binding/source_registry.h"

#include "tavolin/base/binding/automatic_source.h"
#include "tavolin/base/binding/preference_file.h"
#include "tavolin/upcalls/interface_proxies.h"

namespace DataBinding
{

// Never destroyed: sources and listeners that end at exit still take leave of it.
DataSourceRegistry& DataSourceRegistry::Instance()
{
    static DataSourceRegistry* const registry = new DataSourceRegistry;
    return *registry;
}

void DataSourceRegistry::Register(INamedDataSource* source)
{
    if (m_closed)
        return;
    const std::string& name = source->GetName();
    if (!name.empty()) {
        m_sources[name] = source;
        for (auto waiting = m_pending.find(name); waiting != m_pending.end(); waiting = m_pending.find(name)) {
            IDataListener* listener = waiting->second;
            Withdraw(listener);
            source->AddListener(listener, true);
        }
    }
    if (m_loaded)
        source->Load();
}

void DataSourceRegistry::Unregister(INamedDataSource* source)
{
    const auto entry = m_sources.find(source->GetName());
    if (entry != m_sources.end() && entry->second == source)
        m_sources.erase(entry);
}

IDataSource* DataSourceRegistry::Find(const std::string& name)
{
    if (const auto entry = m_sources.find(name); entry != m_sources.end())
        return entry->second;
    if (m_closed)
        return nullptr;
    IDataSource* declared = find_automatic_source(name);
    return declared ? declared : find_proxy_source(name);
}

IDataSource* DataSourceRegistry::Find(const std::wstring& name)
{
    return Find(w_to_mb(name));
}

void DataSourceRegistry::SetPending(const std::string& name, IDataListener* listener)
{
    if (m_closed || m_sources.contains(name))
        return;
    Withdraw(listener);
    m_pending.emplace(name, listener);
    listener->m_pending = true;
}

void DataSourceRegistry::Withdraw(IDataListener* listener)
{
    std::erase_if(m_pending, [=](const auto& entry) { return entry.second == listener; });
    listener->m_pending = false;
}

// A source that loads may make or end others.
void DataSourceRegistry::ForEachSource(void (INamedDataSource::*operation)())
{
    std::string last;
    for (auto next = m_sources.begin(); next != m_sources.end(); next = m_sources.upper_bound(last)) {
        last = next->first;
        (next->second->*operation)();
    }
}

void DataSourceRegistry::LoadAll()
{
    ForEachSource(&INamedDataSource::Load);
    m_loaded = true;
}

void DataSourceRegistry::WriteAll() const
{
    for (const auto& [name, source] : m_sources)
        source->Write();
}

void DataSourceRegistry::ReloadAll()
{
    ForEachSource(&INamedDataSource::Reload);
}

void DataSourceRegistry::StoreAllAndDestroy()
{
    while (!m_sources.empty()) {
        const auto first = m_sources.begin();
        INamedDataSource* source = first->second;
        m_sources.erase(first);
        source->Store();
    }
    while (!m_pending.empty())
        Withdraw(m_pending.begin()->second);
    DataSourceSerializer::DestroyAll();
    m_closed = true;
}

std::vector<GeneralInitializer*>& general_initializers()
{
    static std::vector<GeneralInitializer*> initializers;
    return initializers;
}

void run_general_initializers()
{
    for (GeneralInitializer* initializer : general_initializers())
        initializer->Run();
}

} // namespace DataBinding
