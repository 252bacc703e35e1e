#pragma once

#include "tavolin/colour/colour_choices.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/surface/light_ball.h"

#include <functional>
#include <optional>

class CEmap;
struct MapLight;

// The part of a dialog that edits the lights of a map: a ball on which they are added, dragged and deleted, and the
// values of the chosen one.
class LightControls
{
public:
    struct Items {
        int16_t ball, brightness, concentration, exposure, ball_exposure, colour, with_marks;
    };

    // `lights_changed` comes while a light is dragged, after the map was computed anew.
    LightControls(EffectDialog& dialog, CEmap& map, const Items& items, std::function<void()> lights_changed);
    LightControls(const LightControls&) = delete;
    LightControls& operator=(const LightControls&) = delete;

    void AddToDialog();
    void FollowCurrentColour(); // the chosen light takes what the painter picks from now on

    // What the sliders and the swatch say goes into the map. True: that has changed its light.
    bool Take();

    bool DeleteByKey(uint8_t character); // the chosen light, but never the last one; true: gone
    void TurnChosen(float x, float y);   // towards the right and up, half as high as straight above
    void DrawBall();

private:
    struct Values {
        Fixed brightness = 0x10000, concentration = 0; // of the chosen light
        Fixed exposure = 0x10000, ball_exposure = 0x10000;
        uint32_t colour = 0xFFFFFF; // of the chosen light

        bool operator==(const Values&) const = default;
    };

    LightBall Ball() const;
    MapLight& Chosen();
    void ShowChosen();
    void TakeColour(uint32_t rgb);
    void Press(Point press);
    bool Add();
    MapLight TakeOutChosen();
    void Place(Point place);
    void Changed();

    EffectDialog& m_dialog;
    CEmap& m_map;
    const Items m_items;
    const std::function<void()> m_lights_changed;
    int m_chosen = 0;
    int16_t m_with_marks = 1;
    Values m_shown, m_taken; // by the controls; into the map
    std::optional<ColourChoices> m_choices;
};
