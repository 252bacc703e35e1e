#pragma once

#include "tavolin/colour/mixer_strokes.h"
#include "tavolin/interface/panel.h"

// The mixer's pad as a palette shows it, and what the pointer does there.
class CColorMixerBuddy : public CPalettedBuddy
{
public:
    void Draw(Graphics& graphics, const RECT& place) override;
    void Click(const EventRecord& event, const RECT& place, const std::function<void()>& redraw) override;
    int16_t Cursor() const override; // keys held down choose another tool for the time being

private:
    void Paint(const EventRecord& event, const RECT& place);
    void PickColours(const EventRecord& event, const RECT& place);
    void Pan(const EventRecord& event, const RECT& place);
    void KeepPaintInPlace(const RECT& place);

    RECT m_drawn{}; // where the pad was seen last
};

// Between places in the window and on the pad.
class MixerPadView
{
public:
    explicit MixerPadView(const RECT& place);

    FloatPoint ToPad(FloatPoint in_window) const;
    FloatPoint Range() const; // how far it can be panned, in pixels of the pad; negative where the pad is smaller
    float Scale() const { return m_scale; }

    // What is seen there; where one pixel of the view shows several of the pad, their mean.
    uint32_t ColourAt(FloatPoint on_pad, bool fast = false) const;

private:
    const RECT m_place;
    const float m_scale;
};
bool is_on_pad(FloatPoint place);
