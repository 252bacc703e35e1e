#pragma once

#include <cstdint>

// Hooks for code that is compiled with assertions: they pass the value on and do nothing else.
inline int32_t Nx_CallAssert_(const char* /*file*/, int32_t /*line*/, int32_t value)
{
    return value;
}

inline int32_t Nx_CallNotify_(const char* /*file*/, int32_t /*line*/, const char* /*message*/, int32_t value)
{
    return value;
}

inline void Nx_CallAssert_(const char* /*file*/, int32_t /*line*/) {}
inline void Nx_CallNotify_(const char* /*file*/, int32_t /*line*/, const char* /*message*/) {}
