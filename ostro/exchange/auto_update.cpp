#include "ostro/exchange/auto_update.h"

#include "ostro/util/utilities.h"
#include "platform/toolbox/paths.h"

#include <fstream>
#include <sstream>

namespace MVXHESK
{

CDimJobInfo CMsgAutoUpdate::Job(const std::string& id) const
{
    CDimJobInfo job;
    job.SetBaseKey(m_key);
    job.SetJobId(utf8_to_wide(id));
    return job;
}

bool CMsgAutoUpdate::IsCanceled(const std::string& id) const
{
    return !id.empty() && Job(id).IsCanceled();
}

bool CMsgAutoUpdate::IsScheduleDue(const std::string& id) const
{
    return !id.empty() && Job(id).IsScheduleDue();
}

void CMsgAutoUpdate::RunUpdate(const std::string& relative_path, bool silent)
{
    const std::wstring path = path_below(m_folder, utf8_to_wide(relative_path));
    if (!m_core || !FileExists(path))
        return;
    std::ostringstream file;
    file << std::ifstream(to_path(path), std::ios::binary).rdbuf();
    const std::string text = file.str(), end_text = "</dim_params>";
    const size_t start = text.find("<dim_params");
    const size_t end = start == std::string::npos ? start : text.find(end_text, start);
    if (end != std::string::npos)
        m_core->StartDownloadJob(text.substr(start, end + end_text.size() - start), path, silent);
}

} // namespace MVXHESK
