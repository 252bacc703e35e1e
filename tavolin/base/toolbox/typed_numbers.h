#pragma once

#include <optional>
#include <string_view>

// Numbers as a person types them. Whole ones in dialogs are read by item_numbers.h.

struct TypedNumber {
    double value;
    std::string_view rest; // of the text: a unit, perhaps
};

// The point and the comma both are decimal signs, since groups of digits are of no use here. But "1,200" where numbers
// have a point, or "1.200" where they have a comma, may mean either: that is no number.
std::optional<TypedNumber> read_typed_number(std::string_view text);

// With a decimal point alone, as far as the text continues a number.
std::optional<TypedNumber> read_plain_number(std::string_view text);
