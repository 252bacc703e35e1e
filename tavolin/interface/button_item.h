#pragma once

#include "tavolin/interface/palette_item.h"

#include <functional>

// A button with an icon. It acts at the release of the mouse inside it.
class ButtonItem : public PaletteItem
{
public:
    using Action = std::function<void(const EventRecord&)>;

    ButtonItem(const char* icon, std::wstring help, Action action, int16_t object_id = kNoObjectId)
        : PaletteItem(object_id), m_icon(icon), m_help(std::move(help)), m_action(std::move(action))
    {
    }

    void Draw(Graphics& graphics) override;
    void Click(const EventRecord& event) override;
    std::wstring HelpText() const override { return m_help; }

    bool HasStateValue() const override { return true; }
    bool GetState() const override { return m_on; }
    void SetState(bool state) override { m_on = state; }
    bool Take(const palette_obj& sender) override;

protected:
    void SetLook(const char* new_icon, std::wstring new_help);
    virtual void Perform(const EventRecord& event) { m_action(event); }

    // Still pressed after the time of a double click. True: the press has been used up.
    virtual bool Hold() { return false; }

private:
    void ShowPressed(bool now);

    const char* m_icon;
    std::wstring m_help;
    const Action m_action;
    bool m_on = false;
    bool m_pressed = false;
};

enum class IconButtonLook : uint8_t { Plain, Pressed, On, OnPressed, Disabled };
void draw_icon_button(Graphics& graphics, const char* icon, const RECT& place, IconButtonLook look);
