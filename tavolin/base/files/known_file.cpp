#include "tavolin/base/files/known_file.h"

#include <cstdlib>
#include <sys/stat.h>

KnownFile::KnownFile(const std::string& path) : m_path(path), m_state(StateOf(path)) {}

KnownFile::State KnownFile::StateOf(const std::string& path)
{
    struct stat status = {};
    if (stat(path.c_str(), &status) != 0)
        return {};
    return {int64_t(status.st_size), int64_t(status.st_mtim.tv_sec), int64_t(status.st_mtim.tv_nsec)};
}

bool KnownFile::WasChangedByOthers(const std::string& at) const
{
    const State now = StateOf(at);
    if (at != m_path || m_state.size < 0 || now.size < 0)
        return false;
    // Some file systems round the time, but only once the file leaves the memory of the machine.
    constexpr int64_t coarsest = 2;
    const bool same_time =
        (now.seconds == m_state.seconds && now.nanoseconds == m_state.nanoseconds) ||
        (now.nanoseconds == 0 && m_state.nanoseconds != 0 && std::abs(now.seconds - m_state.seconds) <= coarsest);
    return now.size != m_state.size || !same_time;
}
