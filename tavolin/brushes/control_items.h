#pragma once

#include "tavolin/brushes/control_table.h"
#include "tavolin/brushes/variant_texts.h"
#include "tavolin/interface/palette_item.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

// What a palette shows of the brush's controls (see brushes/control_table.h). Items ask for their values when they
// draw, and grey with the object of their control.

std::unique_ptr<PaletteItem> make_control_slider(const BrushControl& control);
std::unique_ptr<PaletteItem> make_control_check_box(const BrushControl& control);

// One of the names that a control may have, or of those that suit the brush; their numbers lie `offset` above the
// control's.
std::unique_ptr<PaletteItem> make_control_choice(const BrushControl& control, VariantNames names, int offset = 0,
                                                 bool (*suits)(int value) = nullptr);

// A value that has functions of its own.
struct BrushValue {
    const wchar_t* title;
    NumberForm form;
    float least, greatest;
    bool by_factors; // small values need finer steps
    float (*get)();
    void (*set)(float value);
    void (*commit)();
    int16_t object;
};
std::unique_ptr<PaletteItem> make_value_slider(const BrushValue& value);

struct SwitchRow {
    const wchar_t* title; // the key of its text in "Brush Controls"
    std::function<bool()> is_on;
    std::function<void(bool on)> turn;
    int16_t object = kNoObjectId;
};
std::unique_ptr<PaletteItem> make_check_box(SwitchRow row);

struct Choice {
    int value;
    std::wstring text;
};
struct ChoiceRow {
    const wchar_t* title;
    std::function<std::vector<Choice>()> choices;
    std::function<int()> current;
    std::function<void(int value)> choose;
    int16_t object = kNoObjectId;
};
std::unique_ptr<PaletteItem> make_choice(ChoiceRow row);

// The way that wet paint flows, as an arrow to turn.
std::unique_ptr<PaletteItem> make_wind_dial();

// One dab of the brush as large as the picture shows it; a click changes to its sizes, then to its squeeze.
std::unique_ptr<PaletteItem> make_dab_preview();

std::unique_ptr<PaletteItem> make_section_title(const std::wstring& title);

std::wstring control_text(const wchar_t* key);
std::wstring choice_text(const char* name); // "StaticBristle": "Static Bristle"
