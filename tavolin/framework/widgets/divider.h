#pragma once

#include "platform/drawing/graphics.h"
#include "tavolin/framework/core/window_element.h"

namespace Framework
{

// A thin separator: a line, a bracket that joins what stands beside it, or four dots that mark an edge to drag. Without
// a stroke width it is not to be seen.
class Divider : public WindowElement
{
public:
    using WindowElement::WindowElement;

    void LoadAttributes(AttributeMap& attributes) override;
    void BindDataSource() override;
    void HandleNotification(const std::string& name, NotificationMap& arguments) override;
    void Show() override;
    int32_t GetNormalWidth() override;
    int32_t GetNormalHeight() override;

protected:
    bool HandleMessage(HWND window, UINT message, WPARAM w, LPARAM l, LRESULT& result) override;

private:
    enum class Shape { Line, Connector, Gripper };

    void Paint(Graphics& graphics) override;

    bool m_vertical = false;
    Shape m_shape = Shape::Line;
    Utility::UnitValue<float> m_stroke{0};
};

namespace Win
{
using Divider = Framework::Divider;
}

} // namespace Framework
