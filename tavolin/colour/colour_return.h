#pragma once

#include <cstdint>

// Selected texts and shapes take over the colours that the painter chooses. While one of these lives, colours change
// for the tools alone: they come from a script, or back after it.
class ColourReturn
{
public:
    ColourReturn();
    ~ColourReturn();
    ColourReturn(const ColourReturn&) = delete;
    ColourReturn& operator=(const ColourReturn&) = delete;

    static bool IsOn();
};

// The same for a sample that a brush paints: not even new shapes take over its colours.
class ColourLoan
{
public:
    ColourLoan();
    ~ColourLoan();
    ColourLoan(const ColourLoan&) = delete;
    ColourLoan& operator=(const ColourLoan&) = delete;

    static int Count(); // of those that last
    static bool IsOn() { return Count() > 0; }

private:
    const ColourReturn m_returns;
};

uint32_t main_color_choices(); // how many there were; the same colour may be chosen again
