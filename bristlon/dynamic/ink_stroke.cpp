#include "bristlon/dynamic/ink_stroke.h"

#include "bristlon/dynamic/canvas_color.h"
#include "bristlon/dynamic/deposit.h"
#include "bristlon/dynamic/disc_weights.h"
#include "bristlon/dynamic/step_expression.h"
#include "bristlon/dynamic/step_plan.h"
#include "bristlon/engine/state.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/wet/blur.h"
#include "riplib/picture_database.h"

#include <bit>
#include <cmath>
#include <optional>

namespace bristlon
{

namespace
{

constexpr int most_stamps = 10001; // of one bristle in one step
constexpr float full_blur = 10;    // pixels

float random_share()
{
    return float(random_u16()) / 65536;
}

// A value of which a random part may be missing.
float varied(float randomness)
{
    const float part = std::clamp(randomness, 0.0f, 1.0f);
    return 1 - part + part * random_share();
}

float mean_of_varied(float randomness)
{
    return 1 - std::clamp(randomness, 0.0f, 1.0f) / 2;
}

// Width of the stamps' soft edge, in radii.
float edge_softness()
{
    constexpr float softest = 4;
    return std::clamp(variant().smoothness, 0.0f, softest);
}

// What a type of liquid ink does to the amount of ink and to its colour, in this order.
struct InkSteps {
    bool soften_ink = false, soften_color = false;
    int add = 0; // 1 lays ink, -1 takes it away
    bool erase = false;
    bool color = false;

    friend bool operator==(const InkSteps&, const InkSteps&) = default;
};

InkSteps steps_of(LiquidInkType type)
{
    switch (type) {
    case LiquidInkType::InkPlusColor:
        return {.add = 1, .color = true};
    case LiquidInkType::InkOnly:
        return {.add = 1};
    case LiquidInkType::ColorOnly:
        return {.color = true};
    case LiquidInkType::SoftenInkPlusColor:
        return {.soften_ink = true, .soften_color = true};
    case LiquidInkType::SoftenInkOnly:
        return {.soften_ink = true};
    case LiquidInkType::SoftenColorOnly:
        return {.soften_color = true};
    case LiquidInkType::Resist:
        return {.add = -1};
    case LiquidInkType::Erase:
        return {.erase = true};
    case LiquidInkType::PresoftenedInkPlusColor:
        return {.soften_ink = true, .add = 1, .color = true};
    }
    return {};
}

// What a stamp, or a line of them, does to a cell.
struct InkCover {
    float weight = 0; // the mean of all that reach the cell
    float times = 1;  // how many these are
    float way = 0;    // where they lie on the line; 1 is its end
};

class InkFootprint
{
public:
    InkFootprint(const InkStamp& stamp, float wider)
        : m_x(stamp.x),
          m_y(stamp.y),
          m_inner(std::max(0.0f, (1 - stamp.softness) * (stamp.radius + wider))),
          m_outer((1 + stamp.softness) * (stamp.radius + wider)),
          m_band(m_outer - m_inner),
          m_length(stamp.way_x == 0 && stamp.way_y == 0 ? 0 : std::hypot(stamp.way_x, stamp.way_y)),
          m_along_x(m_length > 0 ? stamp.way_x / m_length : 0),
          m_along_y(m_length > 0 ? stamp.way_y / m_length : 0),
          m_spacing(stamp.spacing)
    {
    }

    InkCover At(float x, float y) const
    {
        const float dx = x - m_x, dy = y - m_y;
        return m_length > 0 ? OfLine(dx, dy) : InkCover{WeightAt(dx * dx + dy * dy)};
    }

    bool IsLine() const { return m_length > 0; }
    SoftDisc Disc() const { return {m_x, m_y, m_inner, m_outer}; }
    DiscLine Line() const { return {Disc(), m_along_x, m_along_y, m_length, m_spacing}; }

    TNxRect Bounds() const
    {
        const float end_x = m_x + m_along_x * m_length, end_y = m_y + m_along_y * m_length;
        return pixels_around(std::min(m_x, end_x) - m_outer, std::min(m_y, end_y) - m_outer,
                             std::max(m_x, end_x) + m_outer, std::max(m_y, end_y) + m_outer);
    }

    // The cells of a row that can be reached.
    std::pair<int, int> Reach(int left, int right, float y) const
    {
        constexpr float flat = 0.01f;
        if (std::abs(m_along_y) < flat)
            return {left, right};
        const float middle = m_x + (y - m_y) * m_along_x / m_along_y, aside = m_outer / std::abs(m_along_y) + 1;
        return {int(std::clamp(middle - aside, float(left), float(right))),
                int(std::clamp(middle + aside, float(left), float(right)))};
    }

private:
    float WeightAt(float square) const
    {
        if (square > m_outer * m_outer)
            return 0;
        if (square < m_inner * m_inner)
            return 1;
        const float outward = m_band > 0 ? (std::sqrt(square) - m_inner) / m_band : 1;
        return 1 - (3 - 2 * outward) * outward * outward;
    }

    InkCover OfLine(float dx, float dy) const
    {
        const float along = dx * m_along_x + dy * m_along_y, across = dx * m_along_y - dy * m_along_x;
        const float room = m_outer * m_outer - across * across;
        if (!(room > 0))
            return {};
        const float half = std::sqrt(room), from = std::max(along - half, 0.0f), to = std::min(along + half, m_length);
        if (!(from < to))
            return {};
        constexpr int samples = 4;
        const float step = (to - from) / samples;
        float sum = 0;
        for (int i = 0; i < samples; ++i) {
            const float before = from + (float(i) + 0.5f) * step - along;
            sum += WeightAt(before * before + across * across);
        }
        return {sum / samples, (to - from) / m_spacing, (from + to) / 2 / m_length};
    }

    const float m_x, m_y, m_inner, m_outer, m_band;
    const float m_length, m_along_x, m_along_y, m_spacing; // of a line; 0 for a single stamp
};

// Colours are stamped around the middles of the pixels, and half a pixel wider than the ink.
constexpr float color_margin = 0.5f;

// Ink or colours under a stamp, blurred.
template <class Image, class Cell>
class BlurredArea
{
public:
    BlurredArea(const picture_database& plane, const TNxRect& area, float radius)
        : m_area(area), m_cells(size_t(area.GetArea()))
    {
        for (int v = area.top; v < area.bottom; ++v)
            plane->pb_get(v, area.left, area.GetWidth(), reinterpret_cast<uint32_t*>(&At(area.left, v)));
        Image{area.GetHeight(), area.GetWidth(), m_cells.data()}.Blur(radius);
    }

    Cell& At(int h, int v) { return m_cells[size_t((v - m_area.top) * m_area.GetWidth() + h - m_area.left)]; }

private:
    const TNxRect m_area;
    std::vector<Cell> m_cells;
};

// Calls `visit(h, v)` for the cells that a stamp may reach; `place` is where in a cell the distance is measured.
template <class Visit>
void for_cells(const TNxRect& window, const InkFootprint& footprint, float place, const Visit& visit)
{
    for (int v = window.top; v < window.bottom; ++v) {
        const auto [left, right] = footprint.Reach(window.left, window.right, float(v) + place);
        for (int h = left; h < right; ++h)
            visit(h, v);
    }
}

// `change(ink, cover, h, v)` is added where nothing is held back.
template <class Change>
void change_ink(const PaintedTile& tile, const TNxRect& window, const InkStamp& stamp, const Change& change)
{
    const InkFootprint footprint(stamp, 0);
    for_cells(window, footprint, 0, [&](int h, int v) {
        const InkCover cover = footprint.At(float(h), float(v));
        if (cover.weight == 0)
            return;
        uint32_t& cell = tile.InkAmount(h, v);
        const float ink = std::bit_cast<float>(cell);
        cell = std::bit_cast<uint32_t>(ink + change(ink, cover, h, v) * tile.SelectionAt(h, v));
    });
}

// Ink shows its colour where there is any of it, so that a clear cell takes that at no opacity, too.
uint32_t color_under_stamp(uint32_t color, uint32_t cell, float part)
{
    const uint32_t mixed = mix_paint_transparent(color, cell, to_fixed(part));
    return mixed >> 24 == 255 ? 0xFF000000 | color : mixed;
}

// `color(h, v)` comes over the cells' own.
template <class Color>
void change_color(const PaintedTile& tile, const TNxRect& window, const InkStamp& stamp, const Color& color)
{
    const InkFootprint footprint(stamp, color_margin);
    for_cells(window, footprint, 0.5f, [&](int h, int v) {
        uint32_t& cell = tile.Cell(h, v);
        const uint32_t own = color(h, v);
        if (own == cell)
            return;
        const InkCover cover = footprint.At(float(h) + 0.5f, float(v) + 0.5f);
        if (cover.weight == 0)
            return;
        const float selected = tile.SelectionAt(h, v);
        if (selected != 0)
            cell = color_under_stamp(own, cell, changed_part(cover.weight * stamp.opacity, cover.times) * selected);
    });
}

// The window in whole vectors. What it gains lies beside the stamp. Nothing at the right edge of a picture that ends
// within a tile.
std::optional<CellWindow> widened(const PaintedTile& tile, const TNxRect& window)
{
    const int columns = (window.GetWidth() + weights_at_once - 1) / weights_at_once * weights_at_once;
    const int end = tile.area().left + tile_size, left = std::min(window.left, end - columns);
    if (left + columns > tile.area().right)
        return std::nullopt;
    return CellWindow{&tile.InkAmount(left, window.top), left, window.top, columns, window.GetHeight()};
}

// Without the rows above and below the disc.
CellWindow rows_of(const SoftDisc& disc, CellWindow window)
{
    constexpr float beyond = 0.01f; // weights are 0 from there on, however they are rounded
    const int above = std::clamp(int(disc.y - disc.outer - beyond) - window.top, 0, window.rows);
    const int end = std::clamp(int(disc.y + disc.outer + beyond) + 1 - window.top, above, window.rows);
    window.cells += above * tile_size;
    window.top += above;
    window.rows = end - above;
    return window;
}

void color_free_disc(const PaintedTile& tile, const TNxRect& window, const InkStamp& stamp)
{
    const SoftDisc disc = InkFootprint(stamp, color_margin).Disc();
    const int count = window.GetWidth();
    float weights[tile_size + weights_at_once];
    for (int v = window.top; v < window.bottom; ++v) {
        uint32_t* const cells = &tile.Cell(window.left, v);
        if (std::all_of(cells, cells + count, [&](uint32_t cell) { return cell == stamp.color; }))
            continue;
        disc_weights(disc, window.left, 0.5f, float(v) + 0.5f, count, weights);
        for (int i = 0; i < count; ++i)
            if (cells[i] != stamp.color && weights[i] != 0)
                cells[i] = color_under_stamp(stamp.color, cells[i], weights[i] * stamp.opacity);
    }
}

// The same as the two above for ink and colour that nothing holds back, as most are.
void lay_free_stamp(const PaintedTile& tile, const TNxRect& window, const CellWindow& ink, const InkStamp& stamp)
{
    const InkFootprint footprint(stamp, 0);
    if (footprint.IsLine())
        add_line(footprint.Line(), stamp.strength, stamp.end_strength, ink);
    else
        add_disc(footprint.Disc(), stamp.strength, rows_of(footprint.Disc(), ink));

    CellWindow colors = ink;
    colors.cells = &tile.Cell(ink.left, ink.top);
    if (are_all(colors, stamp.color))
        return;
    if (footprint.IsLine())
        change_color(tile, window, stamp, [&](int, int) { return stamp.color; });
    else
        color_free_disc(tile, window, stamp);
}

void lay_stamp(const PaintedTile& tile, const TNxRect& window, const InkStamp& stamp, const InkSteps& steps)
{
    constexpr InkSteps ink_and_color = {.add = 1, .color = true};
    if (steps == ink_and_color && !tile.HasSelection())
        if (const std::optional<CellWindow> ink = widened(tile, window))
            return lay_free_stamp(tile, window, *ink, stamp);
    const auto strength = [&](const InkCover& cover) {
        return stamp.strength + (stamp.end_strength - stamp.strength) * cover.way;
    };
    if (steps.add)
        change_ink(tile, window, stamp, [&](float, const InkCover& cover, int, int) {
            return strength(cover) * cover.weight * cover.times * float(steps.add);
        });
    if (steps.erase) {
        constexpr float no_ink = -0.5f;
        change_ink(tile, window, stamp, [&](float ink, const InkCover& cover, int, int) {
            return (no_ink - ink) * changed_part(strength(cover) * cover.weight, cover.times);
        });
    }
    if (steps.color)
        change_color(tile, window, stamp, [&](int, int) { return stamp.color; });
}

using InkPlan = StepPlan<uint32_t>; // number of the stamp

// Softening reads beyond its own pixels, so it goes stamp by stamp.
void soften(const CBrush& brush, const InkPlan& plan, const InkStamp& stamp, const InkSteps& steps)
{
    const PictureRecord& layer = *brush.ink_layer;
    const auto under = [&](float wider) {
        TNxRect area = InkFootprint(stamp, wider).Bounds();
        area.Intersect({0, 0, layer.width, layer.height}, true);
        return area;
    };
    const auto on_tiles = [&](const TNxRect& area, const auto& paint) {
        plan.tiles().ForTilesUnder(area, [&](size_t index) {
            const PaintedTile& tile = plan.tiles().tiles()[index];
            TNxRect window = area;
            if (window.Intersect(tile.area(), true))
                paint(tile, window);
        });
    };
    if (const TNxRect area = under(0); steps.soften_ink && !area.Empty()) {
        BlurredArea<FloatImage, float> blurred(layer.depth_plane, area, stamp.ink_blur);
        on_tiles(area, [&](const PaintedTile& tile, const TNxRect& window) {
            change_ink(tile, window, stamp, [&](float ink, const InkCover& cover, int h, int v) {
                return (blurred.At(h, v) - ink) * cover.weight;
            });
        });
    }
    if (const TNxRect area = under(color_margin); steps.soften_color && !area.Empty()) {
        BlurredArea<BlurImage, uint32_t> blurred(layer.wet_plane, area, stamp.color_blur);
        on_tiles(area, [&](const PaintedTile& tile, const TNxRect& window) {
            change_color(tile, window, stamp, [&](int h, int v) {
                const uint32_t color = blurred.At(h, v);
                return color >> 24 == 255 ? tile.Cell(h, v) : color; // no colour is near
            });
        });
    }
    on_tiles(under(color_margin),
             [&](const PaintedTile& tile, const TNxRect& window) { lay_stamp(tile, window, stamp, steps); });
}

// Each stamp with its copies, where there are any.
std::vector<InkStamp> repeat(const std::vector<InkStamp>& stamps, const WrappedCopies& copies)
{
    std::vector<InkStamp> all;
    if (copies.size() == 1)
        return all;
    all.reserve(stamps.size() * copies.size());
    for (const InkStamp& stamp : stamps)
        for (const WrappedCopies::Step& copy : copies) {
            InkStamp& moved = all.emplace_back(stamp);
            moved.x += float(copy.h);
            moved.y += float(copy.v);
        }
    return all;
}

// A large brush lays thousands of stamps at each step: the room for them goes on to the next one.
std::vector<InkStamp>& room_for_stamps()
{
    thread_local std::vector<InkStamp> room;
    return room;
}

} // namespace

float ink_stamp_radius(const BrushBristle& bristle)
{
    constexpr float usual_fraction = 0.0129852f, smallest = 0.01f;
    const BrushVariant& brush = variant();
    const float fraction = brush.bristle_fraction > 0 ? brush.bristle_fraction : usual_fraction;
    return std::max(brush.feature_size * fraction * bristle.size_factor, smallest);
}

InkStroke::InkStroke(const CBrush& brush) : m_brush(brush), m_stamps(std::move(room_for_stamps()))
{
    m_stamps.clear();
}

InkStroke::~InkStroke()
{
    room_for_stamps() = std::move(m_stamps);
}

InkStamp InkStroke::BristleStamp(const BrushBristle& bristle, float size, const BrushTrackingState& at) const
{
    const BrushVariant& brush = variant();
    const float full = brush.volume_animator == ExpressionSource::None ? 1 : expression_value(volume_expression(), at);
    const float volume = (full * (1 - brush.min_volume) + brush.min_volume) * brush.volume;
    InkStamp stamp;
    stamp.x = float(at.point->x) / 65536;
    stamp.y = float(at.point->y) / 65536;
    stamp.radius = size;
    stamp.softness = edge_softness();
    stamp.strength = bristle.volume_factor * volume;
    stamp.color = takes_clone_color() ? vary_color(mapped_clone_color(bristle.x, bristle.y)) : bristle.loaded_color;
    stamp.opacity = float(brush_state().opacity.value) / 65536;
    return stamp;
}

// A copy of a pattern lies at most one picture away.
bool InkStroke::IsNearPicture(const InkStamp& stamp) const
{
    const int width = m_brush.target->width, height = m_brush.target->height;
    if (stamp.x >= 0 && stamp.y >= 0 && stamp.x < float(width) && stamp.y < float(height))
        return true;
    TNxRect bounds = InkFootprint(stamp, color_margin).Bounds();
    return bounds.Intersect({-width, -height, 2 * width, 2 * height}, true);
}

void InkStroke::LayLine(InkStamp from, const InkStamp& to, float spacing)
{
    const BrushVariant& brush = variant();
    const float part = mean_of_varied(brush.random_volume);
    from.radius *= mean_of_varied(brush.random_size);
    from.strength *= part;
    from.end_strength = to.strength * part;
    from.way_x = to.x - from.x;
    from.way_y = to.y - from.y;
    from.spacing = spacing;
    if (IsNearPicture(from))
        m_stamps.push_back(from);
}

void InkStroke::Follow(const BrushBristle& bristle, InkTrail& trail, const BrushTrackingState& current)
{
    const BrushVariant& brush = variant();
    const InkSteps steps = steps_of(brush.liquid_ink_type);
    const bool softens = steps.soften_ink || steps.soften_color;
    const float pressure = float(current.point->pressure) / 65536;
    const float dx = bristle.x - trail.x, dy = bristle.y - trail.y;
    const float length = std::sqrt(dx * dx + dy * dy);
    const float size = ink_stamp_radius(bristle);
    constexpr float smallest_spacing = 1.0f / 64, closest_softening = 1;
    const float spacing = std::max(brush.advance * size, softens ? closest_softening : smallest_spacing);

    BrushSavePnt point = *current.point;
    const auto stamp_at = [&](float way) {
        const float share = way / length;
        point.x = to_fixed(trail.x + dx * share);
        point.y = to_fixed(trail.y + dy * share);
        const float pressed = trail.pressure + (pressure - trail.pressure) * share;
        point.pressure = to_fixed(pressed);
        InkStamp stamp = BristleStamp(bristle, size, {&point, current.distance, current.step_x, current.step_y});
        stamp.ink_blur =
            full_blur * (brush.liquid_ink_type == LiquidInkType::PresoftenedInkPlusColor ? pressure : pressed);
        stamp.color_blur = full_blur * pressure;
        return stamp;
    };

    constexpr float farthest = 50000; // no picture is as wide
    constexpr float even = 0.5f;
    float way = 0;
    if (spacing < even && !softens && trail.spacing < length && length < farthest) {
        LayLine(stamp_at(trail.spacing), stamp_at(length), spacing);
        trail = {bristle.x, bristle.y, pressure, 0};
        return;
    }
    for (int laid = 0; laid < most_stamps && length < farthest && way + trail.spacing < length; ++laid) {
        way += trail.spacing;
        trail.spacing = spacing;
        InkStamp stamp = stamp_at(way);
        stamp.radius *= varied(brush.random_size);
        stamp.strength *= varied(brush.random_volume);
        if (IsNearPicture(stamp))
            m_stamps.push_back(stamp);
    }
    trail = {bristle.x, bristle.y, pressure, std::max(trail.spacing - (length - way), 0.0f)};
}

void InkStroke::Drop(float x, float y, float radius, uint32_t color, float opacity)
{
    const BrushVariant& brush = variant();
    m_stamps.push_back({x, y, radius, edge_softness(), brush.volume * opacity, color, opacity, full_blur * opacity,
                        full_blur * opacity});
}

void InkStroke::Paint(TNxRect& dirty) const
{
    const InkSteps steps = steps_of(variant().liquid_ink_type);
    if (steps == InkSteps())
        return;
    constexpr int64_t team_work = 1'000'000; // a pixel takes little
    InkPlan plan(m_brush, TileOp::AllLayers, team_work);
    const std::vector<InkStamp> repeated = repeat(m_stamps, plan.copies());
    const std::vector<InkStamp>& stamps = repeated.empty() ? m_stamps : repeated;
    const bool softens = steps.soften_ink || steps.soften_color;
    plan.Expect(stamps.size());
    for (uint32_t i = 0; i < stamps.size(); ++i) {
        plan.Add(InkFootprint(stamps[i], color_margin).Bounds(), i);
        if (softens)
            soften(m_brush, plan, stamps[i], steps);
    }
    if (!softens)
        plan.PaintAll([&](const PaintedTile& tile, const TNxRect& window, uint32_t stamp) {
            lay_stamp(tile, window, stamps[stamp], steps);
        });
    dirty.Union(plan.painted());
}

} // namespace bristlon
