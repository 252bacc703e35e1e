#pragma once

#include "tavolin/base/binding/data_source.h"
#include "tavolin/base/binding/preset_file.h"

#include <string>

namespace Framework
{

// The presets of one group of elements: those that name it as their "presetID".
class PresetsSerializer
{
public:
    static PresetsSerializer& ForName(const std::string& group);

    explicit PresetsSerializer(DataBinding::PresetFile& file) : m_file(file) {}

    std::vector<std::wstring> GetPresetNames() const { return m_file.GetPresetNames(); }

    // With the sources of the elements. What a source cannot read leaves it as it is.
    void LoadPreset(const std::wstring& name);
    bool SavePreset(const std::wstring& name);
    bool RemovePreset(const std::wstring& name) { return m_file.RemovePreset(name); }
    void LoadMemberValue(DataBinding::IDataSource* source, const std::string& name) const; // of the last preset

private:
    DataBinding::PresetFile& m_file;
    std::wstring m_current;
};

} // namespace Framework
