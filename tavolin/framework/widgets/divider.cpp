#include "tavolin/framework/widgets/divider.h"

#include "platform/drawing/context.h"
#include "platform/drawing/theme.h"
#include "platform/windows/messages.h"
#include "tavolin/framework/drawing/drawing_traits.h"
#include "tavolin/framework/drawing/ground.h"

#include <algorithm>
#include <cmath>

namespace Framework
{

using Utility::Color;
using Utility::ColorKey;

int32_t Divider::GetNormalWidth()
{
    return theme::scaled(m_vertical ? 4 : 27);
}

int32_t Divider::GetNormalHeight()
{
    return theme::scaled(m_vertical ? 42 : 11);
}

void Divider::LoadAttributes(AttributeMap& attributes)
{
    WindowElement::LoadAttributes(attributes);
    const std::string& orientation = attributes["orientation"];
    m_vertical = orientation == "vertical";
    const std::string& length = attributes["length"];
    if (!length.empty() && (m_vertical || orientation == "horizontal"))
        (m_vertical ? m_height : m_width) = Utility::UnitValue<int32_t>::FromText(mb_to_w(length));
    const std::string& style = attributes["style"];
    m_shape = style == "connector" ? Shape::Connector : style == "gripper" ? Shape::Gripper : Shape::Line;
    if (const std::string& stroke = attributes["stroke-width"]; !stroke.empty())
        m_stroke = Utility::UnitValue<float>::FromText(mb_to_w(stroke));
}

void Divider::BindDataSource()
{
    MakeChildWindow(L"Static", m_stroke.Get() > 0 ? WS_VISIBLE : 0, WS_EX_TRANSPARENT);
    WindowElement::BindDataSource();
}

void Divider::HandleNotification(const std::string& name, NotificationMap& arguments)
{
    if (name == "application-refresh")
        Invalidate();
    WindowElement::HandleNotification(name, arguments);
}

void Divider::Show()
{
    if (m_stroke.Get() > 0)
        WindowElement::Show();
    else
        Object::Show(); // it takes room
}

void Divider::Paint(Graphics& graphics)
{
    const auto w = float(m_width.GetOr(0)), h = float(m_height.GetOr(0)), s = m_stroke.Get();
    Utility::DrawingTraits traits(GetParent());
    const uint32_t line = traits.GetColor(ColorKey::ThickBorder, Color::FromArgb(0xFF8A92A1)).ToOpaque();
    const uint32_t dot = traits.GetColor(ColorKey::Foreground, Color::FromArgb(0xFF49647F)).ToOpaque();
    draw_element_ground(graphics, *this, GetWindow(), traits);
    switch (m_shape) {
    case Shape::Line:
        if (m_vertical)
            graphics.Line(w / 2, s / 2, w / 2, h - s, {line, s, true, {}});
        else
            graphics.Line(s / 2, h / 2, w - s, h / 2, {line, s, true, {}});
        break;
    case Shape::Connector: {
        const float top = std::floor(h / 4), bottom = std::floor(h - h / 4);
        graphics.StrokePath(Path().MoveTo(0, top).LineTo(w - 1, top).LineTo(w - 1, bottom).LineTo(0, bottom),
                            {line, s, false, {}});
        break;
    }
    case Shape::Gripper: {
        const float size = std::min(s, (m_vertical ? w : h) - 1);
        for (const float place : {-3.0F, -1.0F, 1.0F, 3.0F}) {
            const FRect box = m_vertical ? FRect{(w - s) / 2, h / 2 + place * s, size, size}
                                         : FRect{w / 2 + place * s, (h - s) / 2, size, size};
            graphics.FillPath(Path().Ellipse(box), dot);
        }
    }
    }
}

bool Divider::HandleMessage(HWND window, UINT message, WPARAM, LPARAM, LRESULT& result)
{
    return PaintOnDemand(window, message, result);
}

} // namespace Framework
