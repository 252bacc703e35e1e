#pragma once

#include "tavolin/interface/palette_item.h"

// Shows a material as it covers a document. The painter moves it about, which does not move the material.
class MovingPreview : public PaletteItem
{
public:
    using PaletteItem::PaletteItem;
    void Draw(Graphics& graphics) override;
    void Click(const EventRecord& event) override;

protected:
    // Pixels from a place of the material on. What it leaves alone stays blank.
    virtual void ReadRow(int16_t v, int16_t h, int16_t width, uint32_t* pixels) const = 0;

private:
    Point m_moved = {};
};
