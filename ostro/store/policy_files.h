#pragma once

#include <array>
#include <optional>
#include <pugixml.hpp>
#include <span>
#include <string>

// Named settings such as "auto_update", in three files "Message.policy": what the product came with, what holds for the
// machine, and the user's own. The one that was changed last is asked first. A setting may carry a condition, a path
// that has to select something in the description of the product.
//
// They say what the service does once the painter agreed to it; they are no consent.
class PolicyFiles
{
public:
    enum class Scope { none = 0, machine = 1, user = 2 };

    // Folders with their final "/".
    void SetLibraryFolder(const std::wstring& folder) { SetFolder(0, folder); }
    void SetMachineFolder(const std::wstring& folder) { SetFolder(1, folder); }
    void SetUserFolder(const std::wstring& folder) { SetFolder(2, folder); }
    bool Load();

    std::optional<std::string> GetSetting(const std::string& name) const;
    // True when it is on disk. Each call writes the whole file and waits for the disk.
    bool SetSetting(const std::string& name, const std::string& value, const std::string& condition, Scope scope);
    struct Setting {
        std::string name, value;
    };
    bool SetSettings(std::span<const Setting> settings, const std::string& condition, Scope scope);

    // What cannot be read leaves the settings alone; conditions then don't hold.
    void LoadConditionData(const std::string& product_manifest);

private:
    void SetFolder(size_t file, const std::wstring& folder);
    bool Holds(pugi::xml_node policy) const;

    struct File {
        std::wstring path;
        pugi::xml_document document;
    };
    std::array<File, 3> m_files; // library, machine, user
    pugi::xml_document m_conditions;
    bool m_loaded = false;
};
