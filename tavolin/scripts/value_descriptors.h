#pragma once

#include "tavolin/scripts/script_session.h"

#include <functional>
#include <string>
#include <string_view>

// What a script holds, for lists of it: its records, and the values that each of them recorded.

enum class ScriptValueKind : int16_t {
    Command = 0,
    Flag,     // 16 bits: on or off
    Short,    // 16 bits
    Long,     // 32 bits
    Fixed,    // 16.16
    Fraction, // 2.30
    Float,
    Double,
    Colour, // 0x00RRGGBB
    Text,   // its length, then that many bytes
    Block,  // only its command understands it
};

struct ScriptValueDescriptor {
    std::wstring name;
    ScriptPosition position = 0; // in the script
    int32_t size = 0;            // bytes there
    ScriptValueKind kind = ScriptValueKind::Command;
    int16_t depth = 0;
    bool opened = false;        // a command that shows what is in it
    double least = 1, most = 0; // of a number; the wrong way round: any
};

// --- What a command calls in mode Describe, before it reads the value. Names are the words of its line of text.

void script_describe_flag(std::string_view name, ScriptPosition position);
void script_describe_short_pair(std::string_view name, ScriptPosition position, int16_t least, int16_t most);
void script_describe_long_range(std::string_view name, ScriptPosition position, int32_t least = 1, int32_t most = 0);
void script_describe_long(std::string_view name, ScriptPosition position, Fixed least, Fixed most); // 16.16
void script_describe_fixed230_range(std::string_view name, ScriptPosition position, int32_t least, int32_t most);
void script_describe_float_pair(std::string_view name, ScriptPosition position, float least, float most);
void script_describe_double_pair(std::string_view name, ScriptPosition position, double least, double most);
void script_describe_action(std::string_view name, ScriptPosition position); // a colour
void script_describe_bytes(std::string_view name, ScriptPosition position, int32_t size);

// --- What lists call

using ScriptValueSink = std::function<void(ScriptValueDescriptor value)>;

// The values of the record whose header has just been read; the session stands behind it afterwards. A command that
// says nothing of its values is described by its line of text. False: the record cannot be read.
bool describe_script_record(ScriptSession& script, const ScriptRecordHeader& header, const ScriptValueSink& sink);

std::wstring script_record_name(const ScriptRecordHeader& header);
