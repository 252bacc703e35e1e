#include "ostro/exchange/temporary_file.h"

#include "ostro/util/utilities.h"
#include "platform/toolbox/text.h"

#include <cstdlib>
#include <unistd.h>

TemporaryFile::TemporaryFile()
{
    const std::wstring folder = GetPrivateFolder();
    if (folder.empty())
        return;
    std::string path = wide_to_utf8(folder) + "/srvXXXXXX";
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
