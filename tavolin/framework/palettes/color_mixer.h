#pragma once

#include "tavolin/colour/mixer_strokes.h"
#include "tavolin/framework/core/window_element.h"

#include <array>
#include <optional>

class CColorMixToolBase;

namespace Framework
{

// The middle of the mixer's pad, as much as there is room for, to paint on with the mouse, a pen or several fingers.
// Its source is the switch that tells changes of the pad.
class ColorMixerControl : public WindowElement
{
public:
    using WindowElement::WindowElement;

    void BindDataSource() override;
    void OnDataChanged(DataBinding::IDataSource* source) override;
    int32_t GetNormalWidth() override;
    int32_t GetNormalHeight() override { return GetNormalWidth(); }
    POINT GetViewOffset(); // the pad's pixel in the upper left corner

protected:
    bool HandleMessage(HWND window, UINT message, WPARAM w, LPARAM l, LRESULT& result) override;

private:
    enum class Phase { Down, Move, Up };
    struct Stroke {
        std::unique_ptr<CColorMixToolBase> tool;
        PenPoint last;
    };

    PenPoint OnPad(POINT client_point, float pressure);
    void Pointer(int pointer, Phase phase, POINT client_point, float pressure = 1);
    static bool MoveTo(Stroke& stroke, const PenPoint& point);
    void TakeTouch(WPARAM w, LPARAM l);
    void RestDirtyBrush(bool rest);
    bool IsTouched() const;
    void Paint(Graphics& graphics) override;

    static constexpr int most_fingers = 5;
    std::array<std::optional<int>, most_fingers> m_fingers; // on the pad
    std::array<Stroke, most_fingers> m_strokes;
    std::optional<uint32_t> m_last_touch;
    std::optional<POINT> m_mouse;     // while it paints
    bool m_dirty_brush_rests = false; // while several fingers paint
};

namespace Win
{
using ColorMixerControl = Framework::ColorMixerControl;
}

} // namespace Framework
