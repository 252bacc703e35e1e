#include "tavolin/cloning/colour_schemes.h"

#include <algorithm>

namespace
{

// How far a picture moves towards a mean and a deviation, and how strong the deviation becomes then.
struct Pull {
    double blend, strength;
};
struct ColourScheme {
    ColourStatistics aim;
    Pull brightness, colour;
};
constexpr ColourScheme schemes[colour_scheme_count] = {
    {{{0, 0}, {0, 0}, {0, 0}}, {0, 0}, {0, 0}}, // one colour for all
    {{{111.4037810661, 36.30686216401}, {124.382414976094, 9.70083681675049}, {124.29130778891, 9.5026372839464}},
     {0.75, 0.75},
     {0.75, 2}},
    {{{82.3737154712823, 51.7229824654033}, {115.873826151907, 13.064335062842}, {138.543912506315, 9.77789618644257}},
     {1, 1.25},
     {0.75, 1.25}},
    {{{119.353464059989, 60.030034133957}, {117.173625632828, 20.4352415393793}, {139.407546959309, 19.535069064227}},
     {0, 2},
     {0, 2}},
    {{{162.974176046346, 43.1948381383691}, {124.269666421809, 13.2431741130442}, {130.437686044636, 12.9935756212946}},
     {1, 1},
     {1, 1}},
    {{{175.105090166641, 30.351248789026}, {112.796376505761, 4.84840914060306}, {139.236230906457, 4.08473023273418}},
     {0.75, 1.5},
     {0.75, 0.75}},
    {{{131.209888026204, 44.7572153695923}, {108.02810939876, 10.1591377691338}, {139.983916401823, 7.42308156225341}},
     {1, 1},
     {1, 1.5}},
};

ChannelStatistics pulled(const ChannelStatistics& from, const ChannelStatistics& aim, const Pull& pull)
{
    return {from.mean + pull.blend * (aim.mean - from.mean),
            pull.strength * (from.deviation + pull.blend * (aim.deviation - from.deviation))};
}

} // namespace

ColourStatistics in_colour_scheme(const ColourStatistics& picture, int16_t number)
{
    const ColourScheme& scheme = schemes[std::clamp<int16_t>(number, 1, colour_scheme_count) - 1];
    return {pulled(picture.brightness, scheme.aim.brightness, scheme.brightness),
            pulled(picture.blue, scheme.aim.blue, scheme.colour), pulled(picture.red, scheme.aim.red, scheme.colour)};
}
