#pragma once

#include "tavolin/scripts/value_descriptors.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

// A script as a list of what it does. A command that is opened shows the values that it recorded, and an opened stroke
// its points. Everything works on the script's own bytes: whoever changes them writes them back.

using ScriptBytes = std::vector<uint8_t>;

std::unique_ptr<ScriptSession> read_script_bytes(ScriptBytes bytes);
ScriptBytes all_bytes_of(ScriptSession& script);

// Up to the first record that cannot be read.
std::vector<ScriptValueDescriptor> script_scan_values(const ScriptBytes& script);

// Whether the record at that position is opened is kept in the script. The answer is the changed word.
uint16_t toggle_opened(ScriptBytes& script, ScriptPosition record);

// The value as people read it.
std::wstring script_value_text(const ScriptBytes& script, const ScriptValueDescriptor& value);

// Reading and changing values. Numbers of all kinds are doubles here.
double script_number(const ScriptBytes& script, const ScriptValueDescriptor& value);
void set_script_number(ScriptBytes& script, const ScriptValueDescriptor& value, double number);
std::string script_name_value(const ScriptBytes& script, const ScriptValueDescriptor& value);
void set_script_name_value(ScriptBytes& script, const ScriptValueDescriptor& value,
                           const std::string& name); // may move what follows
