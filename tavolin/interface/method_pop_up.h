#pragma once

#include "tavolin/interface/palette_item.h"

// How the colours of something meet those below.
class MethodPopUp : public PaletteItem
{
public:
    using PaletteItem::PaletteItem;

    void Draw(Graphics& graphics) override;
    void Click(const EventRecord& event) override;

protected:
    virtual int16_t Method() const = 0; // by the number of layers
    virtual void Choose(int16_t method) = 0;
};
