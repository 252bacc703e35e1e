#include "tavolin/base/binding/data_source.h"

#include "tavolin/base/binding/source_registry.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace DataBinding
{

// Lies on the stack while listeners are told. A source that ends meanwhile marks all of its own.
struct IDataSource::Notification {
    explicit Notification(IDataSource& told) : source(told), outer(std::exchange(told.m_notification, this)) {}
    ~Notification()
    {
        if (!sourceEnded)
            source.m_notification = outer;
    }
    Notification(const Notification&) = delete;

    // Over a copy: listeners come and go while they are told.
    void Tell(const std::set<IDataListener*>& listeners)
    {
        const std::vector<IDataListener*> copy(listeners.begin(), listeners.end());
        for (IDataListener* listener : copy) {
            if (sourceEnded)
                return;
            if (listeners.contains(listener))
                listener->OnDataChanged(&source);
        }
    }

    IDataSource& source;
    Notification* const outer;
    bool sourceEnded = false;
};

IDataListener::~IDataListener()
{
    if (m_pending)
        DataSourceRegistry::Instance().Withdraw(this);
    while (!m_known_by.empty())
        (*m_known_by.begin())->Forget(this);
}

void IDataListener::VisitSource(ISourceVisitor* visitor)
{
    if (visitor)
        visitor->Add(GetSource());
}

IDataSource::~IDataSource()
{
    for (Notification* each = m_notification; each; each = each->outer)
        each->sourceEnded = true;
    DisconnectAll();
}

void IDataSource::Attach(std::set<IDataListener*>& set, IDataListener* listener, bool notifyNow)
{
    listener->SetSource(this);
    if (set.insert(listener).second)
        listener->m_known_by.insert(this);
    if (notifyNow)
        listener->OnDataChanged(this);
}

void IDataSource::Detach(std::set<IDataListener*>& set, IDataListener* listener)
{
    if (set.erase(listener))
        listener->m_known_by.erase(listener->m_known_by.find(this));
}

void IDataSource::AddListener(IDataListener* listener, bool notifyNow)
{
    Attach(m_listeners, listener, notifyNow);
}

void IDataSource::RemoveListener(IDataListener* listener)
{
    if (listener->GetSource() == this)
        listener->SetSource(nullptr);
    Detach(m_listeners, listener);
}

void IDataSource::Connect(IDataListener* listener, bool notifyNow)
{
    Attach(m_connections, listener, notifyNow);
}

void IDataSource::Forget(IDataListener* listener)
{
    Detach(m_listeners, listener);
    Detach(m_connections, listener);
}

void IDataSource::DisconnectAll()
{
    for (std::set<IDataListener*>* set : {&m_listeners, &m_connections}) {
        while (!set->empty()) {
            IDataListener* listener = *set->begin();
            Detach(*set, listener);
            if (listener->GetSource() == this)
                listener->SetSource(nullptr);
        }
    }
}

void IDataSource::NotifyChanged()
{
    bool ended = false;
    {
        Notification notification(*this);
        notification.Tell(m_listeners);
        if (!notification.sourceEnded)
            notification.Tell(m_connections);
        ended = notification.sourceEnded;
    }
    if (!ended && !IsNotifying())
        NotificationEnded();
}

void register_source(INamedDataSource* source)
{
    DataSourceRegistry::Instance().Register(source);
}

void unregister_source(INamedDataSource* source)
{
    DataSourceRegistry::Instance().Unregister(source);
}

} // namespace DataBinding
