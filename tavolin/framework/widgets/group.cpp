#include "tavolin/framework/widgets/group.h"

#include "platform/windows/controls.h"
#include "tavolin/framework/core/window_areas.h"

#include <algorithm>

namespace Framework
{

void Group::BindDataSource()
{
    MakeChildWindow(L"Static", WS_VISIBLE | (m_border.GetValue() ? SS_ETCHEDFRAME : 0),
                    WS_EX_CONTROLPARENT | WS_EX_TRANSPARENT);
    Object::BindDataSource();
}

// Hidden children take no room, but the space beside them stays.
Utility::Size Group::MeasureChildren() const
{
    const Flow flow = GetFlow();
    const bool row = flow == Flow::LeftToRight || flow == Flow::RightToLeft;
    if (!row && flow != Flow::TopToBottom)
        return {0, 0};
    Utility::Size size{0, 0};
    for (const Object* child : GetChildren()) {
        if (!child->IsFlowable())
            continue;
        const Utility::Bounds place = child->GetBounds();
        const int32_t width = std::max(place.width, 0), height = std::max(place.height, 0);
        size = row ? Utility::Size{size.x + width, std::max(size.y, height)}
                   : Utility::Size{std::max(size.x, width), size.y + height};
    }
    const int32_t gaps = std::max(int32_t(GetChildren().size()) - 1, 0);
    (row ? size.x : size.y) += gaps * (row ? m_spacing_x : m_spacing_y);
    return size;
}

void Group::FinishLoading()
{
    const Utility::Bounds place = GetBounds();
    if (place.width == Utility::kUnset || place.height == Utility::kUnset) {
        const Utility::Size size = MeasureChildren();
        SetBounds(place.x, place.y, size.x, size.y);
    }
    Notify("group-loaded");
    Object::FinishLoading();
}

void Group::UpdateLayout()
{
    Object::UpdateLayout();
    Notify("group-loaded");
    ReapplyBounds();
}

Utility::Bounds Group::GetClientRect()
{
    Utility::Bounds area = Object::GetClientRect();
    if (m_border.GetValue()) {
        const auto inset = int32_t(layout_unit() / 2);
        area = {inset, inset, area.width - 2 * inset, area.height - 2 * inset};
    }
    return area;
}

} // namespace Framework
