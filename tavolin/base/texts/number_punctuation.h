#pragma once

#include <locale>

// Punctuation of numbers in files, whatever the user's own is: one decimal point, no grouping.
template <class Character>
class ForcedDecimalPointPunctuation : public std::numpunct<Character>
{
public:
    explicit ForcedDecimalPointPunctuation(Character decimalPoint) : m_decimal_point(decimalPoint) {}

protected:
    Character do_decimal_point() const override { return m_decimal_point; }

private:
    Character m_decimal_point;
};

// For what a person reads; the classic one when the desktop names a locale that is not installed.
const std::locale& users_locale();

// The user's locale with that punctuation for wide text.
std::locale imbue_forced_decimal_point(wchar_t decimalPoint);
