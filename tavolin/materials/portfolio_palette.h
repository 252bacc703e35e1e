#pragma once

#include "tavolin/interface/list_palette.h"

// The images of the portfolio, to be dragged into pictures; layers that are dropped on them are kept.
class PortfolioPalette : public ListPalette
{
public:
    PortfolioPalette();
    ~PortfolioPalette() override;

    const PaletteItem& List() const { return *m_list; }
};

void show_images_as_thumbnails(bool thumbnails);
bool images_are_thumbnails();
