#include "tavolin/base/toolbox/typed_numbers.h"

#include "tavolin/base/toolbox/number_labels.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <string>

namespace
{

constexpr std::string_view signs = ".,", digits = "0123456789";

bool may_part_thousands(std::string_view text, size_t sign)
{
    const size_t after = std::min(text.find_first_not_of(digits, sign + 1), text.size());
    const bool leading_zero = text.find_first_of("123456789") > sign;
    return text[sign] != decimal_separator() && !leading_zero && after - sign == 4;
}

} // namespace

std::optional<TypedNumber> read_plain_number(std::string_view text)
{
    text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
    if (text.starts_with('+'))
        text.remove_prefix(1);
    double value = 0;
    const auto [end, problem] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (problem != std::errc() || !std::isfinite(value))
        return std::nullopt;
    return TypedNumber{value, text.substr(size_t(end - text.data()))};
}

std::optional<TypedNumber> read_typed_number(std::string_view text)
{
    const size_t sign = text.find_first_of(signs);
    if (sign == text.npos)
        return read_plain_number(text);
    if (may_part_thousands(text, sign))
        return std::nullopt;
    std::string with_point(text);
    with_point[sign] = '.';
    const std::optional<TypedNumber> number = read_plain_number(with_point);
    if (!number || number->rest.find_first_of(signs) == 0)
        return std::nullopt;
    return TypedNumber{number->value, text.substr(text.size() - number->rest.size())};
}
