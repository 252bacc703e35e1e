#pragma once

#include "nxcore/geometry/plane_point.h"
#include "tavolin/framework/core/window_element.h"

#include <string>

namespace Framework
{

class Button;
class Label;

// A slider along an arc, with a round thumb, for fingers. It covers its parent, and may be turned so that the arc
// follows the parent's edge. Beside the middle of the arc stand a picture and the value, when the layout asks for them.
// The value is a 16.16 number.
class CurvedSlider : public WindowElement
{
public:
    using WindowElement::WindowElement;

    void LoadAttributes(AttributeMap& attributes) override;
    void BindDataSource() override;
    void OnDataChanged(DataBinding::IDataSource* source) override;
    void SetBounds(int32_t x, int32_t y, int32_t width, int32_t height) override;
    void ShowEnabled(bool enabled) override;
    bool HasCaption() const override { return false; } // a label of its own shows it

protected:
    bool HandleMessage(HWND window, UINT message, WPARAM w, LPARAM l, LRESULT& result) override;

private:
    // The arc before the turn: from its left end to its right one, centred above the middle.
    struct Arc {
        PlanePoint centre;
        double thumb = 0, shadow = 0, radius = 0; // half the sizes of thumb and shadow, and that of the arc
        double first = 0, last = 0;               // angles of its ends, counter-clockwise from the right
    };

    Arc GetArc() const;
    double Mirrored(double value) const; // values grow upwards, whichever side the arc is on
    double AngleOf(double value, const Arc& arc) const;
    static PlanePoint Turned(PlanePoint place, PlanePoint about, double degrees);
    bool IsOnArc(PlanePoint place) const; // before the turn
    void MoveTo(PlanePoint place);
    void Store();
    void ShapeWindow();
    void MakeParts(AttributeMap& attributes);
    void PlaceParts();
    void ShowValue();
    void Paint(Graphics& graphics) override;

    double m_least = 0, m_greatest = 2;
    double m_turn = 0;   // degrees, clockwise
    double m_width = 60; // degrees
    double m_shown = 0;  // the value
    float m_disabled_opacity = 1;
    bool m_live = false;
    bool m_dragging = false;
    std::wstring m_image_path;
    AttributeMap m_label_attributes;
    Button* m_image = nullptr; // the parent's, like the label
    Label* m_label = nullptr;
    DataBinding::DataSource<int32_t> m_label_value{"", 0}; // what the label's formatter reads
};

namespace Win
{
using CurvedSlider = Framework::CurvedSlider;
}

} // namespace Framework
