#include "platform/toolbox/replace_file.h"

#include <cstdio>
#include <cstdlib>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace
{

constexpr size_t kBufferedBytes = 1 << 20;

// A link leads to the file that is meant.
std::string real_path(const std::string& path)
{
    char* resolved = realpath(path.c_str(), nullptr);
    std::string real = resolved ? resolved : path;
    std::free(resolved);
    return real;
}

} // namespace

FileReplacement::FileReplacement(const std::string& path) : m_path(real_path(path)), m_temporary(m_path + ".XXXXXX")
{
    m_descriptor = mkostemp(m_temporary.data(), O_CLOEXEC);
    if (m_descriptor < 0)
        return;
    struct stat old = {};
    const mode_t mask = umask(0);
    umask(mask);
    fchmod(m_descriptor, stat(m_path.c_str(), &old) == 0 ? old.st_mode & 0777 : 0666 & ~mask);
}

FileReplacement::~FileReplacement()
{
    if (m_descriptor < 0)
        return;
    close(m_descriptor);
    unlink(m_temporary.c_str());
}

void FileReplacement::Write(std::span<const uint8_t> bytes)
{
    m_waiting.append(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    if (m_waiting.size() >= kBufferedBytes)
        Flush();
}

void FileReplacement::WriteAt(int64_t offset, std::span<const uint8_t> bytes)
{
    Flush();
    m_good = Good() && pwrite(m_descriptor, bytes.data(), bytes.size(), offset) == ssize_t(bytes.size());
}

void FileReplacement::Flush()
{
    const char* at = m_waiting.data();
    size_t left = m_waiting.size();
    while (left > 0 && Good()) {
        const ssize_t written = write(m_descriptor, at, left);
        m_good = written > 0;
        at += m_good ? written : 0;
        left -= m_good ? size_t(written) : 0;
    }
    m_waiting.clear();
}

bool FileReplacement::Finish()
{
    Flush();
    if (!Good() || fsync(m_descriptor) != 0)
        return false;
    const bool closed = close(m_descriptor) == 0;
    m_descriptor = -1;
    if (closed && std::rename(m_temporary.c_str(), m_path.c_str()) == 0)
        return true;
    unlink(m_temporary.c_str());
    return false;
}
