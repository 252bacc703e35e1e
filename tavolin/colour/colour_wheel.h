#pragma once

#include "tavolin/colour/wheel_geometry.h"
#include "tavolin/interface/panel.h"

// The panel on which a painter picks the selected colour.
class CColorWheelBuddy : public CPalettedBuddy
{
public:
    void Draw(Graphics& graphics, const RECT& place) override;
    void Click(const EventRecord& event, const RECT& place, const std::function<void()>& redraw) override;
    bool Key(const EventRecord& event, const RECT& place) override; // arrows move the colour through the triangle
    std::wstring HelpText() const override;                         // the selected colour in numbers

private:
    static constexpr uint32_t no_colour = 0xFFFFFFFF;

    NativeBitmap m_wheel;     // for one size, one hue and one state of `m_grey`
    uint32_t m_wheel_hls = 0; // the selected colour
    bool m_grey = false;      // the brush takes its colour from the clone source
    PlanePoint m_marker;      // where the colour was picked, which its word tells only roughly
    uint32_t m_marked_hls = no_colour;
};

// False when it is selected already.
bool apply_wheel_color(uint32_t hls);

// No colour can be chosen for it then, and the wheel is grey.
bool brush_clones_colour();
