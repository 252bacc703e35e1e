#pragma once

#include <csignal>
#include <sys/resource.h>

// As long as this is there, no file grows beyond a size: as on a disk that fails or is full.
class ShortFiles
{
public:
    explicit ShortFiles(rlim_t bytes)
    {
        getrlimit(RLIMIT_FSIZE, &m_usual);
        m_signal = std::signal(SIGXFSZ, SIG_IGN);
        const rlimit limit = {bytes, m_usual.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~ShortFiles()
    {
        setrlimit(RLIMIT_FSIZE, &m_usual);
        std::signal(SIGXFSZ, m_signal);
    }
    ShortFiles(const ShortFiles&) = delete;
    ShortFiles& operator=(const ShortFiles&) = delete;

private:
    rlimit m_usual = {};
    sighandler_t m_signal = nullptr;
};
