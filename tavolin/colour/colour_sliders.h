#pragma once

#include "tavolin/interface/palette_item.h"

// One of the three numbers of the selected colour: red, green and blue, or hue, saturation and value, as the readout
// tells them.
class ColourSlider : public PaletteItem
{
public:
    explicit ColourSlider(int number); // from 0

    void Draw(Graphics& graphics) override;
    void Click(const EventRecord& event) override;

    // From 0 to 255.
    bool HasFixedValue() const override { return true; }
    Fixed GetFixedValue() const override;
    bool AsksForValue() const override { return true; }
    bool Take(const palette_obj& sender) override;

private:
    RECT Track() const;
    uint32_t Word() const; // of the selected colour, in the model that is shown
    int Shift() const;
    void SetLevel(int level) const;

    const int m_number;
    bool m_pressed = false;
};
