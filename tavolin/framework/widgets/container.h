#pragma once

#include "tavolin/framework/core/object.h"
#include "tavolin/framework/widgets/mouse_responder.h"

namespace Framework
{

// Elements that are moved as one. They stand in the window around the container, which has none itself. When they are
// linked, all of them show what the pointer does to one.
class Container : public Object, public MouseResponder
{
public:
    using Object::Object;

    void LoadAttributes(AttributeMap& attributes) override;
    Utility::Size GetClientOrigin() override;
    void SetBounds(int32_t x, int32_t y, int32_t width, int32_t height) override;
    void Show() override;
    void Hide() override;
    void FinishLoading() override;
    void ShowEnabled(bool /*enabled*/) override {}
    HWND GetWindow() override;
    HWND GetInnerWindow() override;

    void MouseDownStep(MouseResponder* origin) override { PassOn(&MouseResponder::MouseDownStep, origin); }
    void MouseUpStep(MouseResponder* origin) override { PassOn(&MouseResponder::MouseUpStep, origin); }
    void MouseEnterStep(MouseResponder* origin) override { PassOn(&MouseResponder::MouseEnterStep, origin); }
    void MouseLeaveStep(MouseResponder* origin) override { PassOn(&MouseResponder::MouseLeaveStep, origin); }

private:
    void PassOn(Step step, MouseResponder* origin);

    bool m_linked = false;
};

namespace Win
{
using Container = Framework::Container;
}

} // namespace Framework
