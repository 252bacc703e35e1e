#pragma once

#include "tavolin/interface/palette_item.h"

#include <optional>

// How something meets what lies below it: its colours and, where it has one, its relief. Methods are told by the
// numbers that layers keep.
class MethodPopUp : public PaletteItem
{
public:
    using PaletteItem::PaletteItem;

    void Draw(Graphics& graphics) override;
    void Click(const EventRecord& event) override;

protected:
    virtual int16_t Method() const = 0;
    virtual void Choose(int16_t method) = 0;
    virtual std::optional<int16_t> ReliefMethod() const { return {}; }
    virtual void ChooseRelief(int16_t /*method*/) {}
};
