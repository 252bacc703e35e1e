#include "bristlon/dabs/static_bristles.h"

#include "bristlon/engine/state.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/random.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/resources.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace bristlon
{

namespace
{

constexpr OSType points_type = 'P' << 24 | 'S' << 16 | 'T' << 8 | '2';
constexpr int16_t points_id = 1;

BristlePoints loaded_points;

// In memory the record has the machine's byte order: a 16-bit count, then three 32-bit fractions a point.
bool read_points(const uint8_t* data, int64_t size, BristlePoints& points)
{
    constexpr int64_t header = 2, record = 12;
    uint16_t count = 0;
    if (size < header)
        return false;
    std::memcpy(&count, data, sizeof count);
    if (count == 0 || header + count * record > size)
        return false;

    const auto fraction = [](uint32_t value) { return value / 4294967296.0; };
    double weights = 0;
    for (int i = 0; i < count; ++i) {
        uint32_t values[3];
        std::memcpy(values, data + header + i * record, sizeof values);
        points.places.push_back({fraction(values[0]), fraction(values[1])});
        weights += std::sqrt(fraction(values[2]));
    }
    points.count_root = std::sqrt(double(count));
    points.mean_weight = weights / count;
    return true;
}

// One dab while its bristles are drawn. Lengths are in cells of the tiled pattern.
class BristleDab
{
public:
    BristleDab(const BrushVariant& brush, DabMask& mask, double radius, double phase_x, double phase_y)
        : m_brush(brush),
          m_mask(mask),
          m_phase_x(phase_x),
          m_phase_y(phase_y),
          m_cell(cell_size(std::pow(radius / brush.radius, double(brush.scale_size)) * brush.speckle_scale *
                           (brush.use_feature_map ? feature_size_by_radius(brush) : 1) * bristle_points().count_root)),
          m_reach(radius / m_cell)
    {
    }

    void Draw()
    {
        const BristlePoints& points = bristle_points();
        const int first_row = int(std::floor(PatternY(0))), last_row = int(std::floor(PatternY(m_mask.rows)));
        const int first_column = int(std::floor(PatternX(0))), last_column = int(std::floor(PatternX(m_mask.columns)));
        for (const PlanePoint& place : points.places)
            for (int row = first_row; row <= last_row; ++row)
                for (int column = first_column; column <= last_column; ++column)
                    DrawBristle(column + place.x, row + place.y, points.mean_weight);
    }

private:
    // More than 4 bristles a pixel look no different, and neither does a pattern larger than any dab.
    static double cell_size(double pixels)
    {
        constexpr double largest = 1e6;
        return std::min(std::max(bristle_points().count_root / 2, pixels), largest);
    }

    double PatternX(double column) const { return (column - m_mask.centre_column - m_phase_x) / m_cell + 0.5; }
    double PatternY(double row) const { return (row - m_mask.centre_row - m_phase_y) / m_cell + 0.5; }

    void DrawBristle(double x, double y, double mean_weight)
    {
        const double dx = x - m_centre_x, dy = y - m_centre_y, square = dx * dx + dy * dy;
        if (!(square < m_reach * m_reach))
            return;
        const double distance = std::sqrt(square);
        const double fall_off = std::min(1.0, 5 * (1 - distance / m_reach));
        // The thinnest hairs, at the rim, are smaller than the way from dab to dab, and would leave dotted lines.
        constexpr double thinnest = 0.35;
        if (m_brush.use_feature_map && fall_off < thinnest)
            return;
        const double chance = random_state_next(m_random_state) / 2147483647.0;
        double radius = ((chance - 0.5) * m_brush.rand_rad + 1) * m_brush.factor * mean_weight * fall_off;
        double strength = 1;
        if (!(radius >= 1 / m_cell)) {
            strength = std::max(radius * m_cell, 0.0);
            radius = 1 / m_cell;
        }
        constexpr double whole_cell = 1; // leaves no gaps
        FillDisc(x, y, std::min(radius, whole_cell), strength);
    }

    void FillDisc(double x, double y, double radius, double strength)
    {
        const auto pixel = [this](double pattern, int centre, double phase, int end) {
            return int(std::clamp((pattern - 0.5) * m_cell + centre + phase, -1.0, double(end)));
        };
        const int top = std::max(pixel(y - radius, m_mask.centre_row, m_phase_y, m_mask.rows), 0);
        const int bottom = std::min(pixel(y + radius, m_mask.centre_row, m_phase_y, m_mask.rows) + 1, m_mask.rows - 1);
        const int left = std::max(pixel(x - radius, m_mask.centre_column, m_phase_x, m_mask.columns), 0);
        const int right =
            std::min(pixel(x + radius, m_mask.centre_column, m_phase_x, m_mask.columns) + 1, m_mask.columns - 1);
        for (int row = top; row <= bottom; ++row) {
            const double dy = PatternY(row) - y;
            for (int column = left; column <= right; ++column) {
                const double dx = PatternX(column) - x, square = dx * dx + dy * dy;
                if (square > radius * radius)
                    continue;
                const double coverage = std::min(1.0, (radius - std::sqrt(square)) * m_cell);
                uint8_t& pixel = m_mask.row(row)[column];
                pixel = std::max(pixel, uint8_t(coverage * strength * 255));
            }
        }
    }

    const BrushVariant& m_brush;
    DabMask& m_mask;
    const double m_phase_x, m_phase_y;
    const double m_cell; // pixels
    const double m_reach;
    // The disc moves with its hairs where they grow; else it stays on the whole pixel, and hairs come and go at the
    // rim.
    const double m_centre_x = m_brush.use_feature_map ? 0.5 : PatternX(m_mask.centre_column);
    const double m_centre_y = m_brush.use_feature_map ? 0.5 : PatternY(m_mask.centre_row);
    int32_t m_random_state = 19088743;
};

} // namespace

float feature_size_by_radius(const BrushVariant& brush)
{
    const float from = brush.min_feature_rad, to = brush.max_feature_rad;
    const float place = from < to ? (brush.radius - from) / (to - from) : 0;
    return brush.min_feature_map + std::max(0.0f, place * (brush.max_feature_map - brush.min_feature_map));
}

bool load_static_bristle_points()
{
    const int16_t current_file = CurResFile();
    UseResFile(*context.base_res_file);
    const Handle resource = Get1Resource(points_type, points_id);
    UseResFile(current_file);
    if (!resource)
        return false;
    DetachResource(resource);
    BristlePoints points;
    const bool good = *resource && read_points(*resource, GetHandleSize(resource), points);
    DisposeHandle(resource);
    if (good)
        loaded_points = std::move(points);
    return good;
}

const BristlePoints& bristle_points()
{
    return loaded_points;
}

DabMask render_static_bristle_mask(const BrushVariant& brush, Fixed radius, double phase_x, double phase_y)
{
    const double pixels = radius / 65536.0;
    const int top = floor_double_to_short(-phase_y - pixels), left = floor_double_to_short(-phase_x - pixels);
    DabMask mask(int16_t(ceil_double_to_short(pixels - phase_y) - top + 2),
                 int16_t(ceil_double_to_short(pixels - phase_x) - left + 2), int16_t(1 - top), int16_t(1 - left));
    BristleDab(brush, mask, pixels, phase_x, phase_y).Draw();
    if (is_digital_wet_method(brush.pen_type)) {
        constexpr uint8_t faintest = 10, wet_inside = 65;
        for (int i = 0; i < mask.rows * mask.columns; ++i)
            mask.coverage[size_t(i)] = mask.coverage[size_t(i)] < faintest ? 0 : wet_inside;
    }
    return mask;
}

} // namespace bristlon
