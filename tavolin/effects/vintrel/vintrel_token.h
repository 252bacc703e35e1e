#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

// What programs of the colour transform are made of. The painter puts tokens in a row; see vintrel_program.h for what a
// row means.

// Numbers are stored with the painter's programs. Channels come in runs: those of the picture (A), those of the second
// picture (B), and the colours in the same order.
enum class VintrelType : int16_t {
    End = 0,
    Semicolon = 1,
    Comma = 2,
    Open = 3,
    Close = 4,
    Variable = 5,
    Number = 6,
    Assign = 7,
    Add = 8,
    Subtract = 9,
    Multiply = 10,
    Divide = 11,
    AssignSum = 12,
    AssignDifference = 13,
    AssignProduct = 14,
    AssignQuotient = 15,
    FirstChannel = 16, // red green blue clearness, cyan magenta yellow, hue saturation lightness, four inks
    SecondChannel = 30,
    MainColour = 44, // the same without inks
    AdditionalColour = 54,
    Across = 64,
    Down = 65,
    Min = 66,
    Max = 67,
    Power = 68,
    Logarithm = 69,
    Exponential = 70,
    Sine = 71,
    Cosine = 72,
    Mix = 73,
    Swap = 74,
    SquareRoot = 75,
    Wave = 76,
    CosineWave = 77,
    Step = 78,
    ArcTangent = 79,
    RandomPixels = 80,
    Clamp = 81,
    Angle = 82,
    Resample = 83,
    RandomColumns = 84,
    RandomRows = 85,
    Absolute = 86,
    Grain = 87,
    Distance = 88,
    Direction = 89,
    Fraction = 90,
};

struct VintrelToken {
    VintrelType type = VintrelType::End;
    int16_t value = 0;   // of a number; 4096 is 1
    uint8_t palette = 1; // where it was taken from
    bool selected = false;
    std::string name = {}; // at most 31 bytes; that of a variable tells it from others
};
using VintrelTokens = std::vector<VintrelToken>;

// The lists from which programs are put together: channels, operators, functions, numbers, variables.
constexpr int vintrel_palette_count = 5;
VintrelTokens vintrel_palette(int palette);

// The item of the lists of names and explanations that belongs to a token of a palette; 0: there is none.
int16_t vintrel_text_of(const VintrelToken& token);

// Programs as they are kept, with their high bytes first. Nothing: these bytes are no program.
std::vector<uint8_t> store_vintrel_tokens(std::span<const VintrelToken> tokens);
std::optional<VintrelTokens> read_vintrel_tokens(std::span<const uint8_t> stored);
