#include "tavolin/framework/services/data_set.h"

#include "tavolin/framework/core/object.h"
#include "tavolin/framework/data/presets_serializer.h"

#include <set>

namespace Framework
{

using DataBinding::DataSource;

// --- Presets

void DataSet::Initialize(const std::string& name, const std::wstring& selection)
{
    m_name = name;
    m_content_name = name + "-Content";
    m_selected_name = name + "-Selected";
    ReloadItems();
    m_content = std::make_unique<DataSource<std::vector<std::wstring>>>(m_content_name, std::vector<std::wstring>());
    const std::wstring first = m_items.empty() ? std::wstring() : m_items.front();
    m_selected =
        std::make_unique<DataSource<std::wstring>>(m_selected_name, selection.empty() ? first : selection, true);
}

void DataSet::ReloadItems()
{
    m_items = PresetsSerializer::ForName(m_name).GetPresetNames();
}

void DataSet::PublishItems()
{
    m_content->SetValue(m_items);
}

void DataSet::OnSelectionChanged(DataBinding::IDataSource* source)
{
    const auto* const name = dynamic_cast<DataBinding::TypedDataSource<std::wstring>*>(source);
    if (!name)
        return;
    if (m_items.empty())
        ReloadItems();
    PublishItems();
    ApplyPreset(name->GetValue());
}

void DataSet::ApplyPreset(const std::wstring& name)
{
    PresetsSerializer::ForName(m_name).LoadPreset(name);
}

void DataSet::SavePreset(const std::wstring& name)
{
    PresetsSerializer::ForName(m_name).SavePreset(name);
}

void DataSet::DeletePreset(const std::wstring& name)
{
    PresetsSerializer::ForName(m_name).RemovePreset(name);
}

// --- Dialogs

namespace
{

void visit_sources(Object& element, DataSourceCollection& collection)
{
    for (Object* const child : element.GetChildren())
        visit_sources(*child, collection);
    element.VisitSource(&collection);
}

} // namespace

DataSourceCollection::DataSourceCollection(Object& root)
{
    visit_sources(root, *this);
}

void DataSourceCollection::Add(DataBinding::IDataSource* source)
{
    if (auto* const kept = dynamic_cast<DataBinding::IDataSourceSerializable*>(source))
        m_sources.push_back(kept);
}

void DialogValueSnapshot::Take()
{
    m_values.clear();
    const DataSourceCollection shown(m_root);
    for (DataBinding::IDataSourceSerializable* const source : shown.GetSources())
        m_values.try_emplace(source, source->KeepValue());
}

// A value that comes back may end others.
void DialogValueSnapshot::Restore()
{
    std::set<DataBinding::IDataSource*> restored;
    for (bool more = true; more;) {
        more = false;
        const DataSourceCollection shown(m_root);
        for (DataBinding::IDataSource* const source : shown.GetSources())
            if (const auto value = m_values.find(source); value != m_values.end() && restored.insert(source).second) {
                value->second();
                more = true;
                break;
            }
    }
}

} // namespace Framework
