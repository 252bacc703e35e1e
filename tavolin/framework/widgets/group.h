#pragma once

#include "tavolin/framework/core/window_element.h"

namespace Framework
{

// Elements in a window of their own, with or without a border. Without a size it takes that of its children.
class Group : public WindowElement
{
public:
    using WindowElement::WindowElement;

    void BindDataSource() override;
    void FinishLoading() override;
    void UpdateLayout() override;
    Utility::Bounds GetClientRect() override;

    // Only these count: layouts cannot space a group.
    void SetSpacingX(int32_t spacing) { m_spacing_x = spacing; }
    void SetSpacingY(int32_t spacing) { m_spacing_y = spacing; }
    int32_t GetSpacingX() const override { return m_spacing_x; }
    int32_t GetSpacingY() const override { return m_spacing_y; }
    int32_t GetIndentX() const override { return 0; }
    int32_t GetIndentY() const override { return 0; }

private:
    Utility::Size MeasureChildren() const;

    int32_t m_spacing_x = 0, m_spacing_y = 0;
    DataBinding::Attribute<bool> m_border{*this, "border", false};
};

namespace Win
{
using Group = Framework::Group;
}

} // namespace Framework
