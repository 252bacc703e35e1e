#pragma once

#include <cstdint>
#include <optional>
#include <string>

// The numbers that a slider goes through, and how a painter reads and types them. Percents are kept as parts of 1,
// degrees as radians.

enum class NumberForm : uint8_t {
    Percent,
    Degrees,
    Number,
    Whole,
    Way // in pixels, kept as a logarithm; from 10 on it is endless
};

std::wstring number_text(float value, NumberForm form); // with the user's decimal sign

// What somebody typed, with or without a unit; nothing when it is no number.
std::optional<float> typed_number(const std::wstring& text, NumberForm form);

struct NumberScale {
    enum class Way : uint8_t {
        Even,
        ByFactors, // small values need finer steps
        Squared,   // likewise, and the least one is 0
    };

    float least = 0, greatest = 1;
    NumberForm form = NumberForm::Percent;
    Way way = Way::Even;
    float step = 0; // values are multiples of it; 0: as fine as their text

    // Positions run from 0 to 1.
    float PositionOf(float value) const;
    float ValueAt(float position) const;
    float Rounded(float value) const; // and within the limits
    float StepAt(float value) const;  // of the arrow keys
};
