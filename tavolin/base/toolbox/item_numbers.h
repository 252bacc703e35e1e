#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>

// Whole numbers that a person typed into the text item of a dialog. With a minimum above the maximum any number will
// do; otherwise a text that is no number, or one out of range, shows a message. False: `value` stays as it is.
bool get_item_short(Handle item, int16_t* value, int16_t minimum, int16_t maximum);
bool get_item_long(Handle item, int32_t* value, int32_t minimum, int32_t maximum);
