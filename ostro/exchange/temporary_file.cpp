#include "ostro/exchange/temporary_file.h"

#include "ostro/util/utilities.h"
#include "platform/toolbox/text.h"

#include <cstdlib>
#include <filesystem>
#include <unistd.h>

namespace
{

constexpr const char* kPrefix = "srv";

} // namespace

void TemporaryFile::RemoveAbandoned()
{
    std::error_code error;
    std::filesystem::directory_iterator file(wide_to_utf8(GetPrivateFolder()), error);
    for (; !error && file != std::filesystem::directory_iterator(); file.increment(error))
        if (file->path().filename().native().starts_with(kPrefix))
            unlink(file->path().c_str());
}

TemporaryFile::TemporaryFile()
{
    const std::wstring folder = GetPrivateFolder();
    if (folder.empty())
        return;
    std::string path = wide_to_utf8(folder) + "/" + kPrefix + "XXXXXX";
    const int file = mkstemp(path.data());
    if (file < 0)
        return;
    close(file);
    m_path = path;
}

TemporaryFile::~TemporaryFile()
{
    if (!m_path.empty())
        unlink(m_path.c_str());
}
