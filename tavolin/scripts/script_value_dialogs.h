#pragma once

#include "tavolin/scripts/script_items.h"

// Asks for another value in the place of a recorded one. False: it stays.
bool edit_script_value(ScriptBytes& script, const ScriptValueDescriptor& value);
