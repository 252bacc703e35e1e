#pragma once

#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/interface/palette_item.h"

#include <functional>
#include <memory>

// What fills a larger place in a palette: the colour wheel, a list of layers. Places are in pixels of the window.
class CPalettedBuddy
{
public:
    CPalettedBuddy() = default;
    virtual ~CPalettedBuddy() = default;
    CPalettedBuddy(const CPalettedBuddy&) = delete;
    CPalettedBuddy& operator=(const CPalettedBuddy&) = delete;

    virtual void Draw(Graphics& graphics, const RECT& place) = 0;

    // A press; the panel follows the mouse until its release. `redraw` draws the panel at once.
    virtual void Click(const EventRecord& event, const RECT& place, const std::function<void()>& redraw) = 0;
    virtual void Scroll(int /*rows*/, const RECT& /*place*/) {}
    virtual bool Key(const EventRecord& /*event*/, const RECT& /*place*/) { return false; } // true: taken
    virtual std::wstring HelpText() const { return {}; }
    virtual std::wstring HelpTextAt(Point /*point*/, const RECT& /*place*/) const { return HelpText(); }
    virtual int16_t Cursor() const { return cursor_arrow; }
    virtual int16_t CursorAt(Point /*point*/, const RECT& /*place*/) const { return Cursor(); }

    // At a press of the right button; false: the palette opens its own.
    virtual bool OpenMenu(Point /*point*/, const RECT& /*place*/, const std::function<void()>& /*redraw*/)
    {
        return false;
    }
};

class PanelItem : public PaletteItem
{
public:
    PanelItem(int16_t object_id, std::unique_ptr<CPalettedBuddy> panel)
        : PaletteItem(object_id), m_panel(std::move(panel))
    {
    }

    CPalettedBuddy& Panel() { return *m_panel; }

    void Draw(Graphics& graphics) override { m_panel->Draw(graphics, Place()); }
    std::wstring HelpText() const override { return m_panel->HelpText(); }
    std::wstring HelpTextAt(Point point) const override { return m_panel->HelpTextAt(point, Place()); }
    int16_t CursorAt(Point point) const override { return m_panel->CursorAt(point, Place()); }
    bool OpenMenu(Point point) override
    {
        return m_panel->OpenMenu(point, Place(), [this] { Redraw(true); });
    }
    void Click(const EventRecord& event) override
    {
        m_panel->Click(event, Place(), [this] { Redraw(true); });
    }
    void Scroll(int rows) override
    {
        m_panel->Scroll(rows, Place());
        Redraw(true);
    }

    bool Key(const EventRecord& event) override
    {
        const bool taken = m_panel->Key(event, Place());
        if (taken)
            Redraw(true);
        return taken;
    }

private:
    const std::unique_ptr<CPalettedBuddy> m_panel;
};
