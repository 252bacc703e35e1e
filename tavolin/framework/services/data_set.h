#pragma once

#include "tavolin/base/binding/data_source.h"

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

namespace Framework
{

class Object;

// The presets of one group, as two named sources that a list can show: "NAME-Content" are their names, "NAME-Selected"
// is the chosen one, kept from one session to the next.
class DataSet
{
public:
    // An empty selection stands for the first preset.
    void Initialize(const std::string& name, const std::wstring& selection);

    const std::string& GetContentName() const { return m_content_name; }
    const std::string& GetSelectedName() const { return m_selected_name; }
    DataBinding::DataSource<std::wstring>& Selected() { return *m_selected; }

    std::vector<std::wstring>& Items() { return m_items; } // as they were read last
    void ReloadItems();
    void PublishItems();

    void OnSelectionChanged(DataBinding::IDataSource* source); // applies the preset of that name
    void ApplyPreset(const std::wstring& name);
    void SavePreset(const std::wstring& name);
    void DeletePreset(const std::wstring& name);

private:
    std::string m_name, m_content_name, m_selected_name;
    std::vector<std::wstring> m_items;
    std::unique_ptr<DataBinding::DataSource<std::vector<std::wstring>>> m_content;
    std::unique_ptr<DataBinding::DataSource<std::wstring>> m_selected;
};

// The sources that a tree of elements shows, children first.
class DataSourceCollection : public DataBinding::ISourceVisitor
{
public:
    explicit DataSourceCollection(Object& root);

    const std::vector<DataBinding::IDataSourceSerializable*>& GetSources() const { return m_sources; }
    void Add(DataBinding::IDataSource* source) override;

private:
    std::vector<DataBinding::IDataSourceSerializable*> m_sources;
};

// The values that a tree of elements shows, as they are now: for dialogs that may be cancelled.
class DialogValueSnapshot
{
public:
    explicit DialogValueSnapshot(Object& root) : m_root(root) {}

    void Take();
    void Restore(); // of sources that the tree still shows; exactly, and told only where they differ
    void Release() { m_values.clear(); }

private:
    Object& m_root;
    std::map<DataBinding::IDataSource*, std::function<void()>> m_values;
};

} // namespace Framework
