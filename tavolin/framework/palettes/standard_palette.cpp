#include "tavolin/framework/palettes/standard_palette.h"

#include "tavolin/framework/core/window_areas.h"
#include "tavolin/framework/palettes/custom_window.h"

#include <algorithm>
#include <cmath>

namespace Framework
{

namespace
{

constexpr uint32_t rim = 0xFF404040, shadow = 0x30000000;

float unit() // a hundredth of the screen's height
{
    return float(get_main_screen_rect().height) * 0.01f;
}

float border_width()
{
    return std::max(std::floor(unit() / 2), 1.0f);
}

} // namespace

StandardPalette::StandardPalette(CustomWindow& window) : CustomType(window)
{
    SetScales({0.7f, 0.9f, 0.3f});
}

void StandardPalette::RecomputeSizes()
{
    const bool across = GetWindow().IsDockedTopOrBottom();
    const double ratio = std::max(double(GetWindow().GetAspectRatio()), 0.01);
    const auto sized = [&](float scale, const Utility::Bounds& within) -> Utility::Size {
        const int32_t length = Limited(int32_t(double(scale) * (across ? within.width : within.height)));
        return across ? Utility::Size{length, int32_t(length / ratio)} : Utility::Size{int32_t(length * ratio), length};
    };
    const Utility::Bounds client = get_main_client_rect();
    m_default = sized(GetScales().usual, client);
    m_maximum = sized(GetScales().most, client);
    m_minimum = sized(GetScales().least, get_main_screen_rect());
}

Utility::Size StandardPalette::GetDefaultSize() const
{
    return m_default.x >= m_minimum.x && m_default.y >= m_minimum.y ? m_default : m_minimum;
}

// The shadow falls on the free sides.
FRect StandardPalette::InnerRect() const
{
    const Utility::Bounds body = GetWindow().GetBounds();
    const uint16_t dock = GetWindow().GetDock();
    const auto width = float(body.width), height = float(body.height);
    const float u = unit(), left = dock == kDockLeft ? 0 : u / 4, right = dock == kDockRight ? 0 : u / 4;
    const float top = dock == kDockBottom ? u : 0, bottom = dock == kDockBottom ? 0 : u;
    return {left, top, width - left - right, height - top - bottom};
}

// Square where it is docked.
Path StandardPalette::Shape(const FRect& rect) const
{
    const float radius = std::min({unit(), rect.width / 2, rect.height / 2});
    const uint16_t dock = GetWindow().GetDock();
    const float right = rect.x + rect.width, bottom = rect.y + rect.height;
    const struct {
        bool square;
        float x, y;   // the corner
        float dx, dy; // from it to the middle of its arc's oval
        float start;  // of the arc
    } corners[] = {
        {dock == kDockTop || dock == kDockLeft, rect.x, rect.y, radius, radius, 180},
        {dock == kDockTop || dock == kDockRight, right, rect.y, -radius, radius, 270},
        {dock == kDockBottom || dock == kDockRight, right, bottom, -radius, -radius, 0},
        {dock == kDockBottom || dock == kDockLeft, rect.x, bottom, radius, -radius, 90},
    };
    Path path;
    for (const auto& corner : corners) {
        if (corner.square)
            path.LineTo(corner.x, corner.y);
        else
            path.Arc({corner.x + corner.dx - radius, corner.y + corner.dy - radius, 2 * radius, 2 * radius},
                     corner.start, 90);
    }
    return path.Close();
}

Utility::Bounds StandardPalette::GetFrameRect()
{
    const Utility::Bounds body = GetWindow().GetBounds();
    const auto border = int32_t(border_width());
    return {border / 2, border / 2, body.width - border, body.height - border};
}

Utility::Bounds StandardPalette::GetContentRect()
{
    const FRect inner = InnerRect();
    const float border = border_width(), grip = 2 * unit();
    const bool across = GetWindow().IsDockedTopOrBottom();
    const float dx = across ? grip : border, dy = across ? border : grip;
    return {int32_t(inner.x + dx), int32_t(inner.y + dy), std::max(int32_t(inner.width - 2 * dx), 0),
            std::max(int32_t(inner.height - 2 * dy), 0)};
}

NativeRegion StandardPalette::GetContentRegion()
{
    const Utility::Bounds content = GetContentRect();
    return NativeRegion(RECT{content.x, content.y, content.x + content.width, content.y + content.height});
}

HitArea StandardPalette::HitTest(POINT point)
{
    const Utility::Bounds content = GetContentRect();
    if (!Shape(InnerRect()).Contains(float(point.x), float(point.y)))
        return HitArea::Outside;
    const bool across = GetWindow().IsDockedTopOrBottom();
    const int32_t at = across ? point.x - content.x : point.y - content.y;
    const bool grip = at < 0 || at >= (across ? content.width : content.height);
    return !grip ? HitArea::Body : across ? HitArea::Left : HitArea::Top;
}

void StandardPalette::Draw(Graphics& graphics)
{
    const FRect inner = InnerRect();
    const float border = border_width(), u = unit();
    for (float width = u; width > 0; width -= u / 4) // softer outwards
        graphics.StrokePath(Shape(inner), {.colour = shadow, .width = 2 * width, .round = true, .dashes = {}});
    graphics.FillPath(Shape(inner), GetTraits()->GetColor(Utility::ColorKey::Background, {}).ToOpaque());
    const FRect line = {inner.x + border / 2, inner.y + border / 2, inner.width - border, inner.height - border};
    graphics.StrokePath(Shape(line), {.colour = rim, .width = border, .dashes = {}});
}

} // namespace Framework
