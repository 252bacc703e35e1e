#include "bristlon/engine/state.h"
#include "bristlon/host/canvas_reach.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/value_noise.h"
#include "bristlon/store/densities.h"
#include "bristlon/store/row_procedures.h"
#include "bristlon/store/weights.h"
#include "riplib/tile.h"

namespace bristlon
{

namespace
{

// Cells are 0xVVRRGGBB: V the coverage, whose lowest bit tells the inside of a dab (1) from its rim, and whose next bit
// keeps paint from diffusing; 0 is an empty cell.
constexpr uint32_t empty_paper = 0xFFFFFFFF;

uint8_t with_diffusion(int32_t coverage, const BrushStateRec& state)
{
    return uint8_t((coverage & ~2) | state.diffuse_flag);
}

// Of two overlapping dabs: an inside wins over a rim; rims keep the larger coverage, insides the smaller.
int32_t merged_coverage(int32_t old, int32_t coverage)
{
    const bool was_inside = old & 1, is_inside = coverage & 1;
    if (was_inside != is_inside)
        return is_inside ? coverage : old;
    return is_inside ? std::min(old, coverage) : std::max(old, coverage);
}

// A clear pixel of a layer whose transparency stays takes no paint, unless paint is there already.
class PaintTest
{
public:
    PaintTest(const StoreRowRec& run, const BrushStateRec& state)
        : m_run(run), m_everywhere(state.transparency_mode || paints_document())
    {
    }
    bool operator()(int i) const { return m_everywhere || m_run.dest[i] >> 24 || m_run.companion[i] >> 24 != 255; }

private:
    const StoreRowRec& m_run;
    const bool m_everywhere;
};

constexpr int32_t untouched = -1;

// Lays wet colour into `cells`: `color(cell colour, amount, pixel)` makes the new one where `amounts` says so.
template <class Color>
void lay_wet_color(const StoreRowRec& run, uint32_t* cells, const BrushStateRec& state, const int32_t* amounts,
                   const Color& color)
{
    const PaintTest takes_paint(run, state);
    for (int i = 0; i < run.count; ++i) {
        if (amounts[i] == untouched || !takes_paint(i))
            continue;
        uint32_t& cell = cells[i];
        const int32_t coverage = cell ? merged_coverage(int32_t(cell >> 24), run.mask[i]) : run.mask[i];
        cell = color(cell ? cell : empty_paper, amounts[i], i) | uint32_t(with_diffusion(coverage, state)) << 24;
    }
}

// A selection's byte as a share of 256: what is wholly selected takes all, as without a selection.
uint32_t share_of(uint32_t selected)
{
    return selected + (selected >> 7);
}

int32_t grain_weight_of(const StoreRowRec& run, const BrushStateRec& state, int i)
{
    return int32_t(grain_weight(run.grain[i], state));
}

// What a dab brings to each pixel: as much pigment everywhere, and as much of it each time.
struct EvenWash {
    int32_t Pigment(int32_t density, int) const { return density; }
    int32_t Weight(int32_t weight, int32_t, int32_t) const { return weight; }
};

// Pigment gathers here and there on wet paper. It does so by place, so that strokes laid side by side join. And dry
// paper drinks: else the ends of a stroke, which few dabs reach, would be rings.
class PoolingWash
{
public:
    explicit PoolingWash(const StoreRowRec& run)
    {
        const int first = run.x - wrapped(run.x, step);
        int32_t from = PoolAt(first, run.y), to = PoolAt(first + step, run.y);
        for (int i = 0, x = run.x - first; i < run.count; ++i, ++x) {
            if (x == step) {
                x = 0;
                from = std::exchange(to, PoolAt(run.x + i + step, run.y));
            }
            m_pools[i] = from + (to - from) * x / step;
        }
    }

    int32_t Pigment(int32_t density, int i) const { return density * m_pools[i] >> 12; }
    int32_t Weight(int32_t weight, int32_t below, int32_t paint) const
    {
        constexpr int thirst = 5;
        return 4 * below < paint ? std::min(thirst * weight, 1 << 15) : weight;
    }

private:
    static constexpr int step = 8; // pixels between places that are looked up

    // 1.0 in the mean, with 12 bits of fraction. Before a pattern's tile ends, its pools turn into those of the next.
    static int32_t PoolAt(int x, int y)
    {
        const PictureRecord* const document = context.stroke_document();
        if (!document || !document->wrap_on)
            return FieldAt(x, y);
        const bool columns = document->wrap_kind == WrapKind::ShiftedColumns;
        const int shift = document->wrap_kind == WrapKind::Plain ? 0 : document->wrap_shift;
        const Point at = place_in_pattern(*document, x, y);
        const auto closed = [](int place, int size, const auto& field) {
            constexpr int longest = 64;
            const int reach = std::min(longest, size / 2), into = place - (size - reach), own = field(place);
            return into <= 0 ? own : own + (field(place - size) - own) * into / reach;
        };
        const int length = columns ? document->height : document->width; // of the side that isn't shifted
        const auto along = [&](int place, int across) {
            return closed(wrapped(place, length), length,
                          [&](int to) { return columns ? FieldAt(across, to) : FieldAt(to, across); });
        };
        return closed(columns ? at.h : at.v, columns ? document->width : document->height,
                      [&](int across) { return along((columns ? at.v : at.h) - (across < 0 ? shift : 0), across); });
    }

    static int32_t FieldAt(int x, int y)
    {
        constexpr int broad = 134, small = 38; // in the turned field's own pixels
        const auto noise = [=](int size) {     // turned, since the field has rows and columns
            const int unit = 65536 / size;
            return value_noise((2 * x + y) * unit, (2 * y - x) * unit) - 0x8000;
        };
        return (1 << 12) + ((noise(broad) * 5 + noise(small) * 5 / 2) >> 8);
    }

    int32_t m_pools[tile_size];
};

template <class Wash>
void lay_wash(const StoreRowRec& run, uint32_t* cells, const BrushStateRec& state, const Wash& wash)
{
    int32_t amounts[tile_size];
    const int32_t strength = int32_t(state.opacity.clamped * uint32_t(state.opacity.x257) >> 16);
    const auto amount = [&](int i) {
        return uint32_t(uint16_t((strength * (grain_weight_of(run, state, i) - 128) + 0x10000) >> 8));
    };
    constexpr uint32_t all = 256;
    const auto with_share = [&](int i, uint32_t share) { return share << 16 | amount(i); };
    const bool any = weigh_run<int32_t>(
        run, amounts, untouched, [&](int i) { return with_share(i, all); },
        [&](int i, uint32_t m) { return with_share(i, share_of(m)); });
    if (!any)
        return;
    const Densities densities(state);
    const ColorDensities brush = densities.Of(state.current_color);
    const int32_t weight = state.opacity.clamped >> 1;
    lay_wet_color(run, cells, state, amounts, [&](uint32_t color, int32_t amount_and_share, int i) {
        const int32_t scale = amount_and_share & 0xFFFF, share = amount_and_share >> 16;
        constexpr int fraction = 23; // bits
        const int64_t lot = lot_of(run, i) >> (32 - fraction);
        return densities.Changed(color, brush, [&](int32_t below, int32_t paint) {
            const int64_t before = int64_t(below) << fraction;
            const int32_t wanted = wash.Pigment(paint, i);
            const int64_t added = int64_t(wanted - below) * wash.Weight(weight, below, wanted);
            const int64_t painted = ((int64_t(below) << 15) + added) * scale;
            // The edge of a selection keeps the paint that it has.
            return int32_t((before + ((painted - before) * share >> 8) + lot) >> fraction);
        });
    });
}

// What a cell's pigment takes of the light, by channel.
struct Pigment {
    Pigment(uint32_t cell, const Densities& densities) : share(cell >> 24 & 1 ? 1 : float(cell >> 24) / 255)
    {
        const ColorDensities color = densities.Of(cell);
        red = float(color.red) * share;
        green = float(color.green) * share;
        blue = float(color.blue) * share;
    }
    float Sum() const { return red + green + blue; }

    float share; // less than 1 at the rim
    float red, green, blue;
};

// Two wet paints in one cell: of each channel the stronger density, eased towards the weaker one the more equal the two
// are. So yellow and blue turn green and red and blue a dull purple, not black; a faint paint hardly changes a strong
// one, and the same over itself stays as it is. Easing more shows each row of a wash that is laid over another colour.
uint32_t mixed_wash(uint32_t found, uint32_t own, const Densities& densities)
{
    const Pigment a(found, densities), b(own, densities);
    const float weaker = std::min(a.Sum(), b.Sum()), stronger = std::max(a.Sum(), b.Sum());
    const float eased = stronger > 0 ? weaker / stronger / 4 : 0;
    const float share = stronger > 0 ? std::max(a.share, b.share) : 1;
    const auto channel = [&](float one, float other) {
        const float most = std::max(one, other), least = std::min(one, other);
        return densities.Channel(int32_t((most - (most - least) * eased) / share + 0.5f));
    };
    return pack_pixel(0, channel(a.red, b.red), channel(a.green, b.green), channel(a.blue, b.blue));
}

} // namespace

void row_digital_wet_subtractive(const StoreRowRec& run, const BrushStateRec& state)
{
    lay_wash(run, run.dest, state, EvenWash());
}

void row_mixing_wash(const StoreRowRec& run, const BrushStateRec& state)
{
    const PoolingWash wash(run);
    if (!run.own)
        return lay_wash(run, run.dest, state, wash);
    uint32_t before[tile_size];
    std::copy_n(run.own, run.count, before);
    lay_wash(run, run.own, state, wash);
    const Densities densities(state);
    for (int i = 0; i < run.count; ++i) {
        const uint32_t own = run.own[i], found = run.found[i];
        if (own == before[i])
            continue;
        const int32_t coverage = found ? merged_coverage(int32_t(found >> 24), int32_t(own >> 24)) : int32_t(own >> 24);
        run.dest[i] = found ? mixed_wash(found, own, densities) | uint32_t(with_diffusion(coverage, state)) << 24 : own;
    }
}

void row_digital_wet_diffuse_subtractive(const StoreRowRec& run, const BrushStateRec& state)
{
    int32_t amounts[tile_size];
    const uint32_t x257 = uint32_t(state.opacity.x257);
    const auto grain = [&](int i) {
        return uint32_t(uint16_t(((grain_weight_of(run, state, i) - 128) * int32_t(x257) + 0x10000) >> 8));
    };
    const auto amount = [&](int i) { return grain(i) * state.opacity.clamped >> 16; };
    const bool any = weigh_run<int32_t>(run, amounts, untouched, amount,
                                        [&](int i, uint32_t m) { return share_of(m) * amount(i) >> 8; });
    if (!any)
        return;
    const Densities densities(state);
    const ColorDensities brush = densities.Of(state.current_color);
    lay_wet_color(run, run.dest, state, amounts, [&](uint32_t color, int32_t scale, int) {
        // A light hand leaves less than one level at a time: rounded by lot, many dabs keep the hue.
        const int32_t lot = int32_t((color ^ uint32_t(scale) << 8) * 0x9E3779B1u >> 24);
        return densities.Changed(color, brush, [=](int32_t below, int32_t paint) {
            return below + int32_t((int64_t(paint) * scale + lot) >> 8);
        });
    });
}

// A mark wins only where it is darker than what is there. Its coverage is its brightness, and never 0: that would be
// an empty cell.
void row_marker_opacity(const StoreRowRec& run, const BrushStateRec& state)
{
    int32_t amounts[tile_size];
    const auto amount = [&](int i) {
        const int32_t grain = int32_t(int64_t(grain_weight_of(run, state, i) - 256) * state.grain.clamped >> 16) + 256;
        const uint32_t full = uint16_t((uint32_t(grain) * state.opacity.clamped >> 16) * uint32_t(state.opacity.x257));
        return full * run.mask[i] >> 8;
    };
    const bool any = weigh_run<int32_t>(run, amounts, untouched, amount,
                                        [&](int i, uint32_t m) { return share_of(m) * amount(i) >> 8; });
    if (!any)
        return;
    const Densities densities(state);
    const ColorDensities brush = densities.Of(state.current_color);
    const PaintTest takes_paint(run, state);
    for (int i = 0; i < run.count; ++i) {
        if (amounts[i] == untouched || !takes_paint(i))
            continue;
        const auto channel = [&](int32_t density) {
            return densities.Channel(int32_t(int64_t(density) * amounts[i] >> 16));
        };
        const int32_t red = channel(brush.red), green = channel(brush.green), blue = channel(brush.blue);
        const int32_t mean = std::max((red + green + blue) / 3, 1);
        const int32_t old = int32_t(run.dest[i] >> 24);
        if (old == 0 || mean <= old)
            run.dest[i] = pack_pixel(mean, red, green, blue);
    }
}

void row_digital_wet_remove_density(const StoreRowRec& run, const BrushStateRec& state)
{
    int32_t amounts[tile_size];
    const uint32_t full = state.opacity.clamped;
    const auto amount = [&](int i) { return run.mask[i] * full * 257 >> 16; };
    const bool any = weigh_run<int32_t>(run, amounts, untouched, amount,
                                        [&](int i, uint32_t m) { return share_of(m) * amount(i) >> 8; });
    const Densities densities(state);
    for (int i = 0; any && i < run.count; ++i) {
        uint32_t& cell = run.dest[i];
        if (amounts[i] == untouched || cell == 0)
            continue;
        const int64_t factor = 0xFFFF - amounts[i];
        const uint32_t color = densities.Changed(
            cell, {}, [=](int32_t density, int32_t) { return int32_t((density * factor + 0x8000) >> 16); });
        cell = color | uint32_t(with_diffusion(int32_t(cell >> 24), state)) << 24;
    }
}

} // namespace bristlon
