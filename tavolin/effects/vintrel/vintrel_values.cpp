#include "tavolin/effects/vintrel/vintrel_values.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <memory>
#include <numbers>
#include <vector>

namespace
{

constexpr int one = 4096;
constexpr double two_pi = 2 * std::numbers::pi;

int16_t saturated(int32_t value)
{
    return int16_t(std::clamp<int32_t>(value, INT16_MIN, INT16_MAX));
}

// Towards 0; no number becomes 0.
int16_t from_real(double value)
{
    const double scaled = value * one;
    return std::isnan(scaled) ? int16_t(0) : int16_t(std::clamp<double>(scaled, INT16_MIN, INT16_MAX));
}

template <class Function>
void each(const int16_t* a, int16_t* result, size_t count, const Function& function)
{
    for (size_t i = 0; i < count; ++i)
        result[i] = function(a[i]);
}

template <class Function>
void each(const int16_t* a, const int16_t* b, int16_t* result, size_t count, const Function& function)
{
    for (size_t i = 0; i < count; ++i)
        result[i] = function(a[i], b[i]);
}

int16_t quotient(int32_t a, int32_t b)
{
    return b == 0 ? (a < 0 ? int16_t(INT16_MIN) : int16_t(INT16_MAX)) : saturated(a * one / b);
}

int16_t angle(int16_t a, int16_t b)
{
    const double radians = std::atan2(double(a), double(b));
    return int16_t((radians < 0 ? radians + two_pi : radians) * one / two_pi);
}

// Slow functions of one value are looked up.
class Table
{
public:
    explicit Table(double (*function)(double))
    {
        for (int value = INT16_MIN; value <= INT16_MAX; ++value)
            m_values[size_t(uint16_t(value))] = from_real(function(double(value) / one));
    }

    void Apply(const int16_t* a, int16_t* result, size_t count) const
    {
        each(a, result, count, [this](int16_t value) { return m_values[uint16_t(value)]; });
    }

private:
    std::vector<int16_t> m_values = std::vector<int16_t>(0x10000);
};

const Table& table_of(VintrelOperator operation)
{
    static const Table logarithm([](double a) { return a < 0 ? 0.0 : std::log(a); });
    static const Table exponential([](double a) { return std::exp(a); });
    static const Table sine([](double a) { return std::sin(a); });
    static const Table cosine([](double a) { return std::cos(a); });
    static const Table square_root([](double a) { return a < 0 ? 0.0 : std::sqrt(a); });
    static const Table wave([](double a) { return std::sin(a * two_pi) / 2 + 0.5; });
    static const Table cosine_wave([](double a) { return std::cos(a * two_pi) / 2 + 0.5; });
    switch (operation) {
    case VintrelOperator::Logarithm:
        return logarithm;
    case VintrelOperator::Exponential:
        return exponential;
    case VintrelOperator::Sine:
        return sine;
    case VintrelOperator::Cosine:
        return cosine;
    case VintrelOperator::SquareRoot:
        return square_root;
    case VintrelOperator::Wave:
        return wave;
    default:
        return cosine_wave;
    }
}

// The mean of `a` between the places that `b` gives for a pixel and for the next one, each pixel weighed by the part of
// it that lies between them. Places are parts of the row.
void resample(const int16_t* a, const int16_t* b, int16_t* result, size_t count)
{
    std::vector<int32_t> sums(count + 1); // of all pixels before
    for (size_t i = 0; i < count; ++i)
        sums[i + 1] = sums[i] + a[i];
    const auto length = int32_t(count);
    int32_t last_fraction = 0;
    for (size_t i = 0; i < count; ++i) {
        const int32_t here = b[i], next = i + 1 < count ? b[i + 1] : here + last_fraction;
        const int32_t from = length * std::clamp(std::min(here, next), 0, one - 1);
        const int32_t to = length * std::clamp(std::max(here, next), 0, one - 1);
        const auto first = size_t(from / one), last = size_t(to / one);
        const int32_t skipped = from % one, taken = last_fraction = to % one;
        const int32_t weight = (to - from) / 2;
        if (first == last || weight == 0) {
            result[i] = a[first];
            continue;
        }
        const int64_t sum =
            ((one - skipped) * a[first] >> 12) + (sums[last] - sums[first + 1]) + (taken * a[last] >> 12);
        result[i] = int16_t(sum * (one / 2) / weight);
    }
}

} // namespace

void vintrel_compute(VintrelOperator operation, const int16_t* const* operands, int16_t* result, size_t count)
{
    const int16_t *const a = operands[0], *const b = operands[1];
    switch (operation) {
    case VintrelOperator::Add:
        return each(a, b, result, count, [](int32_t a, int32_t b) { return saturated(a + b); });
    case VintrelOperator::Subtract:
        return each(a, b, result, count, [](int32_t a, int32_t b) { return saturated(a - b); });
    case VintrelOperator::Multiply:
        return each(a, b, result, count, [](int32_t a, int32_t b) { return saturated((a * b + one / 2) >> 12); });
    case VintrelOperator::Divide:
        return each(a, b, result, count, quotient);
    case VintrelOperator::Mix:
        for (size_t i = 0; i < count; ++i)
            result[i] = saturated(b[i] + (((a[i] - b[i]) * operands[2][i] + one / 2) >> 12));
        return;
    case VintrelOperator::Min:
        return each(a, b, result, count, [](int16_t a, int16_t b) { return std::min(a, b); });
    case VintrelOperator::Max:
        return each(a, b, result, count, [](int16_t a, int16_t b) { return std::max(a, b); });
    case VintrelOperator::Power:
        return each(a, b, result, count,
                    [](int16_t a, int16_t b) { return from_real(std::pow(double(a) / one, double(b) / one)); });
    case VintrelOperator::ArcTangent:
        return each(a, b, result, count,
                    [](int16_t a, int16_t b) { return from_real(std::atan2(double(a), double(b))); });
    case VintrelOperator::Angle:
        return each(a, b, result, count, angle);
    case VintrelOperator::Step:
        return each(a, b, result, count, [](int16_t a, int16_t b) { return int16_t(a >= b ? one : 0); });
    case VintrelOperator::Clamp:
        return each(a, result, count, [](int16_t a) { return std::clamp<int16_t>(a, 0, one); });
    case VintrelOperator::Absolute:
        return each(a, result, count, [](int16_t a) { return int16_t(a < 0 ? -a : a); });
    case VintrelOperator::Fraction:
        return each(a, result, count, [](int16_t a) { return int16_t(a & (one - 1)); });
    case VintrelOperator::Resample:
        return resample(a, b, result, count);
    default:
        return table_of(operation).Apply(a, result, count);
    }
}
