#include "tavolin/framework/palettes/temporal_palette.h"

#include "tavolin/base/binding/preference_values.h"
#include "tavolin/framework/core/window_areas.h"
#include "tavolin/framework/palettes/custom_window.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace Framework
{

namespace
{

constexpr uint32_t rim = 0x404040, shadow_centre = 0x60000000;

float border_width()
{
    return std::max(std::floor(float(get_main_screen_rect().height) * 0.005f), 1.0f);
}

FRect shrunk(const FRect& rect, float by)
{
    return {rect.x + by, rect.y + by, std::max(rect.width - 2 * by, 0.0f), std::max(rect.height - 2 * by, 0.0f)};
}

bool contains(const FRect& oval, POINT point)
{
    return Path().Ellipse(oval).Contains(float(point.x) + 0.5f, float(point.y) + 0.5f);
}

std::string pinned_name(const std::string& guid)
{
    return guid + "/Temporal Window/Pinned";
}

// A disc with a soft shadow below it.
void draw_bubble(Graphics& graphics, const FRect& disc, float line, uint32_t ground, uint32_t alpha)
{
    const FRect shadow = shrunk({disc.x, disc.y + 0.03f * disc.height, disc.width, disc.height}, -0.04f * disc.width);
    Fill soft = Fill::Radial(shadow, shadow_centre, 0);
    soft.stops = {{0, shadow_centre}, {0.85f, shadow_centre}, {1, 0}};
    graphics.FillPath(Path().Ellipse(shadow), soft);
    graphics.FillPath(Path().Ellipse(shrunk(disc, line / 2)), alpha | (ground & 0xFFFFFF));
    graphics.StrokePath(Path().Ellipse(shrunk(disc, line / 2)), {.colour = alpha | rim, .width = line, .dashes = {}});
}

} // namespace

TemporalPalette::TemporalPalette(CustomWindow& window)
    : CustomType(window), m_timeout({}, [this](float) { OnTimeout(); })
{
    SetScales({0.3125f, 0.625f, 0.1875f});
}

TemporalPalette::~TemporalPalette()
{
    m_timeout.Stop();
    if (!m_guid.empty())
        DataBinding::write_preference(pinned_name(m_guid), m_pinned);
}

void TemporalPalette::LoadAttributes(AttributeMap& attributes)
{
    CustomType::LoadAttributes(attributes);
    read_number(attributes["maximum-close-alpha"], m_lit_alpha);
    read_number(attributes["minimum-close-alpha"], m_quiet_alpha);
    read_number(attributes["temporal-timeout"], m_seconds);
    m_guid = attributes["guid"];
    if (!m_guid.empty())
        DataBinding::read_preference(pinned_name(m_guid), m_pinned);
}

// As wide as high.
void TemporalPalette::RecomputeSizes()
{
    CustomType::RecomputeSizes();
    for (Utility::Size* size : {&m_default, &m_maximum, &m_minimum})
        size->x = size->y = std::max(size->x, size->y);
}

// --- Where everything lies

FRect TemporalPalette::Disc() const
{
    const Utility::Bounds body = GetWindow().GetBounds();
    const auto height = float(body.height);
    return {0.1f * height, 0.148f * height, 0.8f * height, 0.8f * height};
}

FRect TemporalPalette::CloseButton() const
{
    const float size = std::floor(0.12f * float(GetWindow().GetBounds().height));
    return {0.7f * size, 1.36f * size, size, size};
}

FRect TemporalPalette::PinButton() const
{
    const float size = CloseButton().width;
    return {(float(GetWindow().GetBounds().width) - size) / 2, 0.05f * size, size, size};
}

Utility::Bounds TemporalPalette::GetFrameRect()
{
    const FRect disc = Disc();
    const float border = border_width();
    return {int32_t(disc.x), int32_t(disc.y), int32_t(disc.width - border), int32_t(disc.height - border)};
}

Utility::Bounds TemporalPalette::GetContentRect()
{
    const FRect inside = shrunk(Disc(), 2 * border_width());
    return {int32_t(inside.x), int32_t(inside.y), int32_t(inside.width), int32_t(inside.height)};
}

NativeRegion TemporalPalette::GetContentRegion()
{
    return Path().Ellipse(shrunk(Disc(), 2 * border_width())).Region();
}

HitArea TemporalPalette::HitTest(POINT point)
{
    const FRect disc = Disc();
    if (contains(CloseButton(), point))
        return HitArea::Close;
    if (contains(PinButton(), point))
        return HitArea::Pin;
    if (contains(shrunk(disc, 2 * border_width()), point))
        return HitArea::Caption;
    if (contains(disc, point))
        return EdgeAt(point);
    const FRect shadow = {disc.x, disc.y + 0.03f * disc.height, 1.02f * disc.width, 1.02f * disc.height};
    return contains(shadow, point) ? HitArea::Shadow : HitArea::Outside;
}

HitArea TemporalPalette::EdgeAt(POINT point)
{
    const Utility::Bounds frame = GetFrameRect();
    const auto third = [](int32_t at, int32_t length) {
        const double share = double(at) / std::max(length, 1);
        return share < 0.33 ? 0 : share > 0.66 ? 2 : 1;
    };
    constexpr HitArea areas[3][3] = {
        {HitArea::TopLeft, HitArea::Top, HitArea::TopRight},
        {HitArea::Left, HitArea::Outside, HitArea::Right},
        {HitArea::BottomLeft, HitArea::Bottom, HitArea::BottomRight},
    };
    return areas[third(point.y - frame.y, frame.height)][third(point.x - frame.x, frame.width)];
}

// --- Coming and going

void TemporalPalette::Highlight(HitArea area)
{
    const HitArea lit = area == HitArea::Close || area == HitArea::Pin ? area : HitArea::Outside;
    if (std::exchange(m_lit, lit) != lit)
        GetWindow().Redraw();
}

void TemporalPalette::OnPointerMove(HitArea area)
{
    Highlight(area);
}

void TemporalPalette::OnPointerUp(HitArea area)
{
    if (area == HitArea::Outside)
        return;
    if (area == HitArea::Pin) {
        m_pinned = !m_pinned;
        GetWindow().Redraw();
    }
    if (m_pinned)
        m_timeout.Stop();
    else
        StartCountdown();
}

void TemporalPalette::Activate()
{
    m_timeout.Stop();
    CustomType::Activate();
}

void TemporalPalette::Deactivate()
{
    if (!m_pinned)
        StartCountdown();
    Highlight(HitArea::Outside);
    CustomType::Deactivate();
}

void TemporalPalette::StartCountdown()
{
    m_timeout.Start(0, 1, m_seconds);
}

void TemporalPalette::OnTimeout()
{
    if (m_pinned)
        return;
    if (GetWindow().IsVisibilityBound())
        GetWindow().HideThroughBinding();
    else
        GetWindow().Hide();
}

// --- Its look

void TemporalPalette::DrawButton(Graphics& graphics, const FRect& place, bool lit, bool pin) const
{
    const auto alpha = uint32_t(std::clamp(lit ? m_lit_alpha : m_quiet_alpha, 0.0f, 1.0f) * 255) << 24;
    const float size = place.width;
    draw_bubble(graphics, shrunk(place, 0.1f * size), 0.06f * size, 0xD9D9D9, alpha);
    const Stroke pen = {.colour = alpha | rim, .width = 0.1f * size, .round = true, .dashes = {}};
    const auto at = [&](float share) { return share * size; };
    if (!pin) {
        graphics.Line(place.x + at(0.33f), place.y + at(0.33f), place.x + at(0.67f), place.y + at(0.67f), pen);
        graphics.Line(place.x + at(0.67f), place.y + at(0.33f), place.x + at(0.33f), place.y + at(0.67f), pen);
    } else if (m_pinned) {
        graphics.Line(place.x + at(0.5f), place.y + at(0.275f), place.x + at(0.5f), place.y + at(0.725f), pen);
    } else {
        graphics.StrokePath(Path().Ellipse(shrunk(place, 0.3f * size)), pen);
    }
}

void TemporalPalette::Draw(Graphics& graphics)
{
    constexpr uint32_t opaque = 0xFF000000;
    const uint32_t ground = GetWindow().GetDrawingTraits()->GetColor(Utility::ColorKey::Background, {}).ToOpaque();
    draw_bubble(graphics, Disc(), border_width(), ground, opaque);
    DrawButton(graphics, CloseButton(), m_lit == HitArea::Close, false);
    DrawButton(graphics, PinButton(), m_lit == HitArea::Pin, true);
}

} // namespace Framework
