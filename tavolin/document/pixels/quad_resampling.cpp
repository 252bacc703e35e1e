#include "tavolin/document/pixels/quad_resampling.h"

#include "bristlon/wet/diffusion.h"
#include "nxcore/memory/thread_errors.h"
#include "riplib/picture_database.h"
#include "tavolin/document/pixels/quad_mapping.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/wet_paint.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <vector>

namespace
{

// Words are taken apart into values that can be averaged. Alone is what that makes of a word that meets no other.
using FourValues = std::array<float, 4>;

template <int shift>
float byte_of(uint32_t word)
{
    return float(word >> shift & 0xFF);
}

uint32_t word_of(const FourValues& bytes)
{
    uint32_t word = 0;
    for (size_t i = 0; i < 4; ++i)
        word |= uint32_t(bytes[i] + 0.5f) << 8 * i;
    return word;
}

struct LayerWords {
    using Values = FourValues;

    static Values Apart(uint32_t word)
    {
        const float opacity = 255 - byte_of<24>(word), weight = opacity / 255;
        return {byte_of<0>(word) * weight, byte_of<8>(word) * weight, byte_of<16>(word) * weight, opacity};
    }
    static uint32_t Together(const Values& values)
    {
        constexpr uint32_t clear = 0xFF000000;
        const float opacity = values[3];
        if (opacity < 0.5f)
            return clear;
        const float back = 255 / opacity;
        const auto colour = [back](float value) { return std::min(value * back, 255.0f); };
        return word_of({colour(values[0]), colour(values[1]), colour(values[2]), 255 - opacity});
    }
    static uint32_t Alone(uint32_t word) { return word >> 24 == 0xFF ? 0xFF000000 : word; }
};

struct DocumentWords {
    using Values = FourValues;

    static Values Apart(uint32_t word)
    {
        return {byte_of<0>(word), byte_of<8>(word), byte_of<16>(word), byte_of<24>(word)};
    }
    static uint32_t Together(const Values& values) { return word_of(values); }
    static uint32_t Alone(uint32_t word) { return word; }
};

struct ReliefWords {
    using Values = FourValues;

    static Values Apart(uint32_t word) { return {float(word & 0xFFFF), float(word >> 16), 0, 0}; }
    static uint32_t Together(const Values& values)
    {
        return uint32_t(values[0] + 0.5f) | uint32_t(values[1] + 0.5f) << 16;
    }
    static uint32_t Alone(uint32_t word) { return word; }
};

// Wet paint thins out as dark colours do on white. The top byte says how strong it is, and in its lowest bits whether
// it lies inside of a stroke, where the fringe tells how much that counts, and whether it has crept already.
struct WetPaintWords {
    struct Values {
        float blue = 0, green = 0, red = 0;
        float wet = 0, inside = 0, crept = 0; // shares of all
        float strength = 0;                   // inside
        float seen = 0;                       // strength, with the fringe
    };

    static Values Apart(uint32_t word)
    {
        if (word == 0)
            return {.blue = 255, .green = 255, .red = 255};
        const float strength = byte_of<24>(word), fringe = float(wet_fringe()) / 65536;
        Values values = {.blue = byte_of<0>(word), .green = byte_of<8>(word), .red = byte_of<16>(word), .wet = 1};
        values.crept = word & crept_bit ? 1 : 0;
        values.seen = strength;
        if (word & inside_bit) {
            values.inside = 1;
            values.strength = strength;
            values.seen = 255 - fringe * (255 - strength);
        }
        return values;
    }

    // Where the inside meets the rim, paint is as strong as it is seen now.
    static uint32_t Together(const Values& values)
    {
        const uint32_t colour = word_of({values.blue, values.green, values.red, 0});
        if (colour == white || values.wet < 0.001f)
            return 0;
        const bool is_inside = values.inside > 0.99f * values.wet;
        const float strength = is_inside ? values.strength / values.inside : values.seen / values.wet;
        const auto top = uint32_t(std::clamp(strength + 0.5f, 0.0f, 255.0f)) << 24;
        return (top & ~(inside_bit | crept_bit)) | (is_inside ? inside_bit : 0) |
               (2 * values.crept > values.wet ? crept_bit : 0) | colour;
    }
    static uint32_t Alone(uint32_t word) { return (word & white) == white ? 0 : word; }

private:
    static constexpr uint32_t white = 0xFFFFFF;
    static constexpr uint32_t inside_bit = 0x01000000, crept_bit = bristlon::diffused_mark;
};

void add(WetPaintWords::Values& sum, const WetPaintWords::Values& values, float weight)
{
    using Values = WetPaintWords::Values;
    for (float Values::*const value : {&Values::blue, &Values::green, &Values::red, &Values::wet, &Values::inside,
                                       &Values::crept, &Values::strength, &Values::seen})
        sum.*value += weight * values.*value;
}

void add(FourValues& sum, const FourValues& values, float weight)
{
    for (size_t i = 0; i < 4; ++i)
        sum[i] += weight * values[i];
}

// The part of a database that a few pixels need.
struct SourcePixels {
    Rect area = {}; // of the quad's starting rectangle, from its corner
    std::vector<uint32_t> words;

    void Read(const QuadPlane& plane)
    {
        words.assign(size_t(rect_width(area)) * size_t(rect_height(area)), plane.from->GetConstValue());
        const Rect in_database = moved_rect(area, plane.from_corner.h, plane.from_corner.v);
        plane.from->pb_get_rect(&in_database, words.data());
    }

    uint32_t WordAt(quad_point place) const
    {
        const int column = std::clamp<int>(int(place.x), area.left, area.right - 1) - area.left;
        const int row = std::clamp<int>(int(place.y), area.top, area.bottom - 1) - area.top;
        return words[size_t(row) * size_t(rect_width(area)) + size_t(column)];
    }

    // Between the centres of four pixels; the outermost reach to the edges.
    template <class Words>
    void AddAt(quad_point place, float weight, typename Words::Values& sum) const
    {
        const double x = std::clamp(place.x - 0.5, double(area.left), area.right - 1.0) - area.left;
        const double y = std::clamp(place.y - 0.5, double(area.top), area.bottom - 1.0) - area.top;
        const int column = int(x), row = int(y), width = rect_width(area);
        const float right = float(x - column), lower = float(y - row);
        const uint32_t* const words_here = &words[size_t(row) * size_t(width) + size_t(column)];
        const int next = column + 1 < width, below = row + 1 < rect_height(area) ? width : 0;
        constexpr float negligible = 1e-5f;
        const auto take = [&](int at, float share) {
            if (share > negligible)
                add(sum, Words::Apart(words_here[at]), weight * share);
        };
        take(0, (1 - right) * (1 - lower));
        take(next, right * (1 - lower));
        take(below, (1 - right) * lower);
        take(next + below, right * lower);
    }
};

template <class Words>
class QuadResampler
{
public:
    QuadResampler(const transform_quad& quad, const QuadPlane& plane, const QuadResamplingOptions& options)
        : m_mapping(quad),
          m_plane(plane),
          m_whole{0, 0, to_short(rect_height(quad.start)), to_short(rect_width(quad.start))},
          m_step(options.step),
          m_smooth(options.smooth),
          m_outside(Words::Apart(plane.outside))
    {
    }

    void Fill(const Rect& area) const
    {
        if (m_mapping.Misses(area, m_step)) {
            if (!m_plane.is_new)
                Write(area, std::vector(size_t(rect_width(area)) * size_t(rect_height(area)), m_plane.outside));
            return;
        }
        // Whole pixels need no room around them.
        constexpr double rounding = 0.001;
        if (const auto exact = m_mapping.FindInside(area, m_step, -rounding); exact && ShowsWholePixels(*exact)) {
            Copy(*exact, area);
            return;
        }
        const std::optional<QuadMapping::Source> first = m_mapping.FindInside(area, m_step, m_step);
        const int columns = (rect_width(area) + m_step - 1) / m_step, rows = (rect_height(area) + m_step - 1) / m_step;
        std::vector<QuadMapping::Source> sources(size_t(columns) * size_t(rows));
        if (first)
            GoOnFrom(*first, columns, sources);
        else
            for (int row = 0; row < rows; ++row)
                for (int column = 0; column < columns; ++column)
                    sources[size_t(row * columns + column)] = m_mapping.Find(
                        {area.left + (column + 0.5) * m_step, area.top + (row + 0.5) * m_step}, double(m_step));
        SourcePixels pixels;
        pixels.area = AreaOf(sources);
        if (rect_width(pixels.area) * int64_t(rect_height(pixels.area)) > most_pixels && std::min(columns, rows) > 1) {
            FillQuarters(area);
            return;
        }
        if (!is_empty_rect(pixels.area))
            pixels.Read(m_plane);
        std::vector<uint32_t> words(size_t(rect_width(area)) * size_t(rect_height(area)));
        for (int row = 0; row < rows; ++row)
            for (int column = 0; column < columns; ++column)
                Put(WordOf(sources[size_t(row * columns + column)], pixels), row * m_step, column * m_step, area,
                    words);
        Write(area, words);
    }

private:
    static constexpr int64_t most_pixels = 1 << 21; // read at a time
    static constexpr double longest_reach = 512;    // of what one pixel averages

    void Write(const Rect& area, const std::vector<uint32_t>& words) const
    {
        const Rect in_database = moved_rect(area, -m_plane.to_origin.h, -m_plane.to_origin.v);
        m_plane.to->pb_put_rect(&in_database, words.data());
    }

    // Pixel by pixel, as pictures are that are only moved, mirrored or turned by quarters.
    bool ShowsWholePixels(const QuadMapping::Source& first) const
    {
        const auto is_whole = [](quad_point place) {
            constexpr double tolerance = 1e-7;
            return std::abs(place.x - std::round(place.x)) < tolerance &&
                   std::abs(place.y - std::round(place.y)) < tolerance;
        };
        const auto is_one_pixel = [&](quad_point along) {
            return is_whole(along) && std::lround(std::abs(along.x) + std::abs(along.y)) == 1;
        };
        return m_step == 1 && first.coverage == 1 && is_one_pixel(first.across) && is_one_pixel(first.down) &&
               is_whole(first.place - quad_point{0.5, 0.5});
    }

    void Copy(const QuadMapping::Source& first, const Rect& area) const
    {
        const int columns = rect_width(area), rows = rect_height(area);
        const quad_point last = first.place + (columns - 1) * first.across + (rows - 1) * first.down;
        const auto [left, right] = std::minmax({int(first.place.x), int(last.x)});
        const auto [top, bottom] = std::minmax({int(first.place.y), int(last.y)});
        SourcePixels pixels;
        pixels.area = {to_short(top), to_short(left), to_short(bottom + 1), to_short(right + 1)};
        pixels.Read(m_plane);

        const int width = rect_width(pixels.area);
        const auto words_along = [width](quad_point way) {
            return int(std::lround(way.y) * width + std::lround(way.x));
        };
        const int across = words_along(first.across), down = words_along(first.down);
        const int start = (int(first.place.y) - top) * width + int(first.place.x) - left;
        std::vector<uint32_t> words(size_t(columns) * size_t(rows));
        for (int row = 0; row < rows; ++row) {
            const uint32_t* const from = &pixels.words[size_t(start + row * down)];
            uint32_t* const to = &words[size_t(row * columns)];
            if (across == 1)
                std::copy_n(from, columns, to);
            else if (across == -1)
                std::reverse_copy(from - (columns - 1), from + 1, to);
            else
                for (int column = 0; column < columns; ++column)
                    to[column] = from[column * across];
        }
        if (m_smooth)
            std::ranges::transform(words, words.begin(), Words::Alone);
        Write(area, words);
    }

    void GoOnFrom(const QuadMapping::Source& first, int columns, std::vector<QuadMapping::Source>& sources) const
    {
        const quad_point across = double(m_step) * first.across, down = double(m_step) * first.down;
        for (size_t i = 0; i < sources.size(); ++i) {
            const int row = int(i) / columns, column = int(i) % columns;
            sources[i] = first;
            sources[i].place = first.place + column * across + row * down;
        }
    }

    // Half the sides of what a pixel shows.
    quad_point ReachOf(const QuadMapping::Source& source) const
    {
        const auto reach = [this](double across, double down) {
            return std::min((std::abs(across) + std::abs(down)) * m_step / 2, longest_reach);
        };
        return {reach(source.across.x, source.down.x), reach(source.across.y, source.down.y)};
    }

    Rect AreaOf(const std::vector<QuadMapping::Source>& sources) const
    {
        double left = m_whole.right, top = m_whole.bottom, right = 0, bottom = 0;
        for (const QuadMapping::Source& source : sources) {
            if (source.coverage == 0)
                continue;
            const quad_point reach = ReachOf(source);
            left = std::min(left, source.place.x - reach.x);
            right = std::max(right, source.place.x + reach.x);
            top = std::min(top, source.place.y - reach.y);
            bottom = std::max(bottom, source.place.y + reach.y);
        }
        return common_rect(
            {to_short(int(top) - 1), to_short(int(left) - 1), to_short(int(bottom) + 2), to_short(int(right) + 2)},
            m_whole);
    }

    void FillQuarters(const Rect& area) const
    {
        const auto middle = [this](int from, int to) { return to_short(from + (to - from) / m_step / 2 * m_step); };
        const int16_t v = middle(area.top, area.bottom + m_step - 1), h = middle(area.left, area.right + m_step - 1);
        for (const Rect& quarter : {Rect{area.top, area.left, v, h}, Rect{area.top, h, v, area.right},
                                    Rect{v, area.left, area.bottom, h}, Rect{v, h, area.bottom, area.right}})
            if (!is_empty_rect(quarter))
                Fill(quarter);
    }

    uint32_t WordOf(const QuadMapping::Source& source, const SourcePixels& pixels) const
    {
        if (source.coverage == 0)
            return m_plane.outside;
        if (!m_smooth)
            return source.coverage < 0.5f ? m_plane.outside : pixels.WordAt(source.place);
        const auto samples = [this](quad_point along) {
            constexpr double enough = 1.05; // pixels that are hardly reduced stay sharp
            const double squared = (along.x * along.x + along.y * along.y) * m_step * m_step;
            return squared < enough * enough ? 1 : int(std::ceil(std::min(std::sqrt(squared), 2 * longest_reach)));
        };
        // A quick look needs no more than a few, and single pixels there.
        const int most = m_step > 1 ? 2 : int(2 * longest_reach);
        const int across = std::min(samples(source.across), most), down = std::min(samples(source.down), most);
        const float weight = source.coverage / float(across * down);
        typename Words::Values sum = {};
        for (int v = 0; v < down; ++v)
            for (int h = 0; h < across; ++h) {
                const quad_point place = source.place + ((h + 0.5) / across - 0.5) * m_step * source.across +
                                         ((v + 0.5) / down - 0.5) * m_step * source.down;
                if (m_step > 1)
                    add(sum, Words::Apart(pixels.WordAt(place)), weight);
                else
                    pixels.AddAt<Words>(place, weight, sum);
            }
        if (source.coverage < 1)
            add(sum, m_outside, 1 - source.coverage);
        return Words::Together(sum);
    }

    void Put(uint32_t word, int top, int left, const Rect& area, std::vector<uint32_t>& words) const
    {
        const int width = rect_width(area);
        const int bottom = std::min(top + m_step, rect_height(area)), right = std::min(left + m_step, width);
        for (int v = top; v < bottom; ++v)
            std::fill(&words[size_t(v * width + left)], &words[size_t(v * width)] + right, word);
    }

    const QuadMapping m_mapping;
    const QuadPlane& m_plane;
    const Rect m_whole;
    const int m_step;
    const bool m_smooth;
    const typename Words::Values m_outside;
};

// Cut along the tiles of the database, which lies at `origin`: each is for one thread.
std::vector<Rect> tiles_of(const Rect& area, Point origin)
{
    std::vector<Rect> tiles;
    const auto next = [](int from, int start) { return start + ((from - start) / tile_size + 1) * tile_size; };
    for (int top = area.top; top < area.bottom; top = next(top, origin.v))
        for (int left = area.left; left < area.right; left = next(left, origin.h))
            tiles.push_back({int16_t(top), int16_t(left), int16_t(std::min<int>(next(top, origin.v), area.bottom)),
                             int16_t(std::min<int>(next(left, origin.h), area.right))});
    return tiles;
}

template <class Words>
bool resample(const transform_quad& quad, const QuadPlane& plane, const std::vector<Rect>& tiles,
              const QuadResamplingOptions& options)
{
    constexpr size_t tiles_at_once = 64;
    constexpr int block = tile_size / 4; // its pixels need neighbouring ones
    const QuadResampler<Words> resampler(quad, plane, options);
    for (size_t first = 0; first < tiles.size(); first += tiles_at_once) {
        const size_t end = std::min(first + tiles_at_once, tiles.size());
        ThreadErrors errors;
#pragma omp parallel for schedule(dynamic)
        for (size_t i = first; i < end; ++i)
            errors.Try([&] {
                for (int top = tiles[i].top; top < tiles[i].bottom; top += block)
                    for (int left = tiles[i].left; left < tiles[i].right; left += block)
                        resampler.Fill({int16_t(top), int16_t(left),
                                        int16_t(std::min<int>(top + block, tiles[i].bottom)),
                                        int16_t(std::min<int>(left + block, tiles[i].right))});
            });
        errors.Rethrow();
        if (options.progress && options.progress(float(end) / float(tiles.size())))
            return false;
    }
    return true;
}

} // namespace

bool resample_quad(const transform_quad& quad, const QuadPlane& plane, const Rect& wanted,
                   const QuadResamplingOptions& options)
{
    const Rect database = {0, 0, to_short(plane.to->GetYTiles() * tile_size),
                           to_short(plane.to->GetXTiles() * tile_size)};
    const Rect area = common_rect(wanted, moved_rect(database, plane.to_origin.h, plane.to_origin.v));
    if (is_empty_rect(area) || is_empty_rect(quad.start))
        return true;
    const std::vector<Rect> tiles = tiles_of(area, plane.to_origin);
    switch (plane.kind) {
    case PlaneKind::Layer:
        return resample<LayerWords>(quad, plane, tiles, options);
    case PlaneKind::Document:
        return resample<DocumentWords>(quad, plane, tiles, options);
    case PlaneKind::Relief:
        return resample<ReliefWords>(quad, plane, tiles, options);
    case PlaneKind::WetPaint:
        return resample<WetPaintWords>(quad, plane, tiles, options);
    }
    return false;
}
