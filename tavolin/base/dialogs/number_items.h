#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>

// Numbers in the text items of dialogs, with the user's decimal sign. Whole numbers with a message for wrong ones are
// in toolbox/item_numbers.h.

void set_item_text_real(Handle item, double value); // one decimal
void set_item_text_fixed(Handle item, double value, int decimals);
void set_item_text_long(Handle item, int32_t value);

// In a unit of units.h: pixels are whole, others have up to three decimals.
void set_item_real(Handle item, double value, int16_t unit);

double get_item_real(Handle item); // 0 for what is no number

// Digits, signs, an exponent, and a percent sign behind them; an empty text is 0. Without a minimum below the maximum
// any number will do. False, and `value` stays, for other texts and numbers out of range; `warn` tells the user.
bool get_item_real_checked(Handle item, double& value, double minimum, double maximum, bool warn);
bool parse_real_in_range(ConstPascal text, double& value, double minimum, double maximum, bool warn);
