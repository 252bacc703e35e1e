#pragma once

#include "tavolin/colour/mixer_bristles.h"

#include <cstdint>
#include <memory>
#include <vector>

enum class MixerTool : int16_t {
    None = -1,
    Oil = 0,        // lays the current colour
    Smear = 1,      // mixes what lies on the pad
    PickColour = 2, // makes it the current colour
    PickMany = 3,   // loads the brush with the colours of a small field
    Zoom = 4,
    Pan = 5,
};

// Where the pad is looked at.
struct MixerView {
    float scale = 1;                  // pixels of the view for each of the pad
    float pan_x = 0.5f, pan_y = 0.5f; // share of what the view can be moved to the right and down
    uint32_t background = 0xFFFFFFFB; // seen where there is no paint
};

// The pad on which colours are mixed. There is one; its pixels are made when they are first needed.
class CColorMixerPad
{
public:
    static constexpr float least_scale = 0.25f, greatest_scale = 8;

    static CColorMixerPad& Instance();

    bool Create(); // false: no memory. The first time it takes the tool that the program's defaults name
    bool IsCreated() const { return !m_pixels.empty(); }

    std::span<uint32_t> Pixels() { return m_pixels; } // rows of mixer_side, see mixer_pixels.h
    uint32_t PixelAt(int x, int y) const { return m_pixels[size_t(y) * mixer_side + size_t(x)]; }
    void Clear();   // and shows it at its own size
    void Changed(); // shows its pixels anew

    MixerTool Tool() const { return m_tool; }
    void SetTool(MixerTool new_tool);
    CColorMixToolBase* PaintingTool();                    // null while the tool doesn't paint
    std::unique_ptr<CColorMixToolBase> NewStroke() const; // the same brush for one of several fingers
    float BrushSize() const { return m_oil.BrushSize(); }
    void SetBrushSize(float size); // pixels of the pad
    bool MixesSubtractively() const { return m_oil.IsSubtractive(); }
    void ToggleSubtractive();

    const MixerView& View() const { return m_view; }
    void SetView(const MixerView& new_view); // values out of range are brought into it
    void ZoomIn();
    void ZoomOut();

private:
    CColorMixerPad();

    std::vector<uint32_t> m_pixels;
    MixerTool m_tool = MixerTool::None;
    MixerView m_view;
    CColorMixOilPaint m_oil;
    CColorMixSmearTool m_smear;
};
