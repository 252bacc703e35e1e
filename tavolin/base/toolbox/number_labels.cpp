#include "tavolin/base/toolbox/number_labels.h"

#include "platform/toolbox/text.h"
#include "tavolin/base/toolbox/pascal_strings.h"

#include <algorithm>
#include <cstdio>

namespace
{

void store_with_percent(std::string text, PascalBuffer out, bool percent)
{
    string_to_pstring(percent ? text + '%' : text, out);
}

// For numbers that have a decimal point.
void trim_trailing_zeros(std::string& number)
{
    number.resize(number.find_last_not_of('0') + 1);
    if (number.ends_with('.'))
        number.pop_back();
}

} // namespace

char decimal_separator()
{
    static const char separator = [] {
        const Handle format = GetIntlResource(0);
        return format && *format ? char(**format) : '.';
    }();
    return separator;
}

void localize_decimal_point(std::string& number)
{
    std::ranges::replace(number, '.', decimal_separator());
}

void format_int_width3(int16_t value, PascalBuffer out, bool percent)
{
    std::string text = std::to_string(value);
    text.insert(0, text.size() < 3 ? 3 - text.size() : 0, ' ');
    store_with_percent(text, out, percent);
}

void format_int_left(int16_t value, PascalBuffer out, bool percent)
{
    store_with_percent(std::to_string(value), out, percent);
}

std::string format_real_short(float value, bool percent)
{
    const char* const format = value < 100 ? "%2.2f" : value < 1000 ? "%3.1f" : "%4.0f";
    char text[64];
    std::string number(text, size_t(std::snprintf(text, sizeof text, format, double(value))));
    if (value < 1000) {
        trim_trailing_zeros(number);
        localize_decimal_point(number);
    }
    return percent ? number + '%' : number;
}
