#include "bristlon/shared/fixed_math.h"
#include "tavolin/base/binding/data_formatters.h"

#include <cmath>
#include <numbers>

using namespace Framework;
using DataBinding::DataSource;

namespace
{

std::wstring shown(IDataFormatter& formatter, IDataSource& source)
{
    return formatter.Format(source);
}

template <class Formatter>
Formatter with_limits(float minimum, float maximum)
{
    Formatter formatter;
    formatter.SetMinimum(minimum);
    formatter.SetMaximum(maximum);
    return formatter;
}

TEST(FloatDataFormatter, ReadsAndWritesWithinItsLimits)
{
    auto formatter = with_limits<FloatDataFormatter>(0, 100);
    DataSource<float> source("", 12.345F);
    EXPECT_EQ(shown(formatter, source), L"12.3");
    for (const auto& [text, value] : std::initializer_list<std::pair<const wchar_t*, float>>{
             {L"250", 100}, {L"-3", 0}, {L"1,5", 1.5F}, {L" 2.5 cm", 2.5F}, {L"ink", 0}, {L"1e99", 100}}) {
        formatter.Parse(text, source);
        EXPECT_EQ(source.GetValue(), value) << testing::PrintToString(std::wstring(text));
    }
    source.SetValue(5);
    formatter.Increment(source);
    EXPECT_EQ(source.GetValue(), 5) << "only fixed numbers have steps";
}

TEST(FloatDataFormatter, ScalesWhatIsStored)
{
    auto inches = with_limits<FloatDataFormatter>(1 / 300.F, 17);
    inches.SetScale(300);
    inches.SetPrecision(2);
    DataSource<int32_t> pixels("", 600 << 16);
    EXPECT_EQ(shown(inches, pixels), L"2.00");
    inches.Parse(L"1.5", pixels);
    EXPECT_EQ(pixels.GetValue(), 450 << 16);
    inches.Increment(pixels);
    EXPECT_EQ(pixels.GetValue(), 750 << 16);
}

TEST(ExpDataFormatter, ScalesWhatIsShown)
{
    auto size = with_limits<ExpDataFormatter>(-1, 7);
    size.SetScale(0.5F);
    DataSource<int32_t> half("", nearest_fixed(std::log(4)));
    EXPECT_EQ(shown(size, half), L"8.0");
    size.Parse(L"37", half);
    EXPECT_EQ(half.GetValue(), std::lround(std::log(18.5) * 65536));
}

TEST(ExpDataFormatter, TakesEitherDecimalSign)
{
    auto formatter = with_limits<ExpDataFormatter>(-2, 20);
    DataSource<int32_t> source("", 0);
    for (const auto& [text, value] : std::initializer_list<std::pair<const wchar_t*, double>>{
             {L"2,5", 2.5}, {L"2.5", 2.5}, {L"1.234,5", 1234.5}, {L"1,234.5", 1234.5}, {L"0", std::exp(-2)}}) {
        formatter.Parse(text, source);
        EXPECT_NEAR(source.GetValue() / 65536.0, std::log(value), 1e-4) << value;
    }
}

TEST(DataFormatters, KeepPercentsAndDegrees)
{
    auto percent = with_limits<PercentDataFormatter>(0, 1);
    auto degrees = with_limits<DegreeDataFormatter>(0, 7);
    DataSource<int32_t> source("", 0);
    for (int value = 0; value <= 100; ++value) {
        percent.Parse(std::to_wstring(value), source);
        EXPECT_EQ(shown(percent, source).substr(0, std::to_wstring(value).size()), std::to_wstring(value));
        degrees.Parse(std::to_wstring(value), source);
        EXPECT_NEAR(source.GetValue() / 65536.0, value * std::numbers::pi / 180, 1e-4);
    }
}

TEST(PathDataFormatter, ShowsTheEndOfALongPath)
{
    struct Field : IPathDataFormatterHost {
        bool FitsText(const std::wstring& text) const override { return text.size() <= 12; }
        bool ShortensPath() const override { return true; }
    };
    PathDataFormatter formatter;
    const std::wstring path = L"/home/ana/Pictures/harbour.rif";
    DataSource<std::wstring> source("", path);
    const Field field;
    EXPECT_EQ(formatter.Format(source, &field), L"...rbour.rif");
    formatter.Parse(L"...rbour.rif", source);
    EXPECT_EQ(source.GetValue(), path);
}

} // namespace
