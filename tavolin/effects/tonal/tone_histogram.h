#pragma once

#include <array>
#include <cstdint>
#include <optional>

class EffectTarget;

// How many pixels have each level.
using LevelCounts = std::array<int64_t, 256>;

struct ToneHistogram {
    LevelCounts red = {}, green = {}, blue = {};
    LevelCounts luminance = {};
};

// Of what an effect would change; clear pixels of a layer have no tone. Nothing: the painter has stopped it.
std::optional<ToneHistogram> measure_tones(const EffectTarget& target);
