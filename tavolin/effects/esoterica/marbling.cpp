#include "tavolin/effects/esoterica/marbling.h"

#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/pixel_sampler.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace
{

constexpr double pi = std::numbers::pi;
constexpr int pull_steps = 1024, wave_steps = 8192;

double share_of(double value)
{
    return value > 0 ? std::min(value, 1.0) : 0;
}

// Between two entries of a table.
double value_at(const std::vector<float>& table, double place)
{
    const size_t last = table.size() - 1;
    place = std::clamp(place, 0.0, double(last));
    const auto first = size_t(place);
    const double here = double(table[first]), next = double(table[std::min(first + 1, last)]);
    return here + (next - here) * (place - double(first));
}

// Paint cannot be pulled out of the picture: near its end it lags behind.
double held_back(double along, bool forwards)
{
    constexpr double margin = 0.02;
    if (forwards && along < margin)
        along = margin / (2 - along / margin);
    else if (!forwards && along > 1 - margin)
        along = 1 - margin / (2 - (1 - along) / margin);
    return share_of(along);
}

// Files may hold any numbers. Teeth are counted in 32 bits.
bool can_be_dragged(const Rake& rake)
{
    constexpr float least_spacing = 1e-4f, most = 1e4f;
    const auto is_sound = [](float value) { return std::abs(value) <= most; };
    return rake.spacing >= least_spacing && is_sound(rake.spacing) && is_sound(rake.offset) && is_sound(rake.pull) &&
           is_sound(rake.waviness) && is_sound(rake.wavelength) && is_sound(rake.phase);
}

} // namespace

double rake_wave(const Rake& rake, double along)
{
    if (rake.waviness == 0 || rake.wavelength == 0)
        return 0;
    return std::sin(2 * pi * (along / double(rake.wavelength) - double(rake.phase))) * double(rake.spacing) *
           double(rake.waviness);
}

double first_tooth(const Rake& rake)
{
    return double(rake.spacing) * (1 - double(rake.offset));
}

DraggedRake::DraggedRake(const Rake& rake)
    : m_horizontal(rake.horizontal),
      m_forwards(rake.pull > 0),
      m_first_tooth(first_tooth(rake)),
      m_teeth(1 / double(rake.spacing)),
      m_pull(pull_steps)
{
    const double force = double(rake.spacing) * double(rake.pull);
    for (int i = 0; i < pull_steps; ++i)
        m_pull[size_t(i)] = float(std::log(std::sin(pi * (i + 0.5) / pull_steps)) * force);
    if (rake.waviness == 0 || rake.wavelength == 0)
        return;
    m_wave.resize(wave_steps);
    for (int i = 0; i < wave_steps; ++i)
        m_wave[size_t(i)] = float(rake_wave(rake, double(i) / wave_steps));
}

double DraggedRake::WaveAt(double along) const
{
    return m_wave.empty() ? 0 : value_at(m_wave, share_of(along) * wave_steps);
}

PlanePoint DraggedRake::SourceOf(PlanePoint place) const
{
    double along = m_horizontal ? place.x : place.y, across = m_horizontal ? place.y : place.x;
    const double wave = WaveAt(along);
    const double teeth = (across - m_first_tooth - wave) * m_teeth;
    const int whole = int(teeth) - (teeth < 0);
    const double between = teeth - whole; // two teeth, where the pull is least
    along = held_back(along + value_at(m_pull, between * pull_steps - 0.5), m_forwards);
    across = share_of(across - wave + WaveAt(along));
    return m_horizontal ? PlanePoint{along, across} : PlanePoint{across, along};
}

std::vector<DraggedRake> dragged_rakes(const MarblingRecipe& recipe)
{
    std::vector<DraggedRake> rakes;
    for (const Rake& rake : recipe.rakes)
        if (can_be_dragged(rake))
            rakes.emplace_back(rake);
    return rakes;
}

// --- Pictures

namespace
{

enum Quality : int16_t { kNearest = 1, kBetween = 2, kSeveral = 3, kSeveralBetween = 4 };

class Marbling
{
public:
    Marbling(const EffectSurface& surface, const MarblingRecipe& recipe)
        : m_area(surface.Area()),
          m_width(rect_width(m_area)),
          m_height(rect_height(m_area)),
          m_quality(recipe.quality),
          m_rakes(dragged_rakes(recipe)),
          m_copy(surface, 1)
    {
    }

    void Make(const EffectRow& row) const
    {
        const bool several = m_quality >= kSeveral;
        const std::vector<PlanePoint> here = SourcesOf(row.v);
        const std::vector<PlanePoint> above = several && row.v > m_area.top ? SourcesOf(row.v - 1) : here;
        for (size_t i = 0; i < here.size(); ++i) {
            const PlanePoint& source = here[i];
            if (!several) {
                row.pixels[i] = Sample(source, m_quality != kNearest);
                continue;
            }
            const PlanePoint& left = here[i > 0 ? i - 1 : 0];
            const int across = Samples(source.x - left.x, source.x - above[i].x);
            const int down = Samples(source.y - left.y, source.y - above[i].y);
            row.pixels[i] = across * down == 1 ? Sample(source, true) : MeanOf(row.v, int(i), across, down);
        }
    }

private:
    // From a place in the area, in pixels.
    PlanePoint SourceOf(double x, double y) const
    {
        PlanePoint place = {x * m_column, y * m_row};
        for (const DraggedRake& rake : m_rakes)
            place = rake.SourceOf(place);
        return {m_area.left + place.x * m_width, m_area.top + place.y * m_height};
    }

    std::vector<PlanePoint> SourcesOf(int v) const
    {
        std::vector<PlanePoint> sources(size_t(m_width), PlanePoint{});
        for (int i = 0; i < m_width; ++i)
            sources[size_t(i)] = SourceOf(i + 0.5, v - m_area.top + 0.5);
        return sources;
    }

    // As many as pixels lie between the sources of neighbours.
    static int Samples(double from_left, double from_above)
    {
        constexpr double most = 8;
        return int(std::clamp(std::max(std::abs(from_left), std::abs(from_above)), 1.0, most));
    }

    uint32_t Sample(PlanePoint source, bool between) const
    {
        return between ? m_sampler.Between(source.x, source.y) : m_sampler.Nearest(source.x, source.y);
    }

    uint32_t MeanOf(int v, int column, int across, int down) const
    {
        PixelMean mean;
        for (int j = 0; j < down; ++j)
            for (int i = 0; i < across; ++i)
                mean.Add(Sample(SourceOf(column + (i + 0.5) / across, v - m_area.top + (j + 0.5) / down),
                                m_quality == kSeveralBetween));
        return mean.Colour();
    }

    const Rect m_area;
    const int m_width, m_height;
    const double m_column = 1.0 / m_width, m_row = 1.0 / m_height;
    const int16_t m_quality;
    const std::vector<DraggedRake> m_rakes;
    const EffectCopy m_copy;
    const PixelSampler m_sampler{m_copy};
};

} // namespace

EffectWork marble_with(const MarblingRecipe& recipe)
{
    return with_relief([&recipe](EffectSurface& surface) {
        const Marbling marbling(surface, recipe);
        return make_rows(surface, [&marbling](const EffectRow& row) { marbling.Make(row); });
    });
}

// --- Records: the number of rakes, the quality, then 42 bytes for each rake

namespace
{

constexpr size_t head_size = 4, rake_size = 42, direction_place = 8, numbers_place = 10;
constexpr float Rake::*stored_numbers[] = {&Rake::waviness, &Rake::wavelength, &Rake::phase,
                                           &Rake::spacing,  &Rake::pull,       &Rake::offset};

} // namespace

std::vector<uint8_t> marbling_record(const MarblingRecipe& recipe)
{
    constexpr size_t most_rakes = 32767;
    const size_t count = std::min(recipe.rakes.size(), most_rakes);
    std::vector<uint8_t> record(head_size + count * rake_size);
    put_native(record, 0, int16_t(count));
    put_native(record, 2, recipe.quality);
    for (size_t i = 0; i < count; ++i) {
        const std::span<uint8_t> fields = std::span(record).subspan(head_size + i * rake_size, rake_size);
        fields[direction_place] = recipe.rakes[i].horizontal;
        size_t place = numbers_place;
        for (const auto number : stored_numbers) {
            put_native(fields, place, recipe.rakes[i].*number);
            place += sizeof(float);
        }
    }
    return record;
}

MarblingRecipe read_marbling_record(const std::vector<uint8_t>& record)
{
    MarblingRecipe recipe;
    if (record.size() < head_size)
        return recipe;
    const auto count = size_t(std::max<int16_t>(get_native<int16_t>(record, 0), 0));
    recipe.quality = std::clamp<int16_t>(get_native<int16_t>(record, 2), kNearest, kSeveralBetween);
    for (size_t i = 0; i < std::min(count, (record.size() - head_size) / rake_size); ++i) {
        const std::span<const uint8_t> fields = std::span(record).subspan(head_size + i * rake_size, rake_size);
        Rake rake;
        rake.horizontal = fields[direction_place] != 0;
        size_t place = numbers_place;
        for (const auto number : stored_numbers) {
            rake.*number = get_native<float>(fields, place);
            place += sizeof(float);
        }
        if (can_be_dragged(rake))
            recipe.rakes.push_back(rake);
    }
    return recipe;
}
