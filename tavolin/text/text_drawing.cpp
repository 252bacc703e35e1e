#include "tavolin/document/compositing/layer_combine.h"
#include "tavolin/document/rects.h"
#include "tavolin/shapes/coverage_bitmap.h"
#include "tavolin/shapes/outline_filler.h"
#include "tavolin/text/text_object.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

namespace
{

constexpr float least_opacity = 0.001f;

Rect grown_rect(const Rect& rect, int by_h, int by_v)
{
    return {to_short(rect.top - by_v), to_short(rect.left - by_h), to_short(rect.bottom + by_v),
            to_short(rect.right + by_h)};
}

// Letters as one area: where they overlap, they count once.
void scan_letters(const text_block& text, const DrawingTransform& transform, const Rect& area,
                  const CScanConverter::SpanProc& use)
{
    OutlineFiller filler(FillRule::NonZero, transform, area);
    for (const DrawnLetter& letter : text.drawn) {
        if (is_empty_rect(common_rect(transformed(transform, letter.bounds).Grown(1, 1).Pixels(), area)))
            continue;
        for (const LetterContour& contour : letter.contours) {
            TNxPoint from = fixed_point(contour.start);
            for (const OutlinePiece& piece : contour.pieces) {
                const TNxPoint end = fixed_point(piece.end);
                filler.Add({from, fixed_point(piece.c1), fixed_point(piece.c2), end});
                from = end;
            }
        }
    }
    filler.Fill(use);
}

struct PartInBuffer;
const CoverageBitmap& kept_band(const PartInBuffer& part, const Rect& wanted);

// The letters, or their shadow, in a buffer: place and blur.
struct PartInBuffer {
    const text_block& text;
    DrawingTransform transform;
    double blur = 0; // pixels of the buffer
    double direction = 0;
    bool along = false;

    PartInBuffer(const text_block& drawn, TextPart part, const DrawingTransform& to_buffer)
        : text(drawn), transform(to_buffer)
    {
        const LetterStyle& style = text.style;
        const TextEffect& effect = part == TextPart::Fill ? style.fill : style.shadow;
        if (part == TextPart::Shadow) {
            const PlanePoint offset = transformed(to_buffer, PlanePoint{style.shadow_x, style.shadow_y});
            transform.tx = offset.x;
            transform.ty = offset.y;
        }
        blur = std::abs(effect.blur) * scale_of(to_buffer);
        along = effect.blur_method != 0;
        direction = effect.motion_direction;
    }

    Rect Touched(const Rect& clip) const
    {
        const BlurMargins margins = along ? directional_blur_extent(blur, direction) : blur_extent(blur);
        const Rect letters = transformed(transform, text.outline_bounds).Pixels();
        return is_empty_rect(letters) ? Rect{} : common_rect(grown_rect(letters, margins.h, margins.v), clip);
    }

    // Files, clones and patterns ask for one row after the other: a band of them is blurred at once, and kept.
    CoverageBitmap Mask(const Rect& area) const
    {
        constexpr int few_rows = 8;
        constexpr double farthest = 16000;
        if (rect_height(area) > few_rows || std::abs(transform.tx) > farthest || std::abs(transform.ty) > farthest)
            return NewMask(area);
        constexpr double rounding = 1e-6;
        const int h = int(std::floor(transform.tx + rounding)), v = int(std::floor(transform.ty + rounding));
        PartInBuffer placed = *this;
        placed.transform.tx -= h;
        placed.transform.ty -= v;
        const Rect wanted = moved_rect(area, -h, -v);
        const CoverageBitmap& band = kept_band(placed, wanted);
        CoverageBitmap mask(area);
        for (int row = wanted.top; row < wanted.bottom; ++row)
            std::ranges::copy(band.Row(row).subspan(size_t(wanted.left - band.Area().left), size_t(rect_width(wanted))),
                              mask.Row(row + v).begin());
        return mask;
    }

    // What lies beside the area still reaches into it. Wide blurs leave nothing that needs every pixel.
    CoverageBitmap NewMask(const Rect& area) const
    {
        constexpr double widest = 64;
        int step = 1;
        while (blur / step > widest)
            step *= 2;
        return step > 1 ? CoarseMask(area, step) : FineMask(area);
    }

private:
    CoverageBitmap FineMask(const Rect& area) const
    {
        const int reach = blur > 1 ? blur_reach(blur) : 0;
        CoverageBitmap mask(grown_rect(area, reach, reach));
        scan_letters(text, transform, mask.Area(), [&](int row, int left, std::span<const int32_t> coverage) {
            mask.Add(mask.Area().top + row, mask.Area().left + left, coverage);
        });
        if (blur > 1 && along)
            mask.BlurAlong(blur, direction);
        else if (blur > 1)
            mask.Blur(blur);
        return mask;
    }

    CoverageBitmap CoarseMask(const Rect& area, int step) const
    {
        PartInBuffer coarse = *this;
        for (double* const value : {&coarse.transform.a, &coarse.transform.b, &coarse.transform.c, &coarse.transform.d,
                                    &coarse.transform.tx, &coarse.transform.ty, &coarse.blur})
            *value /= step;
        const auto below = [step](int place) { return to_short(int(std::floor(double(place) / step)) - 1); };
        const CoverageBitmap source = coarse.FineMask(
            {below(area.top), below(area.left), to_short(below(area.bottom) + 3), to_short(below(area.right) + 3)});
        CoverageBitmap mask(area);
        for (int v = area.top; v < area.bottom; ++v) {
            const double y = (v + 0.5) / step - 0.5;
            const int top = int(std::floor(y));
            const std::span<uint8_t> row = mask.Row(v);
            for (int h = area.left; h < area.right; ++h) {
                const double x = (h + 0.5) / step - 0.5;
                const int left = int(std::floor(x));
                const auto level = [&](int line) {
                    return source.At(line, left) + (source.At(line, left + 1) - source.At(line, left)) * (x - left);
                };
                row[size_t(h - area.left)] = uint8_t(level(top) + (level(top + 1) - level(top)) * (y - top) + 0.5);
            }
        }
        return mask;
    }
};

struct KeptBand {
    std::array<double, 9> key = {}; // layout, place and blur of what it shows
    Rect rows = {};
    std::optional<CoverageBitmap> mask;
};

bool are_alike(const std::array<double, 9>& a, const std::array<double, 9>& b)
{
    constexpr double rounding = 1e-6;
    return std::ranges::equal(a, b, [](double x, double y) { return std::abs(x - y) < rounding; });
}

// It covers the rows that are wanted and their neighbours. Each thread has its own.
const CoverageBitmap& kept_band(const PartInBuffer& part, const Rect& wanted)
{
    constexpr int band_rows = 64, band_columns = 256;
    thread_local std::array<KeptBand, 4> bands;
    thread_local size_t oldest = 0;
    const DrawingTransform& t = part.transform;
    const std::array<double, 9> key = {double(part.text.layout),          t.a, t.b, t.c, t.d, t.tx, t.ty, part.blur,
                                       part.along ? part.direction : -100};
    for (const KeptBand& band : bands)
        if (band.mask && are_alike(band.key, key) && common_rect(band.rows, wanted) == wanted)
            return *band.mask;
    const auto down = [](int place, int step) { return to_short(int(std::floor(double(place) / step)) * step); };
    const auto up = [&](int place, int step) { return to_short(down(place - 1, step) + step); };
    KeptBand& band = bands[oldest];
    oldest = (oldest + 1) % bands.size();
    band.key = key;
    band.rows = {down(wanted.top, band_rows), down(wanted.left, band_columns), up(wanted.bottom, band_rows),
                 up(wanted.right, band_columns)};
    band.mask.emplace(part.NewMask(band.rows));
    return *band.mask;
}

// Lays runs of colour over a buffer, as a layer with that method and opacity would.
class TextInk
{
public:
    TextInk(const TextEffect& effect, const DrawingTransform& transform, DrawingTarget target)
        : m_colour(effect.colour),
          m_opacity(fixed_opacity(effect.opacity)),
          m_is_dye_on_dye(target == DrawingTarget::Dye && effect.composite_method == dye_method),
          m_combiner(colour_combine_setup(effect.composite_method, m_opacity, target != DrawingTarget::Opaque)),
          m_transform(transform)
    {
    }

    // `covered` goes from 0 to 255; colours are those of the letters unless there are others.
    template <class Coverage>
    void Lay(uint32_t* pixels, int v, int h, size_t count, const Coverage& covered, const uint32_t* colours = nullptr)
    {
        m_run.resize(count);
        for (size_t i = 0; i < count; ++i)
            m_run[i] = ((colours ? colours[i] : m_colour) & 0xFFFFFF) | uint32_t(255 - covered(i)) << 24;
        if (m_is_dye_on_dye)
            lay_dye_on_dye(pixels, m_run.data(), int(count), m_opacity);
        else
            m_combiner.Lay(pixels, m_run.data(), int(count), [&](int i) { return shown_pixel(m_transform, h + i, v); });
    }

private:
    const uint32_t m_colour;
    const uint16_t m_opacity;
    const bool m_is_dye_on_dye;
    const PaintCombiner m_combiner;
    const DrawingTransform m_transform;
    std::vector<uint32_t> m_run;
};

uint8_t byte_of(int32_t coverage)
{
    return uint8_t((std::clamp(coverage, 0, 65536) * 255 + 32768) >> 16);
}

void draw_part(const PartInBuffer& part, const TextEffect& effect, const DrawingBuffer& buffer,
               const DrawingTransform& transform, const Rect& clip, DrawingTarget target)
{
    const Rect area = part.Touched(clip);
    if (effect.opacity == 0 || is_empty_rect(area))
        return;
    TextInk ink(effect, transform, target);
    const auto row_of = [&](int v) { return buffer.pixels + ptrdiff_t(v) * buffer.width; };
    if (part.blur <= 1) {
        scan_letters(part.text, part.transform, area, [&](int row, int left, std::span<const int32_t> coverage) {
            const int v = area.top + row, h = area.left + left;
            ink.Lay(row_of(v) + h, v, h, coverage.size(), [&](size_t i) { return byte_of(coverage[i]); });
        });
        return;
    }
    const CoverageBitmap mask = part.Mask(area);
    for (int v = area.top; v < area.bottom; ++v) {
        const auto covered = mask.Row(v).subspan(size_t(area.left - mask.Area().left));
        ink.Lay(row_of(v) + area.left, v, area.left, size_t(rect_width(area)), [&](size_t i) { return covered[i]; });
    }
}

// The letters' colours: that of the shadow shows wherever the shadow itself does not lie.
std::vector<uint32_t> shaded_colours(const text_block& text, const DrawingTransform& transform, const Rect& area)
{
    const LetterStyle& style = text.style;
    const CoverageBitmap shadow = PartInBuffer(text, TextPart::Shadow, transform).Mask(area);
    const size_t width = size_t(rect_width(area));
    std::vector<uint32_t> colours(width * size_t(rect_height(area)), style.fill.colour & 0xFFFFFF);
    const auto colours_of = [&](int v) { return &colours[size_t(v - area.top) * width]; };
    TextInk shade(style.shadow, transform, DrawingTarget::Opaque);
    for (int v = area.top; v < area.bottom; ++v)
        shade.Lay(colours_of(v), v, area.left, width, [](size_t) { return uint8_t(255); });
    TextEffect plain;
    plain.colour = style.fill.colour;
    TextInk cover(plain, transform, DrawingTarget::Opaque);
    for (int v = area.top; v < area.bottom; ++v) {
        const auto covered = shadow.Row(v).subspan(size_t(area.left - shadow.Area().left));
        cover.Lay(colours_of(v), v, area.left, width, [&](size_t i) { return covered[i]; });
    }
    return colours;
}

void draw_with_shadow_inside(const text_block& text, const DrawingBuffer& buffer, const DrawingTransform& transform,
                             const Rect& clip, DrawingTarget target)
{
    const PartInBuffer letters(text, TextPart::Fill, transform);
    const Rect area = letters.Touched(clip);
    if (is_empty_rect(area))
        return;
    const size_t width = size_t(rect_width(area));
    const CoverageBitmap mask = letters.Mask(area);
    const std::vector<uint32_t> colours = shaded_colours(text, transform, area);
    TextInk ink(text.style.fill, transform, target);
    for (int v = area.top; v < area.bottom; ++v) {
        const auto covered = mask.Row(v).subspan(size_t(area.left - mask.Area().left));
        ink.Lay(
            buffer.pixels + ptrdiff_t(v) * buffer.width + area.left, v, area.left, width,
            [&](size_t i) { return covered[i]; }, &colours[size_t(v - area.top) * width]);
    }
}

} // namespace

void render_text_into_buffer(const text_block& text, const DrawingBuffer& buffer, const DrawingTransform& transform,
                             const Rect& clip, DrawingTarget target)
{
    const Rect area = common_rect(clip, {0, 0, to_short(buffer.rows), to_short(buffer.width)});
    const LetterStyle& style = text.style;
    if (style.fill.opacity <= least_opacity || is_empty_rect(area))
        return;
    if (has_shadow(text) && style.shadow_method == TextShadow::Inside) {
        draw_with_shadow_inside(text, buffer, transform, area, target);
        return;
    }
    if (has_shadow(text) && style.shadow_method != TextShadow::Inside)
        draw_part({text, TextPart::Shadow, transform}, style.shadow, buffer, transform, area, target);
    draw_part({text, TextPart::Fill, transform}, style.fill, buffer, transform, area, target);
}

void write_text_coverage(const text_block& text, TextPart part, uint32_t* pixels, int row_length, const Rect& area)
{
    const PartInBuffer drawn(text, part, {});
    const CoverageBitmap mask = drawn.Mask(area);
    std::optional<CoverageBitmap> letters; // a shadow inside is what it leaves uncovered of them
    if (part == TextPart::Shadow && text.style.shadow_method == TextShadow::Inside)
        letters.emplace(PartInBuffer(text, TextPart::Fill, {}).Mask(area));
    for (int v = area.top; v < area.bottom; ++v) {
        uint32_t* const row = pixels + ptrdiff_t(v - area.top) * row_length;
        for (int h = area.left; h < area.right; ++h) {
            int covered = mask.At(v, h);
            if (letters)
                covered = (letters->At(v, h) * (255 - covered) + 127) / 255;
            uint32_t& pixel = row[h - area.left];
            pixel = (pixel & 0xFFFFFF) | uint32_t(255 - covered) << 24;
        }
    }
}

void write_shaded_letters(const text_block& text, uint32_t* pixels, int row_length, const Rect& area)
{
    write_text_coverage(text, TextPart::Fill, pixels, row_length, area);
    const std::vector<uint32_t> colours = shaded_colours(text, {}, area);
    for (auto colour = colours.begin(); colour != colours.end(); pixels += row_length)
        for (int i = 0; i < rect_width(area); ++i)
            pixels[i] = (pixels[i] & 0xFF000000) | (*colour++ & 0xFFFFFF);
}

TextHit text_hit_test(const text_block& text, TNxPoint point)
{
    const int h = point.x >> 16, v = point.y >> 16;
    const Rect pixel = {to_short(v), to_short(h), to_short(v + 1), to_short(h + 1)};
    const auto covered = [&](TextPart part, const TextEffect& effect) {
        uint32_t value = 0;
        write_text_coverage(text, part, &value, 1, pixel);
        return uint8_t(std::lround((255 - float(value >> 24)) * effect.opacity));
    };
    TextHit hit;
    hit.letters = covered(TextPart::Fill, text.style.fill);
    if (has_shadow(text))
        hit.shadow = covered(TextPart::Shadow, text.style.shadow);
    hit.shadow_inside = text.style.shadow_method == TextShadow::Inside;
    return hit;
}
