#include "tavolin/effects/tonal/tone_curve.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numeric>

double bent_tone(double tone, double brightness, double contrast)
{
    const double steepness = std::exp(contrast);
    const double lit = std::pow(tone, std::exp(-brightness));
    return lit < 0.5 ? std::pow(2 * lit, steepness) / 2 : 1 - std::pow(2 * (1 - lit), steepness) / 2;
}

ToneCurve::ToneCurve()
{
    for (int level = 0; level < 256; ++level)
        Set(level, level);
}

uint8_t ToneCurve::Level(int from) const
{
    return uint8_t(std::clamp(m_tones[size_t(from)], 0.0, 1.0) * 255 + 0.5);
}

ToneTable ToneCurve::Table() const
{
    ToneTable table;
    for (int level = 0; level < 256; ++level)
        table[size_t(level)] = Level(level);
    return table;
}

void ToneCurve::Bend(double brightness, double contrast)
{
    *this = {};
    if (brightness != 0 || contrast != 0)
        for (double& tone : m_tones)
            tone = bent_tone(tone, brightness, contrast);
}

// A natural cubic spline: it leaves the outer points without a bend.
void ToneCurve::PassThrough(const Handles& handles)
{
    constexpr double step = 0.25;
    std::array<double, 5> heights, bends = {}, rests = {};
    for (size_t i = 0; i < heights.size(); ++i)
        heights[i] = step * double(i) + handles[i] / 100.0;
    for (size_t i = 1; i < 4; ++i) {
        const double pivot = 0.5 * bends[i - 1] + 2;
        const double slopes = (heights[i + 1] - 2 * heights[i] + heights[i - 1]) / step;
        bends[i] = -0.5 / pivot;
        rests[i] = (3 * slopes / step - 0.5 * rests[i - 1]) / pivot;
    }
    bends[4] = 0;
    for (size_t i = 4; i-- > 0;)
        bends[i] = i ? bends[i] * bends[i + 1] + rests[i] : 0;

    for (int level = 0; level < 256; ++level) {
        const double tone = level / 255.0;
        const size_t left = std::min(size_t(tone / step), size_t(3));
        const double b = tone / step - double(left), a = 1 - b;
        const double bend = ((a * a * a - a) * bends[left] + (b * b * b - b) * bends[left + 1]) * step * step / 6;
        m_tones[size_t(level)] = std::clamp(a * heights[left] + b * heights[left + 1] + bend, 0.0, 1.0);
    }
}

void ToneCurve::DrawLine(int from, int from_level, int to, int to_level)
{
    if (from == to)
        return;
    if (from > to) {
        std::swap(from, to);
        std::swap(from_level, to_level);
    }
    for (int level = from; level <= to; ++level)
        m_tones[size_t(level)] = std::lerp(from_level, to_level, double(level - from) / (to - from)) / 255;
}

void ToneCurve::Bulge(const ToneCurve& before, int level, double lift, int reach)
{
    *this = before;
    const int last = std::min(level + reach, 255);
    for (int i = std::max(level - reach, 0); i <= last; ++i) {
        const double distance = std::abs(i - level) / double(reach);
        m_tones[size_t(i)] += lift * (distance * distance * (2 * distance - 3) + 1);
    }
}

void ToneCurve::Stretch(int darkest, int brightest)
{
    if (darkest > 0)
        DrawLine(0, 0, darkest, 0);
    DrawLine(darkest, 0, brightest, 255);
    if (brightest < 255)
        DrawLine(brightest, 255, 255, 255);
}

LevelEnds level_ends(const LevelCounts& counts)
{
    const int64_t few = std::accumulate(counts.begin(), counts.end(), int64_t(0)) / 200;
    LevelEnds ends;
    if (few == 0)
        return ends;
    for (int64_t below = counts[0]; below < few; below += counts[ends.darkest])
        ++ends.darkest;
    for (int64_t above = counts[255]; above < few; above += counts[ends.brightest])
        --ends.brightest;
    return ends;
}
