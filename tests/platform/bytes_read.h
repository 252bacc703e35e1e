#pragma once

#include <cstdint>
#include <fstream>
#include <string>

// What this program has asked the system to read until now.
inline int64_t bytes_read()
{
    std::ifstream counts("/proc/self/io");
    std::string name;
    int64_t count = 0;
    counts >> name >> count;
    return count;
}
