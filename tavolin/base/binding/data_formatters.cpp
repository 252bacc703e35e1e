#include "tavolin/base/binding/data_formatters.h"

#include "bristlon/shared/fixed_math.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/texts/number_punctuation.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/number_labels.h"
#include "tavolin/base/toolbox/typed_numbers.h"

#include <algorithm>
#include <cmath>
#include <iomanip>
#include <limits>
#include <numbers>
#include <optional>
#include <sstream>

namespace Framework
{

namespace
{

using DataBinding::TypedDataSource;
using FixedSource = TypedDataSource<int32_t>;

constexpr double one = 65536;

float from_fixed(int32_t value)
{
    return float(value / one);
}

FixedSource* fixed_source(IDataSource& source)
{
    return dynamic_cast<FixedSource*>(&source);
}

bool is_one_of(const wchar_t* characters, wchar_t character)
{
    return std::wstring_view(characters).find(character) != std::wstring_view::npos;
}

// 0 when the text has none.
float read_number(const std::wstring& text)
{
    constexpr double most = std::numeric_limits<float>::max();
    const std::string narrow = wide_to_utf8(text);
    const std::optional<TypedNumber> number = read_plain_number(narrow);
    return number ? float(std::clamp(number->value, -most, most)) : 0;
}

std::wstring number_text(double value, int decimals, const std::locale& punctuation = std::locale::classic())
{
    std::wostringstream text;
    text.imbue(punctuation);
    text << std::fixed << std::setprecision(decimals) << value;
    return text.str();
}

std::wstring without(std::wstring text, wchar_t character)
{
    std::erase(text, character);
    return text;
}

std::optional<std::wstring> read_text(IDataSource& source)
{
    if (const auto* text = dynamic_cast<TypedDataSource<std::wstring>*>(&source))
        return text->GetValue();
    if (const auto* text = dynamic_cast<TypedDataSource<TNxStringUTF8>*>(&source))
        return std::wstring(text->GetValue());
    return std::nullopt;
}

void store_text(const std::wstring& value, IDataSource& source)
{
    if (auto* text = dynamic_cast<TypedDataSource<std::wstring>*>(&source))
        text->SetValue(value);
    else if (auto* other = dynamic_cast<TypedDataSource<TNxStringUTF8>*>(&source))
        other->SetValue(value);
}

std::wstring preset_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"FileNewPreset", key);
}

struct ResolutionPreset {
    const wchar_t* key;
    float pixels_per_inch;
};
constexpr ResolutionPreset resolution_presets[] = {{L"Screen", 96}, {L"Print", 150}, {L"HighQuality", 300}};

} // namespace

// --- Limits and steps

float MaskedEditDataFormatter::Limited(float value) const
{
    return std::max(std::min(value, m_maximum), m_minimum);
}

int MaskedEditDataFormatter::Precision() const
{
    constexpr int16_t most_decimals = 9;
    return std::clamp<int16_t>(m_precision, 0, most_decimals);
}

float MaskedEditDataFormatter::Stepped(float value, bool up) const
{
    return up ? std::min(value + m_step, m_maximum) : std::max(value - m_step, m_minimum);
}

void MaskedEditDataFormatter::Step(IDataSource& source, bool up) const
{
    if (FixedSource* const fixed = fixed_source(source))
        fixed->SetValue(to_fixed(Stepped(from_fixed(fixed->GetValue()), up)));
}

// --- Numbers

bool FloatDataFormatter::IsCharAllowed(wchar_t character) const
{
    return is_one_of(L"-1234567890.,", character);
}

std::wstring FloatDataFormatter::Format(IDataSource& source, const IFormatHost*)
{
    float value = 0;
    if (const auto* real = dynamic_cast<TypedDataSource<float>*>(&source))
        value = real->GetValue();
    else if (const FixedSource* const fixed = fixed_source(source))
        value = from_fixed(fixed->GetValue());
    std::wstring text = number_text(value / GetScale(), Precision());
    std::ranges::replace(text, L'.', wchar_t(decimal_separator()));
    return text;
}

void FloatDataFormatter::Store(float shown, IDataSource& source) const
{
    const float value = Limited(shown) * GetScale();
    if (auto* real = dynamic_cast<TypedDataSource<float>*>(&source))
        real->SetValue(value);
    else if (FixedSource* const fixed = fixed_source(source))
        fixed->SetValue(to_fixed(value));
}

// Whichever decimal sign the painter types: groups have no use here.
void FloatDataFormatter::Parse(const std::wstring& text, IDataSource& source)
{
    std::wstring number = text;
    std::ranges::replace(number, L',', L'.');
    Store(read_number(number), source);
}

void FloatDataFormatter::Step(IDataSource& source, bool up) const
{
    if (FixedSource* const fixed = fixed_source(source))
        fixed->SetValue(to_fixed(Stepped(from_fixed(fixed->GetValue()) / GetScale(), up) * GetScale()));
}

bool UnsignedIntegerDataFormatter::IsCharAllowed(wchar_t character) const
{
    return is_one_of(L"1234567890", character);
}

std::wstring MeasureDataFormatter::Format(IDataSource& source, const IFormatHost*)
{
    const FixedSource* const fixed = fixed_source(source);
    const float value = fixed ? from_fixed(fixed->GetValue()) / GetScale() : 0;
    return number_text(value, Precision(), users_locale()) + L' ' + StringTable::Instance().Lookup(L"General", m_unit);
}

// What it wrote reads as the same number.
void MeasureDataFormatter::Parse(const std::wstring& text, IDataSource& source)
{
    const auto& punctuation = std::use_facet<std::numpunct<wchar_t>>(users_locale());
    std::wstring number = punctuation.grouping().empty() ? text : without(text, punctuation.thousands_sep());
    std::ranges::replace(number, punctuation.decimal_point(), L'.');
    Store(read_number(number), source);
}

bool ExpDataFormatter::IsCharAllowed(wchar_t character) const
{
    return is_one_of(L"-1234567890.,", character);
}

std::wstring ExpDataFormatter::Format(IDataSource& source, const IFormatHost*)
{
    const FixedSource* const fixed = fixed_source(source);
    return number_text(fixed ? std::exp(from_fixed(fixed->GetValue())) / GetScale() : 0, Precision(), users_locale());
}

// With the point or the comma as decimal sign, whichever gives more: the other one then groups digits.
void ExpDataFormatter::Parse(const std::wstring& text, IDataSource& source)
{
    FixedSource* const fixed = fixed_source(source);
    if (!fixed)
        return;
    const float with_point = read_number(text.find(L'.') != std::wstring::npos ? without(text, L',') : text);
    std::wstring other = without(text, L'.');
    std::ranges::replace(other, L',', L'.');
    const float with_comma = text.find(L',') != std::wstring::npos ? read_number(other) : 0;
    const float value = GetScale() * (std::abs(with_comma) > std::abs(with_point) ? with_comma : with_point);
    fixed->SetValue(to_fixed(value > 0 ? Limited(std::log(value)) : Minimum()));
}

bool PercentDataFormatter::IsCharAllowed(wchar_t character) const
{
    return is_one_of(L"-1234567890%", character);
}

std::wstring PercentDataFormatter::Format(IDataSource& source, const IFormatHost*)
{
    const FixedSource* const fixed = fixed_source(source);
    const int percent = fixed ? int(from_fixed(fixed->GetValue()) * 100 + 0.5F) : 0;
    return std::to_wstring(percent) + StringTable::Instance().Lookup(L"NTS_General", L"Percent");
}

void PercentDataFormatter::Parse(const std::wstring& text, IDataSource& source)
{
    constexpr float keeps_whole_percents = 0.005F; // when they are cut again
    if (FixedSource* const fixed = fixed_source(source))
        fixed->SetValue(to_fixed(Limited((read_number(text) + keeps_whole_percents) / 100)));
}

bool DegreeDataFormatter::IsCharAllowed(wchar_t character) const
{
    return is_one_of(L"1234567890", character);
}

std::wstring DegreeDataFormatter::Format(IDataSource& source, const IFormatHost*)
{
    const FixedSource* const fixed = fixed_source(source);
    const double degrees = fixed ? fixed->GetValue() / one * 180 / std::numbers::pi : 0;
    return number_text(degrees, 0) + StringTable::Instance().Lookup(L"General", L"Degrees");
}

void DegreeDataFormatter::Parse(const std::wstring& text, IDataSource& source)
{
    if (FixedSource* const fixed = fixed_source(source))
        fixed->SetValue(to_fixed(Limited(float(read_number(text) * std::numbers::pi / 180))));
}

// --- Texts

std::wstring StringDataFormatter::Format(IDataSource& source, const IFormatHost*)
{
    return read_text(source).value_or(std::wstring());
}

void StringDataFormatter::Parse(const std::wstring& text, IDataSource& source)
{
    store_text(text, source);
}

bool PresetDataFormatter::IsCharAllowed(wchar_t character) const
{
    return !is_one_of(L"'\"\\/*?<>()&|", character);
}

bool PathDataFormatter::IsCharAllowed(wchar_t character) const
{
    constexpr size_t longest_to_edit = 150;
    return !is_one_of(L"'\"\\/*?<>|", character) &&
           !(m_path.size() > longest_to_edit && feature_enabled("Chromeless-Mode"));
}

std::wstring PathDataFormatter::Format(IDataSource& source, const IFormatHost* host)
{
    constexpr size_t dots = 3;
    m_path = read_text(source).value_or(m_path);
    const auto* const field = dynamic_cast<const IPathDataFormatterHost*>(host);
    m_clipped = field && field->ShortensPath() && !field->FitsText(m_path);
    if (!m_clipped)
        return m_path;
    std::wstring end = m_path;
    while (!end.empty() && !field->FitsText(end))
        end.erase(0, 1);
    return end.size() > dots ? L"..." + end.substr(dots) : end;
}

// What is left of a clipped path is no path.
void PathDataFormatter::Parse(const std::wstring& text, IDataSource& source)
{
    if (!m_clipped)
        m_path = text;
    store_text(m_path, source);
}

// --- Presets of new documents

std::wstring OrientationDataFormatter::Format(IDataSource& source, const IFormatHost*)
{
    const auto* const landscape = dynamic_cast<TypedDataSource<bool>*>(&source);
    return landscape ? preset_text(landscape->GetValue() ? L"Landscape" : L"Portrait") : std::wstring();
}

void OrientationDataFormatter::Parse(const std::wstring& text, IDataSource& source)
{
    if (auto* const landscape = dynamic_cast<TypedDataSource<bool>*>(&source))
        landscape->SetValue(text == preset_text(L"Landscape"));
}

std::wstring ResolutionDataFormatter::Format(IDataSource& source, const IFormatHost*)
{
    constexpr float tolerance = 0.1F;
    const auto* const resolution = dynamic_cast<TypedDataSource<float>*>(&source);
    for (const ResolutionPreset& preset : resolution_presets)
        if (resolution && std::abs(resolution->GetValue() - preset.pixels_per_inch) < tolerance)
            return preset_text(preset.key);
    return {};
}

void ResolutionDataFormatter::Parse(const std::wstring& text, IDataSource& source)
{
    auto* const resolution = dynamic_cast<TypedDataSource<float>*>(&source);
    for (const ResolutionPreset& preset : resolution_presets)
        if (resolution && text == preset_text(preset.key))
            resolution->SetValue(preset.pixels_per_inch);
}

} // namespace Framework
