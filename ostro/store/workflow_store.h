#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <pugixml.hpp>
#include <string>

namespace MVXHESK
{

// Finds the pages and their companions that came with a set of messages, by the names under which its list of
// downloads has them. Names ignore case.
class CStaticAssetLocator
{
public:
    bool IsLoaded() const { return !m_paths.empty(); }
    void LoadFromDocument(const pugi::xml_document& document);
    bool LoadFromFile(const std::wstring& path);

    std::string Lookup(const std::string& name) const; // relative; empty when there is none
    std::wstring Resolve(const std::wstring& folder, const std::string& name) const;
    bool AllAssetsPresent(const std::wstring& folder) const; // those that every set must bring

private:
    std::map<std::string, std::string> m_paths;
};

// The file "WorkflowMessages.xml" of a folder. It is read once, when the first page is asked for; a newer set is seen
// by the next object. For any thread.
class WMessageWorkflow
{
public:
    void SetFolder(const std::wstring& folder);
    std::wstring GetFolder() const;
    std::wstring ResolveAsset(const std::string& name); // the page's file; empty when it has none

private:
    mutable std::mutex m_lock;
    std::wstring m_folder;
    std::unique_ptr<pugi::xml_document> m_messages;
    CStaticAssetLocator m_assets;
};

} // namespace MVXHESK
