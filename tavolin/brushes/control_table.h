#pragma once

#include "bristlon/host/brush_variant.h"
#include "platform/toolbox/types.h"
#include "tavolin/interface/number_scale.h"

#include <span>
#include <variant>

// Where a control keeps its value: mostly in a field of the brush, as it is.
struct ScaledField {
    float BrushVariant::*field;
    float scale; // of the control's value to the field's
};
struct BehaviorBit {
    uint32_t mask;
};
struct ImpastoBit {
    uint16_t mask;
};
struct TaperField { // how far the brush paints before it runs dry, as a logarithm
};
struct AllDirections { // one amount for every value that the stroke's direction can drive
};
struct MinSpread { // no part of a brush, but scripts and looks have it
};
struct OwnValue { // more happens than that a field changes
    Fixed (*value)(const BrushVariant& variant);
    void (*set)(float value);
    void (*commit)() = nullptr; // null: `set` has done it
};
using ControlField =
    std::variant<float BrushVariant::*, int16_t BrushVariant::*, uint16_t BrushVariant::*, bool BrushVariant::*,
                 ExpressionSource BrushVariant::*, BrushSource BrushVariant::*, LiquidInkType BrushVariant::*,
                 ColorVariabilityType BrushVariant::*, ImpastoDepthMethod BrushVariant::*, ScaledField, BehaviorBit,
                 ImpastoBit, TaperField, AllDirections, MinSpread, OwnValue>;

// Between what a painter sets a control, with its slider or in a recorded script, and how numbers are shown. Brushes
// and scripts may hold other values.
struct ControlRange {
    float least = 0, greatest = 1;
    NumberForm form = NumberForm::Percent;
};

// The sections of the palette of brush controls, by their numbers there.
enum class BrushSection : int16_t {
    None,
    General = 130,
    Size,
    Spacing,
    Angle,
    Bristle,
    Well,
    Rake,
    Random,
    Mouse,
    Cloning,
    Impasto,
    ImageHose,
    Airbrush,
    Water,
    LiquidInk,
    DigitalWatercolor,
    ArtistsOils,
    ColorVariability,
    ColorExpression,
    DeformableTip,
    HardMedia = 169,
};

// All that is known of a value of the brush that a painter can change.
struct BrushControl {
    enum class Form { Percent = 1, Degrees, Real, Integer, CheckBox, PopUp };
    enum Effects : uint16_t {
        kDab = 0x1,       // its shape
        kTransform = 0x2, // its angle and squeeze
        kMethod = 0x4,
        kStore = 0x8, // how dabs are scattered and coloured
        kDynamicBrush = 0x10,
        kPreview = 0x20,
        kFringe = 0x40,     // of wet paint
        kLength = 0x80,     // grows with a script that plays into a larger area
        kLogLength = 0x100, // likewise
        kColours = 0x200,   // how the palettes show the current colours
    };

    BrushSection section; // where the palette shows it, in the order of the table
    uint16_t id;          // in records of scripts
    const char* keyword;  // in their texts
    Form form;            // of the value there
    ControlField field;
    ControlRange range;
    int16_t object;                 // that shows it
    const wchar_t* title = nullptr; // the key of its text in "Brush Controls"; null: not in the palette
    bool (*has)(const BrushVariant& variant) = nullptr; // which brushes have it; null: every one
    uint16_t effects = 0;
    const wchar_t* title_in_rgb = nullptr; // while colours vary in red, green and blue

    bool IsWide() const { return form <= Form::Integer; } // 16.16, in 32 bits
    bool IsOwnValue() const { return std::holds_alternative<OwnValue>(field); }
};

std::span<const BrushControl> brush_controls();
const BrushControl* brush_control(uint16_t id); // null: there is none

// The row of an expression stands above the amount by which the stroke's direction drives the same value, which means
// nothing unless the expression says so. Null: this is no such amount.
const BrushControl* expression_above(const BrushControl& amount);
