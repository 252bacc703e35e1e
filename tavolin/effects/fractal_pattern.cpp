#include "tavolin/effects/fractal_pattern.h"

#include "bristlon/shared/random.h"
#include "nxcore/memory/thread_errors.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <complex>
#include <numbers>

namespace
{

constexpr double full_turn = 2 * std::numbers::pi;

using Wave = std::complex<float>;
using Progress = std::function<bool(float done)>;

// --- The waves that the pattern consists of

class Spectrum
{
public:
    explicit Spectrum(const FractalSettings& settings)
        : m_settings(settings),
          m_size(settings.edge),
          m_thinness(settings.thinness > 0 ? std::min(settings.thinness, 1.0) : 1),
          m_cos(std::cos(settings.angle / 65536.0)),
          m_sin(std::sin(settings.angle / 65536.0)),
          m_phases(4096)
    {
        const double feature = settings.feature_size > 0 ? std::min(settings.feature_size, 1.0) : 1;
        const double softness = std::clamp(settings.softness, 0.0, 1.0);
        m_has_band = feature < 1 || softness > 0 || m_thinness < 1;
        m_longest = 1 / feature;
        m_shortest = m_longest + (m_size / 2.0 - m_longest) * (1 - softness);
        for (size_t i = 0; i < m_phases.size(); ++i)
            m_phases[i] = std::polar(1.0f, float(full_turn * double(i) / double(m_phases.size())));
    }

    Wave At(int down, int across) const
    {
        const double frequency = Frequency(Signed(down), Signed(across));
        const double height = frequency > 0 ? Height(frequency) : 0;
        return height > 0 ? float(height) * m_phases[random_u16() % m_phases.size()] : Wave();
    }

private:
    int Signed(int frequency) const { return frequency <= m_size - frequency ? frequency : frequency - m_size; }

    double Frequency(double down, double across) const
    {
        if (m_thinness >= 1)
            return std::hypot(across, down);
        return std::hypot(across * m_cos - down * m_sin, (across * m_sin + down * m_cos) / m_thinness);
    }

    // Waves of a length that is not wanted fade out over a quarter of their frequency.
    double Height(double frequency) const
    {
        const double height = std::pow(frequency, m_settings.power - 0.5);
        if (!m_has_band)
            return height;
        const auto passed = [frequency](double limit) {
            const double place = std::clamp((frequency - limit * 7 / 8) / (limit / 4), 0.0, 1.0);
            return place * place * (3 - 2 * place);
        };
        const double begun = passed(m_longest);
        return height * (begun < 1 ? begun : 1 - passed(m_shortest));
    }

    const FractalSettings& m_settings;
    const int m_size;
    const double m_thinness, m_cos, m_sin;
    bool m_has_band;
    double m_longest, m_shortest; // as frequencies
    std::vector<Wave> m_phases;
};

// --- From waves to heights

class InverseTransform
{
public:
    explicit InverseTransform(size_t size) : m_size(size), m_turns(size / 2)
    {
        for (size_t i = 0; i < m_turns.size(); ++i)
            m_turns[i] = Wave(std::polar(1.0, full_turn * double(i) / double(size)));
    }

    void Run(Wave* line) const
    {
        Reorder(line);
        for (size_t half = 1; half < m_size; half *= 2)
            for (size_t start = 0; start < m_size; start += 2 * half)
                for (size_t i = 0; i < half; ++i) {
                    const Wave turned = line[start + half + i] * m_turns[i * (m_size / 2 / half)];
                    line[start + half + i] = line[start + i] - turned;
                    line[start + i] += turned;
                }
        const float scale = 1 / std::sqrt(float(m_size));
        std::transform(line, line + m_size, line, [scale](Wave wave) { return wave * scale; });
    }

private:
    // Each place changes with the one whose bits are the other way round.
    void Reorder(Wave* line) const
    {
        for (size_t i = 1, other = 0; i < m_size; ++i) {
            size_t bit = m_size / 2;
            for (; other & bit; bit /= 2)
                other ^= bit;
            other ^= bit;
            if (i < other)
                std::swap(line[i], line[other]);
        }
    }

    const size_t m_size;
    std::vector<Wave> m_turns;
};

void transform(std::vector<Wave>& waves, int size)
{
    const InverseTransform line(static_cast<size_t>(size));
    const size_t side = size_t(size);
    ThreadErrors errors;
#pragma omp parallel for
    for (int v = 0; v < size; ++v)
        errors.Try([&] { line.Run(&waves[size_t(v) * side]); });
#pragma omp parallel
    {
        std::vector<Wave> column;
        errors.Try([&] { column.resize(side); });
#pragma omp for
        for (int h = 0; h < size; ++h)
            errors.Try([&] {
                for (size_t v = 0; v < side; ++v)
                    column[v] = waves[v * side + size_t(h)];
                line.Run(column.data());
                for (size_t v = 0; v < side; ++v)
                    waves[v * side + size_t(h)] = column[v];
            });
    }
    errors.Rethrow();
}

// What is smallest becomes 0, what is greatest 1; all alike becomes 0.
class Stretch
{
public:
    void Add(float value)
    {
        m_least = std::min(m_least, value);
        m_most = std::max(m_most, value);
    }
    float Of(float value) const { return m_most > m_least ? (value - m_least) / (m_most - m_least) : 0; }

private:
    float m_least = INFINITY, m_most = -INFINITY;
};

std::vector<float> heights_of(const std::vector<Wave>& waves)
{
    std::vector<float> heights(waves.size());
    std::ranges::transform(waves, heights.begin(), [](Wave wave) { return std::abs(wave); });
    Stretch range;
    for (const float height : heights)
        range.Add(height);
    std::ranges::transform(heights, heights.begin(), [&](float height) { return range.Of(height); });
    return heights;
}

// --- Colours

class Slopes
{
public:
    struct Slope {
        float across, down;
    };

    Slopes(const std::vector<float>& heights, int size) : m_heights(heights), m_size(size) {}

    // The pattern goes on beyond its edges.
    Slope At(int v, int h) const
    {
        const float here = Height(v, h);
        return {Height(v, (h + m_size - 1) % m_size) - here, Height((v + m_size - 1) % m_size, h) - here};
    }

private:
    float Height(int v, int h) const { return m_heights[size_t(v) * size_t(m_size) + size_t(h)]; }

    const std::vector<float>& m_heights;
    const int m_size;
};

uint32_t direction_of(const Slopes::Slope& slope)
{
    const double angle = std::atan2(double(slope.down), double(slope.across));
    return uint32_t((angle < 0 ? angle + full_turn : angle) * 255 / full_turn);
}

std::vector<uint32_t> colours_of(const std::vector<float>& heights, int size, FractalColours colours)
{
    const Slopes slopes(heights, size);
    Stretch across, down;
    if (colours == FractalColours::Slopes)
        for (int v = 0; v < size; ++v)
            for (int h = 0; h < size; ++h) {
                const auto slope = slopes.At(v, h);
                across.Add(slope.across);
                down.Add(slope.down);
            }
    std::vector<uint32_t> pixels(heights.size());
#pragma omp parallel for
    for (int v = 0; v < size; ++v)
        for (int h = 0; h < size; ++h) {
            const size_t at = size_t(v) * size_t(size) + size_t(h);
            const auto grey = uint32_t(std::lround(255 * heights[at]));
            const Slopes::Slope slope = slopes.At(v, h);
            if (colours == FractalColours::Slopes)
                pixels[at] = direction_of(slope) << 16 | uint32_t(across.Of(slope.across) * 255) << 8 |
                             uint32_t(down.Of(slope.down) * 255);
            else if (colours == FractalColours::HeightsAndDirection)
                pixels[at] = direction_of(slope) << 16 | grey * 0x0101;
            else
                pixels[at] = grey * 0x010101;
        }
    return pixels;
}

} // namespace

std::vector<uint32_t> make_fractal(const FractalSettings& settings, const Progress& progress)
{
    const int size = settings.edge;
    if (size < 2 || !std::has_single_bit(unsigned(size)))
        return {};
    constexpr float waves_done = 0.5f, transformed = 0.8f;
    std::vector<Wave> waves(size_t(size) * size_t(size));
    const Spectrum spectrum(settings);
    for (int v = 0; v < size; ++v) {
        for (int h = 0; h < size; ++h)
            waves[size_t(v) * size_t(size) + size_t(h)] = spectrum.At(v, h);
        if (!progress(waves_done * float(v) / float(size)))
            return {};
    }
    waves[0] = {std::numbers::sqrt2_v<float> / 2, std::numbers::sqrt2_v<float> / 2};
    transform(waves, size);
    if (!progress(transformed))
        return {};
    return colours_of(heights_of(waves), size, settings.colours);
}
