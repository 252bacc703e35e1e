#pragma once

#include <cstdint>
#include <optional>

// Paint with density, the usual method of painted layers. Other programs have nothing like it.
inline constexpr int dye_method = 1;

// Composite methods by the four characters that PSD files have for them.
std::optional<int16_t> method_of_psd_key(uint32_t key);

// 0: the files have no such method. Watercolor layers darken in a way of their own.
uint32_t psd_key_of_method(int method, bool is_water_color);
