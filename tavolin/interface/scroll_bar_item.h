#pragma once

#include "platform/drawing/control_parts.h"
#include "tavolin/interface/palette_item.h"

// A scroll bar. What it moves belongs to the subclass.
class ScrollBarItem : public PaletteItem
{
public:
    using PaletteItem::PaletteItem;

    void Draw(Graphics& graphics) override;
    void Click(const EventRecord& event) override;
    void Scroll(int rows) override;

protected:
    struct Range {
        int rows = 0, seen = 0, first = 0;
    };
    virtual Range GetRange() const = 0;
    virtual void MoveTo(int first_row) = 0;

private:
    ScrollBarState State() const;
    void DragThumb(Point pressed);

    ScrollBarState::Part m_active = ScrollBarState::Part::None;
};
