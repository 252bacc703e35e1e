#include "tavolin/framework/core/unit_value.h"

#include "platform/drawing/theme.h"
#include "tavolin/base/texts/delimited_values.h"
#include "tavolin/framework/core/window_areas.h"

#include <algorithm>
#include <cmath>
#include <cwchar>
#include <limits>
#include <optional>
#include <utility>

namespace Utility
{

namespace
{

constexpr std::pair<const wchar_t*, UnitKind> unit_names[] = {
    {L"px", UnitKind::Pixels},       {L"cm", UnitKind::Centimetres},      {L"mm", UnitKind::Millimetres},
    {L"in", UnitKind::Inches},       {L"u", UnitKind::LayoutUnits},       {L"%w", UnitKind::ScreenWidth},
    {L"%h", UnitKind::ScreenHeight}, {L"%aw", UnitKind::MainWindowWidth}, {L"%ah", UnitKind::MainWindowHeight},
};

std::optional<float> leading_number(const std::wstring& text)
{
    const size_t start = text.find_first_not_of(L' ');
    if (start == text.npos || !std::wcschr(L"+-.0123456789", text[start]))
        return {};
    wchar_t* end = nullptr;
    const float number = std::wcstof(text.c_str() + start, &end);
    return end == text.c_str() + start ? std::nullopt : std::optional(number);
}

int32_t percent_of(int32_t length, double number)
{
    return int32_t(std::clamp(length * (number * 0.01), double(INT32_MIN + 1), double(INT32_MAX)));
}

double scaled_length(UnitKind kind, double number)
{
    constexpr double inches_in_millimetre = 0.0393700787, inches_in_centimetre = 0.393700787;
    switch (kind) {
    case UnitKind::Pixels:
        return number * theme::scale();
    case UnitKind::Centimetres:
        return number * layout_pixels_per_inch() * inches_in_centimetre;
    case UnitKind::Millimetres:
        return number * layout_pixels_per_inch() * inches_in_millimetre;
    case UnitKind::Inches:
        return number * layout_pixels_per_inch();
    case UnitKind::LayoutUnits:
        return number * layout_unit();
    case UnitKind::ScreenWidth:
        return percent_of(get_main_screen_rect().width, number);
    case UnitKind::ScreenHeight:
        return percent_of(get_main_screen_rect().height, number);
    case UnitKind::MainWindowWidth:
        return percent_of(get_main_window_rect().width, number);
    case UnitKind::MainWindowHeight:
        return percent_of(get_main_window_rect().height, number);
    }
    return number;
}

constexpr std::pair<const wchar_t*, uint32_t> alignment_words[][5] = {
    {{L"left", TextAlignment::Left}, {L"right", TextAlignment::Right}, {L"h-center", TextAlignment::HorizontalCentre}},
    {{L"top", TextAlignment::Top}, {L"bottom", TextAlignment::Bottom}, {L"v-center", TextAlignment::VerticalCentre}},
    {{L"truncate", TextAlignment::Truncate},
     {L"ellipsis", TextAlignment::Ellipsis},
     {L"wrap", TextAlignment::Wrap},
     {L"fit", TextAlignment::Fit},
     {L"scale", TextAlignment::Scale}},
};

constexpr uint32_t alignment_groups[] = {0x7, 0xF8, 0x700};

} // namespace

UnitKind classify_unit_text(const std::wstring& text)
{
    for (const auto& [name, kind] : unit_names)
        if (text.find(name) != text.npos)
            return kind;
    return UnitKind::Pixels;
}

float evaluate_unit_text_exactly(const std::wstring& text)
{
    const std::optional<float> number = leading_number(text);
    return number ? float(scaled_length(classify_unit_text(text), *number)) : float(kUnset);
}

int32_t evaluate_unit_text(const std::wstring& text)
{
    constexpr float most = 1 << 30;
    const float length = evaluate_unit_text_exactly(text);
    if (length == float(kUnset) || std::isnan(length))
        return kUnset;
    return int32_t(std::clamp(length, -most, most));
}

std::wstring field_text(const std::wstring& text, const std::wstring& key)
{
    return extract_delimited_value_w(text, key, L';');
}

std::string field_text(const std::string& text, const std::string& key)
{
    return extract_delimited_value(text, key, ';');
}

Size Size::FromText(const std::wstring& text)
{
    const auto value_of = [&](const wchar_t* key) {
        const size_t found = text.find(key);
        if (found == text.npos)
            return kUnset;
        const size_t start = found + std::wcslen(key);
        return evaluate_unit_text(text.substr(start, text.find(L';', start) - start));
    };
    if (text.find(L"x:") == text.npos && text.find(L"y:") == text.npos) {
        const int32_t both = evaluate_unit_text(text);
        return {both, both};
    }
    return {value_of(L"x:"), value_of(L"y:")};
}

std::wstring Size::ToText() const
{
    const auto at_scale_one = [](int32_t length) {
        return std::to_wstring(length == kUnset ? length : int32_t(std::lround(length / theme::scale())));
    };
    if (x == y)
        return at_scale_one(x);
    return L"x: " + at_scale_one(x) + L"px; y: " + at_scale_one(y) + L"px;";
}

Size parse_extent_pair(const std::string& text, double factor)
{
    if (text == "default" || text == "true") {
        const auto both = int32_t(layout_unit() * factor);
        return {both, both};
    }
    return Size::FromText(std::wstring(text.begin(), text.end()));
}

TextAlignment TextAlignment::FromText(const std::wstring& text)
{
    TextAlignment alignment;
    for (const auto& group : alignment_words)
        for (const auto& [word, bit] : group)
            if (word && text.find(word) != text.npos) {
                alignment.bits |= bit;
                break;
            }
    return alignment;
}

std::wstring TextAlignment::ToText() const
{
    constexpr std::pair<uint32_t, const wchar_t*> words[] = {
        {Left, L"left;"},         {Right, L"right;"},       {HorizontalCentre, L"h-center;"},
        {Truncate, L"truncate;"}, {Ellipsis, L"ellipsis;"}, {Wrap, L"wrap;"},
        {Top, L"top;"},           {Bottom, L"bottom;"},     {VerticalCentre, L"v-center"},
        {Fit, L"fit;"},           {Scale, L"scale;"},
    };
    std::wstring text;
    for (const auto& [bit, word] : words)
        if (bits & bit)
            text += word;
    return text;
}

void TextAlignment::Merge(TextAlignment other)
{
    for (const uint32_t group : alignment_groups)
        if (other.bits & group)
            bits = (bits & ~group) | (other.bits & group);
}

void inflate_rect_centered(Bounds& bounds, int32_t dx, int32_t dy)
{
    bounds = {bounds.x - dx / 2, bounds.y - dy / 2, bounds.width + dx, bounds.height + dy};
}

} // namespace Utility
