#pragma once

#include "platform/drawing/graphics.h"
#include "tavolin/framework/core/window_element.h"
#include "tavolin/framework/drawing/drawing_traits.h"
#include "tavolin/framework/services/drag_drop.h"

namespace Framework
{

// A rounded panel behind its children, and a place for drops when somebody gives it a target.
class GroupBox : public WindowElement
{
public:
    explicit GroupBox(Object* parent) : WindowElement(parent), m_traits(parent) {}
    ~GroupBox() override { m_area.Revoke(); }

    void CreateWithBounds(const Utility::Bounds& place, const std::wstring& text); // sizes above 0 count
    DragDrop::IArea& GetDropArea() { return m_area; }

    void LoadAttributes(AttributeMap& attributes) override;
    void BindDataSource() override;
    void SetBounds(int32_t x, int32_t y, int32_t width, int32_t height) override;
    void HandleNotification(const std::string& name, NotificationMap& arguments) override;
    Utility::IDrawingTraits* GetDrawingTraits() override { return &m_traits; }
    int32_t GetDefaultWidth() override;
    int32_t GetDefaultHeight() override { return GetDefaultWidth(); }

protected:
    bool HandleMessage(HWND window, UINT message, WPARAM w, LPARAM l, LRESULT& result) override;

private:
    void Paint(Graphics& graphics) override;

    Utility::DrawingTraits m_traits;
    DragDrop::Win::DragArea m_area{*this};
    float m_stroke = 1;
    float m_corner = 7; // twice the radius
    bool m_constrain_square = false;
};

namespace Win
{
using GroupBox = Framework::GroupBox;
}

} // namespace Framework
