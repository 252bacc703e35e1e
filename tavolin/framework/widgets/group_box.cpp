#include "tavolin/framework/widgets/group_box.h"

#include "platform/drawing/context.h"
#include "platform/drawing/theme.h"
#include "platform/windows/messages.h"
#include "tavolin/framework/drawing/shapes.h"

#include <algorithm>
#include <cmath>

namespace Framework
{

using Utility::Color;
using Utility::ColorKey;
using Utility::kUnset;

int32_t GroupBox::GetDefaultWidth()
{
    return theme::scaled(32);
}

void GroupBox::LoadAttributes(AttributeMap& attributes)
{
    WindowElement::LoadAttributes(attributes);
    m_traits.SetFromText(mb_to_w(attributes["color"]));
    m_constrain_square = attributes["constrain-square"] == "true";
    const auto read = [&](const char* name, float& length) {
        const auto value = Utility::UnitValue<float>::FromText(mb_to_w(attributes[name]));
        length = std::max(value.GetOr(length), 0.0F);
    };
    read("stroke-width", m_stroke);
    read("corner-radius", m_corner);
}

void GroupBox::CreateWithBounds(const Utility::Bounds& place, const std::wstring& text)
{
    m_x.Set(place.x);
    m_y.Set(place.y);
    if (place.width > 0)
        m_width.Set(place.width);
    if (place.height > 0)
        m_height.Set(place.height);
    if (!text.empty())
        SetCaption(text);
    BindDataSource();
}

void GroupBox::BindDataSource()
{
    MakeChildWindow(L"Static", WS_VISIBLE | WS_CLIPCHILDREN, WS_EX_NOACTIVATE);
    WindowElement::BindDataSource();
}

// A square stands in the middle of what it was given.
void GroupBox::SetBounds(int32_t x, int32_t y, int32_t width, int32_t height)
{
    if (m_constrain_square && width != kUnset && height != kUnset) {
        const int32_t side = std::min(width, height);
        x += int32_t((width - side) * 0.5 + 0.5);
        y += int32_t((height - side) * 0.5 + 0.5);
        width = height = side;
    }
    WindowElement::SetBounds(x, y, width, height);
}

void GroupBox::HandleNotification(const std::string& name, NotificationMap& arguments)
{
    if (name == "application-refresh")
        Invalidate();
    WindowElement::HandleNotification(name, arguments);
}

void GroupBox::Paint(Graphics& graphics)
{
    RECT client = {};
    ::GetClientRect(GetWindow(), &client);
    const auto colour = [&](ColorKey key, uint32_t otherwise) {
        return m_traits.GetColor(key, Color::FromArgb(otherwise)).ToOpaque();
    };
    graphics.FillRect(client, colour(ColorKey::Frame, 0xFFF2F2F2));
    const Path inside = rounded_rect_path(m_stroke, m_stroke, float(client.right) - 2 * m_stroke,
                                          float(client.bottom) - 2 * m_stroke, m_corner, m_corner);
    graphics.FillPath(inside, colour(ColorKey::Background, 0xFF000000));
    if (m_stroke > 0)
        graphics.StrokePath(inside, {colour(ColorKey::ThinBorder, 0xFFBEBEBE), m_stroke, false, {}});
}

bool GroupBox::HandleMessage(HWND window, UINT message, WPARAM, LPARAM, LRESULT& result)
{
    return PaintOnDemand(window, message, result);
}

} // namespace Framework
