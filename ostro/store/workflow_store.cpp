#include "ostro/store/workflow_store.h"

#include "ostro/store/xml_files.h"
#include "ostro/util/utilities.h"
#include "platform/toolbox/text.h"

#include <algorithm>

namespace MVXHESK
{

void CStaticAssetLocator::LoadFromDocument(const pugi::xml_document& document)
{
    for (const pugi::xml_node list : document.child("wm:workflowmessages").children())
        if (std::string(list.name()) == "downloads" || std::string(list.name()) == "wm:downloads")
            for (const pugi::xml_node download : list.children()) {
                const std::string name = GetAttributeText(download, "name");
                const std::string path = GetAttributeText(download, "localpath");
                if (!name.empty() && !path.empty())
                    m_paths[in_lower_case(name)] = path;
            }
}

bool CStaticAssetLocator::LoadFromFile(const std::wstring& path)
{
    pugi::xml_document document;
    if (!LoadXmlFile(document, path))
        return false;
    LoadFromDocument(document);
    return true;
}

std::string CStaticAssetLocator::Lookup(const std::string& name) const
{
    const auto found = m_paths.find(in_lower_case(name));
    return found == m_paths.end() ? std::string() : found->second;
}

std::wstring CStaticAssetLocator::Resolve(const std::wstring& folder, const std::string& name) const
{
    return path_below(folder, utf8_to_wide(Lookup(name)));
}

bool CStaticAssetLocator::AllAssetsPresent(const std::wstring& folder) const
{
    static constexpr const char* required[] = {"container", "zrb_css", "zrb_js", "workflowdef"};
    return std::ranges::all_of(required, [&](const char* name) { return FileExists(Resolve(folder, name)); });
}

void WMessageWorkflow::SetFolder(const std::wstring& folder)
{
    const std::lock_guard lock(m_lock);
    m_folder = folder;
}

std::wstring WMessageWorkflow::GetFolder() const
{
    const std::lock_guard lock(m_lock);
    return m_folder;
}

std::wstring WMessageWorkflow::ResolveAsset(const std::string& name)
{
    const std::lock_guard lock(m_lock);
    if (!m_messages) {
        OpenXmlFile(m_messages, path_below(m_folder, L"WorkflowMessages.xml"));
        m_assets.LoadFromDocument(*m_messages);
    }
    return m_assets.Resolve(m_folder, name);
}

} // namespace MVXHESK
