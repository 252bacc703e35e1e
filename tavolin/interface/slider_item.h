#pragma once

#include "tavolin/interface/number_scale.h"
#include "tavolin/interface/palette_item.h"

// A slider under its title and its value. A click on the value opens a field to type it. What it shows belongs to the
// subclass.
class SliderItem : public PaletteItem
{
public:
    SliderItem(std::wstring title, int16_t object_id) : PaletteItem(object_id), m_title(std::move(title)) {}

    void Draw(Graphics& graphics) override;
    void Click(const EventRecord& event) override;
    int16_t CursorAt(Point point) const override;
    void SetTitle(const std::wstring& new_title) override { m_title = new_title; }

    bool HasFixedValue() const override { return true; }
    Fixed GetFixedValue() const override { return Fixed(Number() * 65536); }
    bool AsksForValue() const override { return true; }
    bool Take(const palette_obj& sender) override;

    void BeginTyping();

protected:
    virtual std::wstring Title() const { return m_title; }

    virtual NumberScale Scale() const = 0;
    virtual NumberScale ScaleOfTyping() const { return Scale(); } // may go beyond the slider's ends
    virtual float Number() const = 0;
    virtual void Change(float number) = 0; // while it is dragged or typed
    virtual void Finish() = 0;             // when it is let go
    virtual std::wstring ValueText() const { return number_text(Number(), Scale().form); }

private:
    RECT Track() const;
    RECT ValuePlace() const;

    std::wstring m_title;
    bool m_pressed = false;
    bool m_typed = false; // finished when the field closes
};
