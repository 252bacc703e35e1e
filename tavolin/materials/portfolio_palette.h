#pragma once

#include "tavolin/interface/palette_window.h"

// The images of the portfolio, to be dragged into pictures; layers that are dropped on them are kept.
class PortfolioPalette : public PaletteWindow
{
public:
    PortfolioPalette();
    ~PortfolioPalette() override;

    int HeightFor(int width) const override;
    int LeastHeight() const override;
    MenuHandle Menu() const override;
    const PaletteItem& List() const { return *list; }

protected:
    void Layout(int width, int height) override;

private:
    PaletteItem* list;
    PaletteItem* scroll_bar;
};

void show_images_as_thumbnails(bool thumbnails);
bool images_are_thumbnails();
