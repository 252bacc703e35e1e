#include "tavolin/effects/esoterica/auto_veldrin.h"

#include "bristlon/dabs/static_bristles.h"
#include "bristlon/host/brush_variant.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/pixels.h"
#include "bristlon/shared/random.h"
#include "bristlon/store/clone.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/brushes/variant_kinds.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/rects.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/layers/operation_target.h"
#include "tavolin/painting/dab_painting.h"
#include "tavolin/scripts/script_text.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace
{

constexpr uint16_t veldrin_opcode = 106;
constexpr int16_t progress_title = 913, no_water_colour = 215;

std::vector<uint8_t> brightness_of_source(const Rect& area)
{
    std::vector<uint8_t> values;
    std::vector<uint32_t> row(size_t(rect_width(area)));
    for (int16_t v = area.top; v < area.bottom; ++v) {
        clone_get_lum(v, area.left, int16_t(row.size()), row.data());
        std::ranges::transform(row, std::back_inserter(values),
                               [](uint32_t pixel) { return uint8_t(luminance(pixel)); });
    }
    return values;
}

double dab_area_estimate(const BrushVariant& brush)
{
    const double share = brush.profile == DabProfile::Cusp                                           ? 0.25
                         : brush.profile == DabProfile::Cubic || brush.profile == DabProfile::Linear ? 0.5
                         : brush.profile == DabProfile::Rounded                                      ? 0.75
                                                                                                     : 1;
    const double radius = double(brush.radius) * share;
    return double(brush.squeeze_log) * std::numbers::pi * radius * radius;
}

SingleDab dab_along(Fixed angle)
{
    SingleDab dab;
    dab.size = 0;
    dab.angle = angle & 0xFFFF;
    for (const int rank : {2, 1, 0})
        dab.hose_ranks[rank] = random_u16();
    dab.keep_angle = true;
    return dab;
}

// The points of a square are laid side by side, so that the dabs cover the area twice.
bool cover_area(DabPainting& painting, const Rect& area, const SmoothBrightness& brightness)
{
    const auto& points = bristlon::bristle_points().places;
    const double width = rect_width(area), height = rect_height(area);
    const double squares = std::sqrt(2 * width * height / dab_area_estimate(current_variant()) / double(points.size()));
    const int squares_a_side = std::max(1, int(std::ceil(squares)));
    const double all = double(points.size()) * squares_a_side * squares_a_side;
    double done = 0;
    for (int row = 0; row < squares_a_side; ++row)
        for (int column = 0; column < squares_a_side; ++column)
            for (const auto& point : points) {
                ++done;
                const double x = (column + point.x) / squares, y = (row + point.y) / squares;
                if (x >= 1 || y >= 1)
                    continue;
                const TNxPoint place = {to_fixed(area.left + width * x), to_fixed(area.top + height * y)};
                const Fixed contour = brightness.ContourAt(int(width * x), int(height * y));
                if (!painting.Lay(place, dab_along(contour), float(done / all)))
                    return false;
            }
    return true;
}

bool veldrin_script(const ScriptCall& call)
{
    return run_bare_script_command(call, {"auto_veldrin", veldrin_opcode, ScriptNeeds::Picture}, veldrin_script,
                                   auto_veldrin_command);
}

const ScriptCommands commands = {veldrin_script};

} // namespace

SmoothBrightness::SmoothBrightness(int width, int height, std::vector<uint8_t> values)
    : m_width(width), m_height(height), m_values(std::move(values))
{
    constexpr int passes = 4;
    for (int pass = 0; pass < passes; ++pass)
        Blur();
}

int SmoothBrightness::At(int x, int y) const
{
    return m_values[size_t(std::clamp(y, 0, m_height - 1)) * size_t(m_width) + size_t(std::clamp(x, 0, m_width - 1))];
}

// Each value becomes the mean of a disc around it.
void SmoothBrightness::Blur()
{
    constexpr int radius = 4, count = 49;
    constexpr std::array<int, 2 * radius + 1> reaches = {0, 2, 3, 3, 4, 3, 3, 2, 0};
    std::vector<uint8_t> blurred(m_values.size());
#pragma omp parallel for schedule(static)
    for (int y = 0; y < m_height; ++y) {
        int sum = 0;
        for (int i = 0; i <= 2 * radius; ++i)
            for (int x = -reaches[size_t(i)]; x <= reaches[size_t(i)]; ++x)
                sum += At(x, y + i - radius);
        for (int x = 0; x < m_width; ++x) {
            blurred[size_t(y) * size_t(m_width) + size_t(x)] = uint8_t((count / 2 + sum) / count);
            for (int i = 0; i <= 2 * radius; ++i) {
                const int reach = reaches[size_t(i)];
                sum += At(x + reach + 1, y + i - radius) - At(x - reach, y + i - radius);
            }
        }
    }
    m_values = std::move(blurred);
}

Fixed SmoothBrightness::ContourAt(int x, int y) const
{
    constexpr int farthest = 239, clear_difference = 15;
    const int here = At(x, y);
    for (int reach = 2; reach < std::min(farthest, m_width / 2); ++reach) {
        const int down = At(x, y - reach) - here, across = here - At(x + reach, y);
        if (std::abs(down) + std::abs(across) >= clear_difference)
            return to_fixed(0.5 - std::atan2(down, across) / std::numbers::pi);
    }
    return 0;
}

void auto_veldrin_command()
{
    canvas* const document = current_document();
    if (!document || !clone_points().clone_source)
        return;
    const OperationTarget target = get_operation_target(document);
    if (target.layer_target || target.mask_target || !target.rect_only)
        return;
    if (is_water_color_variant(current_variant())) {
        show_alert_message(no_water_colour);
        return;
    }
    const Rect area = document->op_rect;
    if (is_empty_rect(area) || !(dab_area_estimate(current_variant()) > 0) || bristlon::bristle_points().places.empty())
        return;
    const BusyCursor busy;
    const SmoothBrightness brightness(rect_width(area), rect_height(area), brightness_of_source(area));
    DabPainting painting(int16_t(veldrin_opcode), 1, progress_title);
    if (!painting.IsReady() || !cover_area(painting, area, brightness))
        return;
    painting.Finish();
    record_script_opcode(veldrin_opcode);
}
