#pragma once

#include "tavolin/effects/colour_statistics.h"
#include "tavolin/scripts/number_commands.h"

#include <algorithm>
#include <vector>

// What the colours of another picture are like, at the end of a record: that picture may be gone when it is played.

inline constexpr ScriptNumberField told_colour_statistics[] = {
    {"brightness_mean", ScriptNumber::Value, -255, 255}, {"brightness_deviation", ScriptNumber::Value, -255, 255},
    {"blue_mean", ScriptNumber::Value, -255, 255},       {"blue_deviation", ScriptNumber::Value, -255, 255},
    {"red_mean", ScriptNumber::Value, -255, 255},        {"red_deviation", ScriptNumber::Value, -255, 255},
};

// The fields of a record, with these behind its own.
template <size_t count>
constexpr auto with_colour_statistics(const ScriptNumberField (&own)[count])
{
    std::array<ScriptNumberField, count + std::size(told_colour_statistics)> fields;
    std::ranges::copy(told_colour_statistics, std::ranges::copy(own, fields.begin()).out);
    return fields;
}

void tell_colour_statistics(std::vector<int32_t>& record, const ColourStatistics& colours);
ColourStatistics colour_statistics_told_by(ScriptNumbers record);
