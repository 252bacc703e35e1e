#pragma once

#include "tavolin/views/document_controls.h"

#include <span>

class Graphics;
struct canvas;

// A control that draws itself.
class DbryDocCustomControl : public DbryControl
{
public:
    using DbryControl::DbryControl;
    void CreateNative() override;

    virtual void Paint(Graphics& graphics, const RECT& place) = 0; // the place counts from its own corner
    virtual void Press(POINT) {}
    virtual void Drag(POINT) {}
    virtual void Hold(POINT) {} // the button has been down for as long as a double click may take
    virtual void Release(POINT) {}
};

class DbryDocSeparator : public DbryDocCustomControl
{
public:
    using DbryDocCustomControl::DbryDocCustomControl;
    void Paint(Graphics& graphics, const RECT& place) override;
};

// What a button of the document window does. With a menu, a press that stays opens it, and a short one is a click.
struct DocumentButton {
    const char* icons[3]; // by state
    int help_ids[3];
    void (*click)() = nullptr;
    int (*state)(canvas& document);          // 0: looks like a button that is up
    void (*menu)(Point place) = nullptr;     // on the screen
    std::wstring (*help)(canvas&) = nullptr; // in place of a text by its id; empty: that one
};
std::span<const DocumentButton> buttons_beside_picture();
std::span<const DocumentButton> buttons_below_picture();

class DbryDocButton : public DbryDocCustomControl
{
public:
    DbryDocButton(const TNxRect& rect, const DocumentButton& button) : DbryDocCustomControl(rect), m_button(button) {}

    void Paint(Graphics& graphics, const RECT& place) override;
    void Press(POINT point) override;
    void Hold(POINT point) override;
    void Release(POINT point) override;

    void UpdateState(); // draws it anew if the document says something else now

    int GetHelpId() const override;
    std::wstring GetHelpText() const override;

private:
    canvas& Document() const;
    bool IsInside(POINT point) const;
    void Click();

    const DocumentButton& m_button;
    int m_shown_state = 0;
    bool m_pressed = false; // and neither clicked nor held yet
};
