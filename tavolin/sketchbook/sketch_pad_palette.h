#pragma once

#include "tavolin/interface/palette_window.h"

#include <memory>

// The pages of the sketchbook as small pictures: a click turns to a page, dragging gives it another place.
class SketchPadPalette : public PaletteWindow
{
public:
    SketchPadPalette();
    ~SketchPadPalette() override;

    int HeightFor(int width) const override;
    int LeastHeight() const override;

protected:
    void Layout(int width, int height) override;

private:
    struct Follower; // of the book's values

    PaletteItem* const m_list;
    PaletteItem* const m_scroll_bar;
    PaletteItem* const m_buttons[3];
    const std::unique_ptr<Follower> m_follower;
};
