#pragma once

#include <cstdint>
#include <string>

// What a file looked like when the program last read or wrote it, to notice what others do to it meanwhile.
class KnownFile
{
public:
    KnownFile() = default;
    explicit KnownFile(const std::string& path); // as it is now

    bool IsAt(const std::string& path) const { return path == m_path; }
    bool WasChangedByOthers(const std::string& at) const; // false for another path, and for a file that is gone

private:
    struct State {
        int64_t size = -1; // -1: there is none
        int64_t seconds = 0;
        int64_t nanoseconds = 0; // 0 where file systems keep whole seconds
    };
    static State StateOf(const std::string& path);

    std::string m_path;
    State m_state;
};
