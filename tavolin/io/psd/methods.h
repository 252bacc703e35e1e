#pragma once

#include <cstdint>
#include <optional>

// Composite methods by the four characters that PSD files have for them.
std::optional<int16_t> method_of_psd_key(uint32_t key);

// 0: the files have no such method. Dye has that of paint that darkens, which does the same on white alone.
uint32_t psd_key_of_method(int method);

// Whether a layer comes back with it, or with one that does the same. Dye becomes paint that looks as it did on white.
bool psd_keeps_method(int method);
