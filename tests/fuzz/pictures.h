#pragma once

#include <cstdint>
#include <sstream>
#include <string>

// What the fuzzer gives, as a file.
inline std::istringstream as_file(const uint8_t* bytes, size_t size)
{
    return std::istringstream(std::string(reinterpret_cast<const char*>(bytes), size));
}

inline constexpr int64_t largest_side = 16382;
