#pragma once

#include "platform/drawing/graphics.h"
#include "platform/toolbox/types.h"
#include "tavolin/interface/object_registry.h"
#include "tavolin/interface/palette_object.h"

#include <string>

class PaletteWindow;

// An interface object with a place in a palette window. Places are in pixels of the window.
class PaletteItem : public palette_obj
{
public:
    explicit PaletteItem(int16_t object_id = kNoObjectId) : m_object_id(object_id) {}
    ~PaletteItem() override { register_interface_object(false, m_object_id, this); }

    int16_t ObjectId() const override { return m_object_id; }
    const RECT& Place() const { return m_place; }
    void SetPlace(const RECT& new_place) { m_place = new_place; }
    bool IsEnabled() const { return m_enabled; }
    bool IsShown() const { return m_shown; }

    // Fills the whole place.
    virtual void Draw(Graphics& graphics) = 0;

    // A press inside; the item follows the mouse until its release.
    virtual void Click(const EventRecord& /*event*/) {}
    virtual bool OpenMenu(Point /*point*/) { return false; } // the right button; false: the palette opens its own
    virtual void Scroll(int /*rows*/) {}                     // the mouse's wheel
    virtual bool Key(const EventRecord& /*event*/) { return false; } // while the mouse is over it; true: taken
    virtual int16_t CursorAt(Point point) const;                     // by its id
    virtual std::wstring HelpText() const { return {}; }
    virtual std::wstring HelpTextAt(Point /*point*/) const { return HelpText(); }

    void SetEnabled(bool on) override { m_enabled = on; }
    void SetShown(bool on) override { m_shown = on; }
    void Redraw(bool now) override;

protected:
    PaletteWindow* Palette() const { return m_palette; }
    bool Holds(Point point) const; // within its place
    void ShowChange();             // here and wherever else the same value shows

private:
    friend class PaletteWindow;
    const int16_t m_object_id;
    PaletteWindow* m_palette = nullptr; // that holds it
    RECT m_place{};
    bool m_enabled = true;
    bool m_shown = true;
};

// The next place of the mouse in the current port, once it has moved; false at the release of its button. From the tick
// `at_once` on it does not wait for a movement.
bool follow_mouse(Point& place, uint32_t at_once = UINT32_MAX);

// Whether a press follows another one closely enough, in time and place.
bool is_double_click(const EventRecord& before, const EventRecord& now);
