#pragma once

#include "tavolin/scripts/script_commands.h"

#include <functional>

// A value of a brush in scripts: its number in records, its word in texts, and how texts show it.
struct ControlRecord {
    enum class Form { Percent = 1, Degrees, Real, Integer, CheckBox, PopUp };

    uint16_t id;
    const char* keyword;
    Form form;

    bool IsWide() const { return form <= Form::Integer; } // 16.16, in 32 bits
};

// The script command of one control. Playing hands over the recorded value.
bool run_control_command(const ScriptCall& call, const ControlRecord& control, ScriptCommandProc proc,
                         const std::function<void(Fixed value)>& play);

// A length in pixels, as large as a script that plays into another area makes it.
Fixed played_length(const ScriptCall& call, Fixed length);
