#pragma once

#include "tavolin/effects/vintrel/vintrel_token.h"

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

// Programs of the colour transform: a row of tokens becomes a list of instructions. Each works on whole rows of values;
// see vintrel_runner.h.

enum class VintrelCode : uint8_t {
    None = 0,
    Red = 1, // of a picture
    Green = 2,
    Blue = 3,
    Clearness = 4,
    Yellow = 5,
    Magenta = 6,
    Cyan = 7,
    Hue = 8,
    Saturation = 9,
    Lightness = 10,
    CyanInk = 11,
    MagentaInk = 12,
    YellowInk = 13,
    BlackInk = 14,
    Constant = 15,
    Variable = 16,
    Across = 17,
    Down = 18,
    RandomPixels = 19,
    RandomColumns = 20,
    RandomRows = 21,
    MainColour = 22, // its ten components, then those of the additional colour
    AdditionalColour = 32,
    Grain = 42,
    Distance = 43,
    Direction = 44,
};

enum class VintrelOperator : int16_t {
    Assign = 1,
    Swap = 2,
    Add = 3,
    Subtract = 4,
    Multiply = 5,
    Divide = 6,
    Mix = 7,
    Min = 8,
    Max = 9,
    SquareRoot = 11,
    Power = 12,
    Logarithm = 13,
    Exponential = 14,
    Sine = 15,
    Cosine = 16,
    ArcTangent = 17,
    Wave = 18,
    CosineWave = 19,
    Angle = 20,
    AssignSum = 21, // these four become two instructions each
    AssignDifference = 22,
    AssignProduct = 23,
    AssignQuotient = 24,
    Step = 25,
    Clamp = 26,
    Resample = 27,
    Absolute = 28,
    Fraction = 29,
};

struct VintrelOperand {
    static constexpr uint16_t of_first = 0x8000, of_second = 0x4000; // channels of the pictures

    VintrelCode code = VintrelCode::None;
    uint8_t row = 0; // of values
    uint16_t flags = 0;
    int16_t value = 0; // of a constant

    friend bool operator==(const VintrelOperand&, const VintrelOperand&) = default;
};

struct VintrelInstruction {
    VintrelOperator operation;
    int16_t count; // of operands
    VintrelOperand destination;
    std::array<VintrelOperand, 4> operands;

    std::span<const VintrelOperand> Operands() const { return {operands.data(), size_t(count)}; }
};
using VintrelProgram = std::vector<VintrelInstruction>;

// Items of a list of texts, and the token that they are about.
constexpr int16_t vintrel_messages = 12;
struct VintrelMessage {
    int16_t text;
    size_t token;
    bool behind = false; // concerns the place after it
};

struct VintrelCompilation {
    VintrelProgram program;
    std::vector<VintrelMessage> messages;
    bool can_run = true; // false: an instruction lacks a value, or the program is too long
};
VintrelCompilation vintrel_compile(std::span<const VintrelToken> tokens);

// What comes next where the painter puts the program together.
std::optional<VintrelMessage> vintrel_hint(std::span<const VintrelToken> tokens);

// What a program needs and changes.
struct VintrelUse {
    bool reads_first = false, reads_second = false;
    bool writes_first = false, writes_second = false;
    bool reads_inks = false;
    int rows = 0; // of values
};
VintrelUse vintrel_use(const VintrelProgram& program);

// The text that tells why a program cannot run, without a second picture or at all, or would change nothing; 0: it can.
int16_t vintrel_obstacle(const VintrelProgram& program, bool has_second);
