#include "tavolin/effects/esoterica/custom_tile.h"

#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/pixels.h"
#include "tavolin/document/pixels/seed_fill.h"
#include "tavolin/effects/esoterica/tile_motifs.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>

namespace
{

int whole(Fixed value)
{
    return (value + 0x8000) >> 16;
}

// --- The lines of grout

class GroutMap
{
public:
    explicit GroutMap(const TiledPart& part)
        : m_part(part), m_width(part.Width()), m_height(part.Height()), m_marks(size_t(m_width) * size_t(m_height))
    {
    }

    uint8_t* Row(int row) { return &m_marks[size_t(row) * size_t(m_width)]; }
    bool IsInside(int x, int y) const { return x >= 0 && x < m_width && y >= 0 && y < m_height; }

    void LayBricks(int width, int height)
    {
        for (int row = 0; row < m_height; ++row) {
            const int y = row + m_part.area.top;
            const int shift = wrapped(y, 2 * height) >= height ? width / 2 : 0;
            for (int column = 0; column < m_width; ++column)
                Row(row)[column] = y % height == 0 || (column + m_part.area.left + shift) % width == 0;
        }
    }

    void FollowValues(const TileValues& values, int threshold)
    {
        std::vector<uint8_t> row(static_cast<size_t>(m_width));
        for (int y = 0; y < m_height; ++y) {
            values(y + m_part.area.top, m_part.area.left, row);
            std::ranges::transform(row, Row(y), [threshold](uint8_t value) { return uint8_t(value < threshold); });
        }
    }

    void DrawMotif(TileMotif motif, double scale, double degrees)
    {
        const double angle = degrees * std::numbers::pi / 180, size = scale + motif.scale;
        const double along = size * std::cos(angle), across = size * std::sin(angle);
        const auto turn = [=](PlanePoint& point) {
            point = {along * point.x + across * point.y, along * point.y - across * point.x};
        };
        std::ranges::for_each(motif.points, turn);
        turn(motif.a);
        turn(motif.b);
        const PlanePoint start = {double(m_part.middle.h - m_part.area.left),
                                  double(m_part.middle.v - m_part.area.top)};
        double reach = 0; // of one repetition
        for (const PlanePoint& point : motif.points)
            reach = std::max(reach, point.Length());

        // In steps along `a` and `b`, from the corners of the part.
        const double area = cross(motif.a, motif.b);
        double first_i = 0, last_i = 0, first_j = 0, last_j = 0;
        for (const double x : {-reach, m_width + reach})
            for (const double y : {-reach, m_height + reach}) {
                const PlanePoint way = PlanePoint{x, y} - start;
                const double i = cross(way, motif.b) / area, j = cross(motif.a, way) / area;
                first_i = std::min(first_i, i);
                last_i = std::max(last_i, i);
                first_j = std::min(first_j, j);
                last_j = std::max(last_j, j);
            }
        for (int i = int(std::floor(first_i)); i <= last_i; ++i)
            for (int j = int(std::floor(first_j)); j <= last_j; ++j) {
                const PlanePoint at = start + i * motif.a + j * motif.b;
                if (at.x >= -reach && at.x <= m_width + reach && at.y >= -reach && at.y <= m_height + reach)
                    DrawLines(motif, at);
            }
    }

    // To squares of so many pixels in place of single ones.
    void Thicken(int thickness)
    {
        const int before = (thickness - 1) / 2, behind = thickness / 2;
        std::vector<uint8_t> thick(m_marks.size());
        const auto spread = [&](int dx, int dy) {
            std::ranges::fill(thick, uint8_t(0));
            for (int y = 0; y < m_height; ++y)
                for (int x = 0; x < m_width; ++x)
                    if (Row(y)[x])
                        for (int i = -before; i <= behind; ++i)
                            if (IsInside(x + i * dx, y + i * dy))
                                thick[size_t(y + i * dy) * size_t(m_width) + size_t(x + i * dx)] = 1;
            m_marks.swap(thick);
        };
        spread(1, 0);
        spread(0, 1);
    }

private:
    void DrawLines(const TileMotif& motif, const PlanePoint& at)
    {
        for (const auto& [from, to] : motif.lines) {
            const PlanePoint a = at + motif.points[size_t(from)], b = at + motif.points[size_t(to)];
            DrawLine(int(std::lround(a.x)), int(std::lround(a.y)), int(std::lround(b.x)), int(std::lround(b.y)));
        }
    }

    // Both ends included.
    void DrawLine(int x, int y, int to_x, int to_y)
    {
        const int width = std::abs(to_x - x), height = std::abs(to_y - y);
        const int step_x = x < to_x ? 1 : -1, step_y = y < to_y ? 1 : -1;
        for (int error = width - height;;) {
            if (IsInside(x, y))
                Row(y)[x] = 1;
            if (x == to_x && y == to_y)
                return;
            const int twice = 2 * error;
            if (twice > -height) {
                error -= height;
                x += step_x;
            }
            if (twice < width) {
                error += width;
                y += step_y;
            }
        }
    }

    const TiledPart& m_part;
    const int m_width, m_height;
    std::vector<uint8_t> m_marks;
};

void draw_grout(GroutMap& grout, const TileOptions& options, const TileValues& values)
{
    const auto side = [](Fixed wanted) { return std::clamp(whole(wanted), 2, 100); };
    if (options.source >= int16_t(TileSource::CloneSource))
        grout.FollowValues(values, whole(options.threshold));
    else if (options.source >= int16_t(TilePattern::Hexagons))
        grout.DrawMotif(tile_motif(TilePattern(options.source)), options.scale / 65536.0, options.angle / 65536.0);
    else
        grout.LayBricks(side(options.brick_width), side(options.brick_height));
    if (whole(options.thickness) >= 2)
        grout.Thicken(whole(options.thickness));
}

// --- The tiles

// How much a pixel's colour counts.
int weight_of(const TiledPart& part, uint32_t pixel)
{
    return part.has_transparency ? 255 - int(pixel >> 24) : 1;
}

struct Run {
    int left, right, row;
};

class TileColours
{
public:
    TileColours(TiledPart& part, GroutMap& grout) : m_part(part), m_grout(grout), m_done(part) {}

    void ColourTileAt(int x, int y)
    {
        if (m_done.Row(y)[x] || m_grout.Row(y)[x])
            return;
        m_runs.clear();
        int64_t red = 0, green = 0, blue = 0, count = 0;
        seed_fill(
            x, y, [this](int h, int v) { return m_done.IsInside(h, v) && !m_done.Row(v)[h] && !m_grout.Row(v)[h]; },
            [&](int left, int right, int row) {
                std::fill(m_done.Row(row) + left, m_done.Row(row) + right + 1, uint8_t(1));
                m_runs.push_back({left, right, row});
                for (int h = left; h <= right; ++h) {
                    const uint32_t pixel = PixelAt(h, row);
                    const int weight = weight_of(m_part, pixel);
                    red += weight * red_of(pixel);
                    green += weight * green_of(pixel);
                    blue += weight * blue_of(pixel);
                    count += weight;
                }
            });
        if (count == 0)
            return;
        const uint32_t mean = pack_pixel(0, int32_t(red / count), int32_t(green / count), int32_t(blue / count));
        for (const Run& run : m_runs)
            for (int h = run.left; h <= run.right; ++h)
                PixelAt(h, run.row) = (PixelAt(h, run.row) & 0xFF000000) | mean;
    }

private:
    uint32_t& PixelAt(int x, int y) { return m_part.pixels[size_t(y) * size_t(m_part.Width()) + size_t(x)]; }

    TiledPart& m_part;
    GroutMap& m_grout;
    GroutMap m_done;
    std::vector<Run> m_runs; // of one tile
};

// Colours of tiles run into the grout; nearer ones count more. Grout mixes with grout only where it is painted.
void blur_row(const std::vector<uint32_t>& before, TiledPart& part, GroutMap& grout, int y, int radius,
              bool grout_counts)
{
    const int width = part.Width();
    for (int x = 0; x < width; ++x) {
        if (!grout.Row(y)[x])
            continue;
        double red = 0, green = 0, blue = 0, sum = 0;
        for (int dy = -radius; dy <= radius; ++dy)
            for (int dx = -radius; dx <= radius; ++dx) {
                if (!grout.IsInside(x + dx, y + dy) || (!grout_counts && grout.Row(y + dy)[x + dx]))
                    continue;
                const uint32_t pixel = before[size_t(y + dy) * size_t(width) + size_t(x + dx)];
                const double weight =
                    std::max(0.0, 1 - std::sqrt(dx * dx + dy * dy) / (radius + 1)) * weight_of(part, pixel);
                red += weight * red_of(pixel);
                green += weight * green_of(pixel);
                blue += weight * blue_of(pixel);
                sum += weight;
            }
        uint32_t& pixel = part.pixels[size_t(y) * size_t(width) + size_t(x)];
        if (sum > 0)
            pixel = pack_pixel(int32_t(pixel >> 24), int32_t(red / sum), int32_t(green / sum), int32_t(blue / sum));
    }
}

} // namespace

bool lay_tiles(TiledPart& part, const TileOptions& options, const TileValues& values,
               const std::function<bool(float done)>& go_on)
{
    const int width = part.Width(), height = part.Height();
    const int passes = std::clamp(whole(options.blur_passes), 0, 5),
              radius = std::clamp(whole(options.blur_radius), 1, 20);
    const auto steps = float(height) * float(passes + 1);
    GroutMap grout(part);
    draw_grout(grout, options, values);
    TileColours tiles(part, grout);
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x)
            tiles.ColourTileAt(x, y);
        if (!go_on(float(y) / steps))
            return false;
    }
    if (options.paints_grout)
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                if (uint32_t& pixel = part.pixels[size_t(y) * size_t(width) + size_t(x)]; grout.Row(y)[x])
                    pixel = (pixel & 0xFF000000) | (options.grout_colour & 0xFFFFFF);
    for (int pass = 0; pass < passes; ++pass) {
        const std::vector<uint32_t> before = part.pixels;
        for (int y = 0; y < height; ++y) {
            blur_row(before, part, grout, y, radius, options.paints_grout);
            if (!go_on(float(height * (pass + 1) + y) / steps))
                return false;
        }
    }
    return true;
}
