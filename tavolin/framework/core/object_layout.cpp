#include "tavolin/framework/core/object.h"
#include "tavolin/framework/core/window_areas.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace Framework
{

using Utility::Bounds;
using Utility::kUnset;

namespace
{

int32_t or_none(int32_t length)
{
    return length == kUnset ? 0 : length;
}

} // namespace

// --- Its own place

Bounds Object::GetBounds() const
{
    return {m_x.Get(), m_y.Get(), m_width.Get(), m_height.Get()};
}

Bounds Object::GetClientRect()
{
    return {0, 0, or_none(m_width.Get()), or_none(m_height.Get())};
}

Utility::Size Object::GetClientOrigin()
{
    const Bounds area = GetClientRect();
    return {area.x, area.y};
}

Utility::Size Object::GetPositionIn(Object* container)
{
    const Utility::Size origin = container ? container->GetClientOrigin() : Utility::Size{0, 0};
    return {or_none(m_x.Get()) + origin.x, or_none(m_y.Get()) + origin.y};
}

bool Object::FollowsMainWindow() const
{
    return m_x.FollowsMainWindow() || m_y.FollowsMainWindow() || m_width.FollowsMainWindow() ||
           m_height.FollowsMainWindow();
}

Bounds Object::GetParentArea() const
{
    return m_parent ? m_parent->GetClientRect() : get_main_client_rect();
}

void Object::SetBounds(int32_t x, int32_t y, int32_t width, int32_t height)
{
    m_x.Set(x);
    m_y.Set(y);
    if (width != kUnset)
        m_width.Set(width);
    if (height != kUnset)
        m_height.Set(height);
    ApplyAnchor();
    ApplyDock();
}

void Object::ReapplyBounds()
{
    SetRect(GetBounds());
}

void Object::ApplyAnchor()
{
    // Between two edges a length follows from the parent.
    const bool across = (m_anchor & (kAnchorLeft | kAnchorRight)) == (kAnchorLeft | kAnchorRight);
    const bool down = (m_anchor & (kAnchorTop | kAnchorBottom)) == (kAnchorTop | kAnchorBottom);
    if ((!m_width.IsSet() && !across) || (!m_height.IsSet() && !down))
        return;
    const Bounds area = GetParentArea();
    if (m_anchor & kAnchorHCentre) {
        m_x.Set((area.width - m_width.Get()) / 2);
    } else if (m_anchor & kAnchorLeft) {
        m_x.Set(m_pad_left.Get());
        if (m_anchor & kAnchorRight)
            m_width.Set(area.width - m_pad_right.Get() - m_pad_left.Get());
    } else if (m_anchor & kAnchorRight) {
        m_x.Set(area.width - m_width.Get() - m_pad_right.Get());
    }
    if (m_anchor & kAnchorVCentre) {
        m_y.Set((area.height - m_height.Get()) / 2);
    } else if (m_anchor & kAnchorTop) {
        m_y.Set(m_pad_top.Get());
        if (m_anchor & kAnchorBottom)
            m_height.Set(area.height - m_pad_top.Get() - m_pad_bottom.Get());
    } else if (m_anchor & kAnchorBottom) {
        m_y.Set(area.height - m_height.Get() - m_pad_bottom.Get());
    }
}

void Object::ApplyDock()
{
    if (!m_dock)
        return;
    const Bounds area = GetParentArea();
    if (m_dock & (kDockTop | kDockBottom)) {
        m_x.Set(m_pad_left.Get());
        m_y.Set(m_dock & kDockTop ? m_pad_top.Get() : area.height - or_none(m_height.Get()) - m_pad_bottom.Get());
        if (!(m_anchor & (kAnchorLeft | kAnchorRight)))
            m_width.Set(area.width - m_pad_left.Get() - m_pad_right.Get());
    }
    if (m_dock & (kDockLeft | kDockRight)) {
        m_x.Set(m_dock & kDockLeft ? m_pad_left.Get() : area.width - or_none(m_width.Get()) - m_pad_right.Get());
        m_y.Set(m_pad_top.Get());
        if (!(m_anchor & (kAnchorTop | kAnchorBottom)))
            m_height.Set(area.height - m_pad_top.Get() - m_pad_bottom.Get());
    }
}

void Object::UpdateLayout()
{
    ApplyAnchor();
    ApplyDock();
    if (m_dock)
        ReapplyBounds();
    ArrangeChildren();
}

// --- Its children

std::vector<Object*> Object::FlowingChildren() const
{
    std::vector<Object*> flowing;
    std::ranges::copy_if(m_children, std::back_inserter(flowing),
                         [](const Object* child) { return !child->m_anchor && child->IsFlowable(); });
    return flowing;
}

void Object::FollowEdges()
{
    for (Object* child : m_children) {
        const bool follows = child->FollowsMainWindow();
        if (!child->m_anchor && !child->m_dock && !follows)
            continue;
        const Bounds before = child->GetBounds();
        child->ReapplyBounds();
        const Bounds after = child->GetBounds();
        if (follows || before.width != after.width || before.height != after.height)
            child->ArrangeChildren();
    }
}

// The side of square children that share the area.
void Object::FindChildExtent(const Bounds& area)
{
    const auto count = int32_t(m_children.size());
    if (!GetAutoSizeChildren() || !count)
        return;
    const auto share = [=](int32_t length, int32_t spacing, int32_t indent) {
        return std::max((length - spacing * (count - 1) - indent * 2) / count, 0);
    };
    m_child_extent = m_flow == Flow::TopToBottom
                         ? std::min(share(area.height, GetSpacingY(), GetIndentY()), area.width - GetIndentX() * 2)
                         : share(area.width, GetSpacingX(), GetIndentX());
}

void Object::ArrangeInRow()
{
    const Bounds area = GetClientRect();
    FindChildExtent(area);
    const bool backwards = m_flow == Flow::RightToLeft;
    int32_t at = backwards ? area.x + area.width - GetIndentX() : GetIndentX();
    for (Object* child : FlowingChildren()) {
        const Bounds place = child->GetBounds();
        const int32_t width = or_none(place.width), y = (area.height - or_none(place.height)) / 2;
        child->SetPosition(backwards ? at - width : at, y);
        at += backwards ? -width - GetSpacingX() : width + GetSpacingX();
    }
}

void Object::ArrangeInColumn()
{
    const Bounds area = GetClientRect();
    FindChildExtent(area);
    int32_t at = GetIndentY();
    for (Object* child : FlowingChildren()) {
        const Bounds place = child->GetBounds();
        child->SetPosition((area.width - or_none(place.width)) / 2, at);
        at += or_none(place.height) + GetSpacingY();
    }
}

void Object::PrepareCircularFlow()
{
    if (!IsCircularFlow())
        return;
    const std::vector<Object*> children = FlowingChildren();
    for (Object* child : children) {
        child->m_flow = m_flow;
        child->m_start_angle = m_start_angle;
        child->m_divisions = m_divisions;
        child->m_radius_factor = m_radius_factor;
    }
    m_flowable_children = int32_t(children.size());
    m_divisions = int16_t(std::max<int32_t>(m_divisions, m_flowable_children));
    m_child_extent = GetClientRect().width * 0.5 * m_radius_factor;
}

void Object::ArrangeInCircle()
{
    if (m_flowable_children < 1 || m_child_extent <= 0)
        PrepareCircularFlow();
    const Bounds area = GetClientRect();
    constexpr double turn = 2 * std::numbers::pi;
    double angle = -(m_start_angle * turn / 360);
    const double step = turn / m_divisions * (m_flow == Flow::CounterClockwise ? -1 : 1);
    const double radius = area.width * 0.5 - m_child_extent * 0.5;
    for (Object* child : FlowingChildren()) {
        const Bounds place = child->GetBounds();
        child->SetPosition(int32_t(std::cos(angle) * radius - or_none(place.width) * 0.5 + area.width * 0.5),
                           int32_t(std::sin(angle) * radius - or_none(place.height) * 0.5 + area.height * 0.5));
        angle += step;
    }
}

// Wider first, then higher, then both.
void Object::GrowToFit()
{
    const Bounds start = GetBounds();
    if (start.width == kUnset || start.height == kUnset)
        return;
    const int32_t retries = m_flow_retry.GetValue();
    const auto wider = int32_t(start.width * 0.05), higher = int32_t(start.height * 0.05);
    const struct {
        int32_t attempts, dx, dy;
    } ways[] = {
        {retries / 2, wider, 0}, {retries / 4, 0, higher}, {retries - retries / 4 - retries / 2, wider, higher}};
    for (const auto& way : ways) {
        Bounds place = start;
        SetRect(place);
        for (int32_t attempt = 0; attempt < way.attempts; ++attempt) {
            if (LayoutChildren())
                return;
            inflate_rect_centered(place, way.dx, way.dy);
            SetRect(place);
        }
    }
}

void Object::ArrangeChildren()
{
    FollowEdges();
    switch (m_flow) {
    case Flow::None:
        break;
    case Flow::LeftToRight:
    case Flow::RightToLeft:
        return ArrangeInRow();
    case Flow::TopToBottom:
        return ArrangeInColumn();
    case Flow::CounterClockwise:
    case Flow::Clockwise:
        return ArrangeInCircle();
    case Flow::Auto:
        return GrowToFit();
    case Flow::EqualVertical:
    case Flow::EqualHorizontal:
    case Flow::Fill:
        LayoutChildren();
    }
}

bool Object::ShareOut(bool horizontal)
{
    const Bounds area = GetClientRect();
    const auto indentX = float(GetIndentX()), indentY = float(GetIndentY());
    const auto spacingX = float(GetSpacingX()), spacingY = float(GetSpacingY());
    const float width = float(area.width) - 2 * indentX, height = float(area.height) - 2 * indentY;
    const std::vector<Object*> children = FlowingChildren();
    float weights = 0;
    for (const Object* child : children)
        weights += child->GetWeight();
    if (weights <= 0)
        return true;

    bool fits = true;
    float at = horizontal ? indentX : indentY;
    for (Object* child : children) {
        const int32_t least = (horizontal ? child->m_width : child->m_height).GetMinimum();
        const float size =
            std::max(child->GetWeight() * (horizontal ? width : height) / weights, float(or_none(least)));
        Bounds place = horizontal ? Bounds{int32_t(spacingX + at), int32_t(spacingY + indentY),
                                           int32_t(size - 2 * spacingX), int32_t(height - 2 * spacingY)}
                                  : Bounds{int32_t(spacingX + indentX), int32_t(spacingY + at),
                                           int32_t(width - 2 * spacingX), int32_t(size - 2 * spacingY)};
        fits = child->FitToContent(place) && fits;
        child->SetRect(place);
        at += size;
    }
    return fits;
}

bool Object::FillWithChildren()
{
    const Bounds area = GetClientRect();
    bool fits = true;
    for (Object* child : FlowingChildren()) {
        Bounds place{GetSpacingX() + GetIndentX(), GetSpacingY() + GetIndentY(),
                     area.width - 2 * (GetIndentX() + GetSpacingX()), area.height - 2 * (GetIndentY() + GetSpacingY())};
        fits = child->FitToContent(place) && fits;
        child->SetRect(place);
    }
    return fits;
}

bool Object::LayoutChildren()
{
    bool fits = true;
    switch (m_flow) {
    case Flow::EqualHorizontal:
    case Flow::EqualVertical:
        fits = ShareOut(m_flow == Flow::EqualHorizontal);
        break;
    case Flow::Auto:
    case Flow::Fill:
        fits = FillWithChildren();
        break;
    default:
        ArrangeChildren(); // this element may have another size now
    }
    for (Object* child : m_children)
        fits = child->LayoutChildren() && fits;
    return fits;
}

bool Object::FitToContent(Bounds& place)
{
    using Utility::TextAlignment;
    if (!HasCaption())
        return true;
    const Utility::Size caption = GetCaptionExtent();
    const TextAlignment style = GetTextStyle();
    const Bounds proposed = place;
    if (style.Has(TextAlignment::Fit))
        place.width = std::max(place.width, caption.x);
    if (style.Has(TextAlignment::Wrap)) {
        place.height = std::max(place.height, caption.y);
    } else {
        place.height = caption.y;
        if (style.Has(TextAlignment::Bottom))
            place.y = proposed.y + proposed.height - caption.y;
        else if (!style.Has(TextAlignment::Top))
            place.y = proposed.y + (proposed.height - caption.y) / 2;
    }
    return proposed.width >= place.width;
}

} // namespace Framework
