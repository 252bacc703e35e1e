#pragma once

#include "tavolin/effects/tonal/tone_histogram.h"
#include "tavolin/effects/tonal/tone_tables.h"

#include <array>
#include <cstdint>

// A curve that gives each tone another one, as the Correct Colors dialog bends it. Tones go from 0, black, to 1.

double bent_tone(double tone, double brightness, double contrast); // exponents, 0 for no change

class ToneCurve
{
public:
    ToneCurve(); // changes nothing

    uint8_t Level(int from) const; // of 0 to 255
    ToneTable Table() const;

    void Bend(double brightness, double contrast);

    // A smooth curve through five points that stand at a quarter of the tones from each other; 0 leaves one on the
    // diagonal, 100 lifts it by the whole height.
    using Handles = std::array<int16_t, 5>;
    void PassThrough(const Handles& handles);

    void Set(int level, int to) { m_tones[size_t(level)] = to / 255.0; }
    void DrawLine(int from, int from_level, int to, int to_level); // nothing within one column

    // From the curve of before, lifts what lies around a level, less and less up to `reach` levels away.
    void Bulge(const ToneCurve& before, int level, double lift, int reach);

    // A straight line from the darkest level that counts to the brightest one.
    void Stretch(int darkest, int brightest);

private:
    std::array<double, 256> m_tones; // may leave 0 to 1 while the curve bulges
};

// The darkest and the brightest levels of a picture but for a two-hundredth of its pixels at either end.
struct LevelEnds {
    uint8_t darkest = 0, brightest = 255;
};
LevelEnds level_ends(const LevelCounts& counts); // all levels for a picture that is too small to tell
