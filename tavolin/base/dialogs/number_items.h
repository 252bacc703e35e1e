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

// Shows one decimal of a number, but stands for all of it until somebody types another one.
class RealItem
{
public:
    void Show(Handle item, double value)
    {
        set_item_text_real(item, value);
        m_shown = get_item_real(item);
        m_value = value;
    }
    double Value(double typed) const { return typed == m_shown ? m_value : typed; }
    bool Take(double typed) // false: it is there already
    {
        const bool is_other = typed != m_shown;
        if (is_other)
            m_shown = m_value = typed;
        return is_other;
    }

private:
    double m_shown = 0, m_value = 0;
};

// Digits, signs, an exponent, and a percent sign behind them; an empty text is 0. Without a minimum below the maximum
// any number will do. False, and `value` stays, for other texts and numbers out of range; `warn` tells the user.
bool get_item_real_checked(Handle item, double& value, double minimum, double maximum, bool warn);
bool parse_real_in_range(ConstPascal text, double& value, double minimum, double maximum, bool warn);
