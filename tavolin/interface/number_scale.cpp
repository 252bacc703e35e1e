#include "tavolin/interface/number_scale.h"

#include "platform/toolbox/text.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/number_labels.h"
#include "tavolin/base/toolbox/typed_numbers.h"

#include <algorithm>
#include <cmath>
#include <cwchar>
#include <numbers>

namespace
{

constexpr float endless_way = 10;
constexpr double degree = std::numbers::pi / 180;

// Of the number that the text shows.
double unit_of(NumberForm form)
{
    return form == NumberForm::Percent ? 0.01 : form == NumberForm::Degrees ? degree : 1;
}

} // namespace

std::wstring number_text(float value, NumberForm form)
{
    if (form == NumberForm::Way)
        return value >= endless_way ? StringTable::Instance().Lookup(L"Brush Controls", L"Never")
                                    : std::to_wstring(std::lround(std::exp(value)));
    const double shown = value / unit_of(form);
    const bool fine = form == NumberForm::Number, tenths = std::abs(shown) < 10 || std::lround(shown * 10) % 10 != 0;
    const int decimals = !fine ? 0 : std::abs(shown) < 0.1 && value != 0 ? 3 : tenths ? 1 : 0;
    wchar_t text[32];
    std::swprintf(text, std::size(text), L"%.*f%ls", decimals, shown,
                  form == NumberForm::Percent   ? L"%"
                  : form == NumberForm::Degrees ? L"\u00B0"
                                                : L"");
    std::ranges::replace(text, L'.', wchar_t(decimal_separator()));
    return text;
}

std::optional<float> typed_number(const std::wstring& text, NumberForm form)
{
    const std::string narrow = wide_to_utf8(text);
    const std::optional<TypedNumber> typed = read_typed_number(narrow);
    if (!typed)
        return std::nullopt;
    const double number = typed->value;
    return float(form == NumberForm::Way ? std::log(std::max(number, 1.0)) : number * unit_of(form));
}

float NumberScale::PositionOf(float value) const
{
    const float inside = std::clamp(value, least, greatest);
    switch (way) {
    case Way::ByFactors:
        return std::log(inside / least) / std::log(greatest / least);
    case Way::Squared:
        return std::sqrt(inside / greatest);
    case Way::Even:
        break;
    }
    return (inside - least) / (greatest - least);
}

float NumberScale::ValueAt(float position) const
{
    switch (way) {
    case Way::ByFactors:
        return Rounded(least * std::exp(position * std::log(greatest / least)));
    case Way::Squared:
        return Rounded(position * position * greatest);
    case Way::Even:
        break;
    }
    return Rounded(least + position * (greatest - least));
}

float NumberScale::StepAt(float value) const
{
    if (step > 0)
        return step;
    if (form == NumberForm::Way)
        return 0.1f;
    if (form != NumberForm::Number)
        return float(unit_of(form));
    return value < 0.1f ? 0.001f : value >= 10 && way != Way::Even ? 1 : 0.1f;
}

float NumberScale::Rounded(float value) const
{
    const double unit = StepAt(value);
    return std::clamp(float(std::round(value / unit) * unit), least, greatest);
}
