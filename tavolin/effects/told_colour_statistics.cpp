#include "tavolin/effects/told_colour_statistics.h"

#include "bristlon/shared/fixed_math.h"

void tell_colour_statistics(std::vector<int32_t>& record, const ColourStatistics& colours)
{
    for (const ChannelStatistics& channel : {colours.brightness, colours.blue, colours.red}) {
        record.push_back(nearest_fixed(channel.mean));
        record.push_back(nearest_fixed(channel.deviation));
    }
}

ColourStatistics colour_statistics_told_by(ScriptNumbers record)
{
    const ScriptNumbers told = record.last(std::size(told_colour_statistics));
    const auto number = [&](size_t at) { return played_number(told_colour_statistics[at], told[at]); };
    return {{number(0), number(1)}, {number(2), number(3)}, {number(4), number(5)}};
}
