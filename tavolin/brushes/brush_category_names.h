#pragma once

#include <map>
#include <string>

// The names under which brush categories are shown. A category is a folder; a file beside the library's folder and
// names given while the program runs replace the folder's name.
class BrushCategoryNameTable
{
public:
    void Load(const std::string& library_path);

    // False when the folder's own name is shown.
    bool ShownName(const std::string& folder_name, std::string& shown_name) const;
    bool FolderName(const std::string& shown_name, std::string& folder_name) const; // of those in the file

    bool HasOverride(const std::string& folder_name) const { return m_overrides.contains(folder_name); }
    void SetOverride(const std::string& folder_name, const std::string& shown) { m_overrides[folder_name] = shown; }
    void ClearOverrides() { m_overrides.clear(); }

private:
    std::map<std::string, std::string> m_file_names;
    std::map<std::string, std::string> m_overrides;
};
