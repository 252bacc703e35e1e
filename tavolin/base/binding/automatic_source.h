#pragma once

#include "platform/toolbox/types.h"
#include "tavolin/base/binding/data_source.h"

#include <map>
#include <string>

// Layouts may declare values in the names that they bind to.
namespace DataBinding
{

// "automatic <TYPE> NAME = DEFAULT ;" makes a source with the first listener and ends it with the last. The type is
// bool, long, float or Fixed. Null for other names; throws BadConversion for a default that is no value.
IDataSource* find_automatic_source(const std::string& name);
void destroy_automatic_sources();

// A decimal number as sliders and interface objects have it, in 16.16.
Fixed fixed_from_text(const std::wstring& text);

// Of the automatic sources that live.
void remember_automatic_source(IDataSource* source);
void forget_automatic_source(IDataSource* source);

// Ends when nobody listens any more.
template <class T>
class AutomaticDataSource : public DataSource<T>
{
public:
    AutomaticDataSource(const std::string& name, const T& value) : DataSource<T>(name, value)
    {
        remember_automatic_source(this);
    }
    ~AutomaticDataSource() override { forget_automatic_source(this); }

    void AddListener(IDataListener* listener, bool notifyNow) override
    {
        m_uses[listener]++;
        DataSource<T>::AddListener(listener, notifyNow);
    }
    void RemoveListener(IDataListener* listener) override
    {
        const auto use = m_uses.find(listener);
        const bool known = use != m_uses.end();
        if (known && --use->second == 0)
            m_uses.erase(use);
        DataSource<T>::RemoveListener(listener);
        if (known)
            EndWhenUnused();
    }

protected:
    void EndNoMore() { m_ends_no_more = true; } // it is ending already
    void Forget(IDataListener* listener) override
    {
        const bool known = m_uses.erase(listener) > 0; // those of Connect do not keep it alive, nor end it
        DataSource<T>::Forget(listener);
        if (known)
            EndWhenUnused();
    }
    void NotificationEnded() override
    {
        if (m_ending)
            EndWhenUnused();
    }

private:
    void EndWhenUnused()
    {
        m_ending = m_uses.empty();
        if (m_ending && !m_ends_no_more && !this->IsNotifying())
            delete this;
    }

    std::map<IDataListener*, int> m_uses;
    bool m_ending = false; // when the listeners have been told
    bool m_ends_no_more = false;
};

} // namespace DataBinding
