#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace DataBinding
{

// Named sets of values that the user keeps for a group of fields, one file for each group:
//
//     <preset-control ID="GROUP"><preset name="A4"><datasource name="width">2480</datasource> ...
//     </preset></preset-control>
//
// A new file lies in the user's folder for presets. Every change is written at once.
class PresetFile
{
public:
    using Values = std::map<std::string, std::wstring>; // by the names of their sources

    // Read when it is first asked for; a group that the user has nothing for starts with what is shipped.
    static PresetFile& ForGroup(const std::string& group);

    PresetFile(const std::string& path, const std::string& shipped_path, const std::string& group);
    ~PresetFile();
    PresetFile(const PresetFile&) = delete;
    PresetFile& operator=(const PresetFile&) = delete;

    const std::string& GetControlId() const { return m_control_id; } // what the file calls its group
    std::vector<std::wstring> GetPresetNames() const;
    std::optional<Values> ReadPreset(const std::wstring& name) const;

    // Values of the same name replace those that are there. False when the file could not be written; until the program
    // ends the change holds all the same.
    bool StorePreset(const std::wstring& name, const Values& values);
    bool RemovePreset(const std::wstring& name);

private:
    struct Document;

    bool Write();

    const std::string m_path;
    std::unique_ptr<Document> m_document;
    std::string m_control_id;
};

} // namespace DataBinding
