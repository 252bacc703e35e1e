#include "tavolin/framework/data/presets_serializer.h"

#include "tavolin/framework/core/object.h"

#include <map>
#include <memory>

namespace Framework
{

PresetsSerializer& PresetsSerializer::ForName(const std::string& group)
{
    static std::map<std::string, std::unique_ptr<PresetsSerializer>> serializers;
    std::unique_ptr<PresetsSerializer>& serializer = serializers[group];
    if (!serializer)
        serializer = std::make_unique<PresetsSerializer>(DataBinding::PresetFile::ForGroup(group));
    return *serializer;
}

void PresetsSerializer::LoadMemberValue(DataBinding::IDataSource* source, const std::string& name) const
{
    auto* const stored = dynamic_cast<DataBinding::IDataSourceSerializable*>(source);
    const std::optional<DataBinding::PresetFile::Values> values = m_file.ReadPreset(m_current);
    if (!stored || !values || !values->contains(name))
        return;
    try {
        stored->SetText(values->at(name));
    } catch (const DataBinding::BadConversion&) {
        // written by hand, or by another version
    }
}

void PresetsSerializer::LoadPreset(const std::wstring& name)
{
    m_current = name;
    const std::string& id = m_file.GetControlId();
    const std::set<Object*> members = preset_control_members(id);
    for (Object* const member : members)
        if (preset_control_members(id).contains(member))
            LoadMemberValue(member->GetSource(), member->GetDataSourceName());
}

bool PresetsSerializer::SavePreset(const std::wstring& name)
{
    m_current = name;
    DataBinding::PresetFile::Values values;
    for (Object* const member : preset_control_members(m_file.GetControlId()))
        if (const auto* const source = dynamic_cast<DataBinding::IDataSourceSerializable*>(member->GetSource()))
            source->GetText(values[member->GetDataSourceName()]);
    return m_file.StorePreset(name, values);
}

} // namespace Framework
