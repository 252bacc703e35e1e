#pragma once

#include "tavolin/interface/palette_item.h"

// A slider under its title and its value. What it shows belongs to the subclass.
class SliderItem : public PaletteItem
{
public:
    SliderItem(std::wstring title, int16_t object_id) : PaletteItem(object_id), title(std::move(title)) {}

    void Draw(Graphics& graphics) override;
    void Click(const EventRecord& event) override;

protected:
    virtual std::wstring Title() const { return title; }

    // Positions run from 0 to 1.
    virtual float Position() const = 0;
    virtual std::wstring ValueText() const = 0;
    virtual void MoveTo(float position) = 0; // while it is dragged
    virtual void Finish() = 0;               // when it is let go

private:
    RECT Track() const;

    const std::wstring title;
    bool pressed = false;
};
