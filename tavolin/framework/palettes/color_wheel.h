#pragma once

#include "platform/drawing/bitmap.h"
#include "tavolin/colour/wheel_geometry.h"
#include "tavolin/framework/core/window_element.h"

#include <optional>

namespace Framework
{

// A ring of hues around a triangle of one hue. It fills its parent, and its value is a hue word, 0xHHSSLL00.
class ColorWheel : public WindowElement
{
public:
    using WindowElement::WindowElement;

    void LoadAttributes(AttributeMap& attributes) override;
    void BindDataSource() override;
    void OnDataChanged(DataBinding::IDataSource* source) override;
    void SetBounds(int32_t x, int32_t y, int32_t width, int32_t height) override;
    void ShowEnabled(bool enabled) override;
    void OnMouseEnter() override;
    void OnMouseLeave() override;
    int32_t GetNormalWidth() override;
    int32_t GetNormalHeight() override { return GetNormalWidth(); }

protected:
    bool HandleMessage(HWND window, UINT message, WPARAM w, LPARAM l, LRESULT& result) override;

private:
    enum class Drag { Hue, Triangle };

    int32_t GetSide();
    WheelGeometry GetGeometry();
    void ShapeWindow();
    bool Press(PlanePoint point);
    void Follow(PlanePoint point);
    void Store(uint32_t hls);
    void Paint(Graphics& graphics) override;
    void DrawSwatch(Graphics& graphics, const WheelGeometry& geometry, bool grey);

    double m_thickness = 20, m_soft_edge = 2, m_hue_marker = 15, m_point_marker = 2, m_pen_width = 1.51;
    uint32_t m_pen_colour = 0xFF000000;
    uint32_t m_hls = 0;
    std::optional<Drag> m_drag;
    int32_t m_shaped_side = 0; // for which the window has its shape
    NativeBitmap m_wheel;      // for one size, one hue, and either state
    uint8_t m_wheel_hue = 0;
    bool m_wheel_grey = false;
};

namespace Win
{
using ColorWheel = Framework::ColorWheel;
}

} // namespace Framework
