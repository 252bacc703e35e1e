#pragma once

#include "ostro/bridge/core.h"

#include <pugixml.hpp>

namespace MVXHESK
{

// Messages of the type "Update" show nothing: their page describes a job for the download manager, which gets it unless
// the painter cancelled it or put it off.
class CMsgAutoUpdate
{
public:
    void SetCore(WHeskCoreBase* core) { m_core = core; } // not owned
    void SetBaseKey(const std::wstring& key) { m_key = key; }
    void SetFolder(const std::wstring& folder) { m_folder = folder; } // of the messages

    bool IsCanceled(const std::string& id) const;
    bool IsScheduleDue(const std::string& id) const;
    bool ShouldInstall(const std::string& id) const { return !id.empty() && !IsCanceled(id) && IsScheduleDue(id); }

    void RunUpdate(const std::string& relative_path, bool silent); // does nothing with a page that has no job

private:
    CDimJobInfo Job(const std::string& id) const;

    WHeskCoreBase* m_core = nullptr;
    std::wstring m_key, m_folder;
};

} // namespace MVXHESK
