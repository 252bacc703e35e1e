#pragma once

#include <cstddef>

constexpr std::size_t longest_library_name = 63; // bytes; folders with longer names are not listed
