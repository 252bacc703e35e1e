#pragma once

#include "platform/colour/profiles.h"

#include <algorithm>
#include <utility>
#include <vector>

// sRGB with its first and last colour exchanged.
inline std::vector<uint8_t> exchanged_profile()
{
    std::vector<uint8_t> profile = make_srgb_profile();
    for (const auto& [from, to] : {std::pair{"rXYZ", "?XYZ"}, {"bXYZ", "rXYZ"}, {"?XYZ", "bXYZ"}}) {
        const auto tag = std::search(profile.begin() + 128, profile.end(), from, from + 4);
        std::copy_n(to, 4, tag);
    }
    return profile;
}
