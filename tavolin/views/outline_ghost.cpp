#include "tavolin/views/outline_ghost.h"

#include "bristlon/dabs/preview.h"
#include "bristlon/host/brush_kinds.h"
#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/windows.h"
#include "tavolin/brushes/variant_swap.h"
#include "tavolin/document/rects.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/views/brush_footprint.h"
#include "tavolin/views/edit_area.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace
{

constexpr int largest_filled = 6;
constexpr uint32_t white = 0xFFFFFF;

// The pen holds a knife by its end.
Point knife_offset(const BrushVariant& brush, int side)
{
    const double angle = brush.mouse_bearing * 2 * std::numbers::pi;
    return {int16_t(std::lround(std::sin(angle) * side / 2)), int16_t(std::lround(-std::cos(angle) * side / 2))};
}

// One pixel wide, just outside of what is covered.
std::vector<uint32_t> outline_of(const std::vector<uint32_t>& dab, int side)
{
    const auto covered = [&](int v, int h) {
        return v >= 0 && h >= 0 && v < side && h < side && (dab[size_t(v * side + h)] & 0xFF) < 128;
    };
    std::vector<uint32_t> outline(dab.size(), 0);
    for (int v = 0; v < side; ++v)
        for (int h = 0; h < side; ++h)
            if (!covered(v, h) && (covered(v - 1, h) || covered(v + 1, h) || covered(v, h - 1) || covered(v, h + 1)))
                outline[size_t(v * side + h)] = white;
    return outline;
}

// Anticlockwise.
std::vector<uint32_t> turned(const std::vector<uint32_t>& dab, int side, double angle)
{
    const double cosine = std::cos(angle), sine = std::sin(angle);
    std::vector<uint32_t> result(dab.size(), white);
    for (int v = 0; v < side; ++v)
        for (int h = 0; h < side; ++h) {
            const int x = h - side / 2, y = v - side / 2;
            const long from_h = std::lround(x * cosine - y * sine) + side / 2;
            const long from_v = std::lround(x * sine + y * cosine) + side / 2;
            if (std::min(from_h, from_v) >= 0 && std::max(from_h, from_v) < side)
                result[size_t(v * side + h)] = dab[size_t(from_v * side + from_h)];
        }
    return result;
}

} // namespace

bool OutlineGhost::Build()
{
    const BrushVariant& brush = get_variant_swap().ToolVariantOrCurrent();
    const DocumentViewState& view = m_area.GetPicture()->view_state;
    const double zoom = view.zoom / 65536.0;
    m_side = dab_side(brush, zoom);
    if (m_side <= 0 || m_side > largest_side)
        return false;
    m_mask.assign(size_t(m_side) * m_side, white);
    const ToolVariantInUse in_use;
    m_offset = is_knife_dab(brush.dab_type) ? knife_offset(brush, m_side) : Point{};
    display_brush_dab(engine_state().captured_dab.pixels.data(), Fixed(brush.radius * zoom * 65536),
                      Fixed(brush.base_angle * 65536), reinterpret_cast<uint8_t*>(m_mask.data()), int16_t(m_side),
                      int16_t(m_side), int16_t(m_side * 4));
    const double angle = angle_by_view(brush, view.rotation);
    if (angle != 0 && is_classic_dab(brush.dab_type)) // others are drawn as the mouse holds them
        m_mask = turned(m_mask, m_side, angle);
    if (brush.dab_type != DabType::StaticBristle && m_side > largest_filled)
        m_mask = outline_of(m_mask, m_side);
    else
        for (uint32_t& pixel : m_mask)
            pixel = ~pixel & white;
    return true;
}

// Inverts the window under the mask: twice restores it.
void OutlineGhost::Invert() const
{
    const CurrentPort port(m_area.GetWindow());
    const ClipScope clip(m_area.GetToolRect());
    const int corner_h = m_at.h + m_offset.h - m_side / 2, corner_v = m_at.v + m_offset.v - m_side / 2;
    const Rect place = {to_short(corner_v), to_short(corner_h), to_short(corner_v + m_side),
                        to_short(corner_h + m_side)};
    std::vector<uint32_t> black_on_white(m_mask.size());
    std::ranges::transform(m_mask, black_on_white.begin(), [](uint32_t pixel) { return ~pixel & white; });
    PixMap map = {};
    map.baseAddr = reinterpret_cast<Ptr>(black_on_white.data());
    map.rowBytes = m_side * 4;
    map.bounds = place;
    map.pixelSize = 32;
    CopyBits(&map, *m_area.GetWindow()->portPixMap, &place, &place, srcXor, nullptr);
}

bool OutlineGhost::Track(Point window_point)
{
    if (m_shown && window_point == m_at && m_built)
        return true;
    Hide();
    m_built = m_built || Build();
    if (!m_built)
        return false;
    m_at = window_point;
    Invert();
    m_shown = true;
    return true;
}

void OutlineGhost::Hide()
{
    if (std::exchange(m_shown, false))
        Invert();
}

void OutlineGhost::Invalidate()
{
    Hide();
    m_built = false;
}
