#include "tavolin/base/dialogs/number_items.h"

#include "platform/toolbox/dialogs.h"
#include "tavolin/base/dialogs/units.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/number_labels.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/base/toolbox/typed_numbers.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <optional>
#include <string>

namespace
{

constexpr int16_t messages = 1; // string list
constexpr int16_t out_of_range = 13;
constexpr int16_t not_a_number = 87;

void set_text(Handle item, std::string number)
{
    localize_decimal_point(number);
    uint8_t text[256];
    string_to_pstring(number, text);
    SetDialogItemText(item, text);
}

std::string with_decimals(double value, int decimals)
{
    char text[400]; // the largest numbers have more than 300 digits
    std::snprintf(text, sizeof text, "%.*f", std::clamp(decimals, 0, 9), value);
    return text;
}

std::string text_of(Handle item)
{
    uint8_t text[256];
    GetDialogItemText(item, text);
    return pstring_to_string(text);
}

// The whole text has to be a number, but for blanks and a percent sign at its end.
std::optional<double> parse_number(std::string text)
{
    text.erase(text.find_last_not_of(' ') + 1);
    if (text.empty())
        return 0;
    const std::optional<TypedNumber> number = read_typed_number(text);
    return number && (number->rest.empty() || number->rest == "%") ? std::optional(number->value) : std::nullopt;
}

} // namespace

void set_item_text_real(Handle item, double value)
{
    set_text(item, with_decimals(value, 1));
}

void set_item_text_fixed(Handle item, double value, int decimals)
{
    set_text(item, with_decimals(value, decimals));
}

void set_item_text_long(Handle item, int32_t value)
{
    set_text(item, std::to_string(value));
}

void set_item_real(Handle item, double value, int16_t unit)
{
    if (unit == kPixels) {
        set_text(item, with_decimals(std::round(value), 0));
        return;
    }
    std::string number = with_decimals(value, 3);
    while (number.back() == '0' && number[number.size() - 2] != '.')
        number.pop_back();
    set_text(item, number);
}

double get_item_real(Handle item)
{
    const std::string text = text_of(item);
    const std::optional<TypedNumber> number = read_typed_number(text);
    return number ? number->value : 0;
}

bool get_item_real_checked(Handle item, double& value, double minimum, double maximum, bool warn)
{
    uint8_t text[256];
    GetDialogItemText(item, text);
    return parse_real_in_range(text, value, minimum, maximum, warn);
}

bool parse_real_in_range(ConstPascal text, double& value, double minimum, double maximum, bool warn)
{
    const bool limited = maximum >= minimum;
    const std::optional<double> number = parse_number(pstring_to_string(text));
    if (number && (!limited || (*number >= minimum && *number <= maximum))) {
        value = *number;
        return true;
    }
    if (warn && limited)
        alert_ind_string(messages, number ? out_of_range : not_a_number);
    return false;
}
