#pragma once

#include "tavolin/views/document_controls.h"

#include <span>

class Graphics;

// A control that draws itself.
class DbryDocCustomControl : public DbryControl
{
public:
    using DbryControl::DbryControl;
    void CreateNative() override;

    virtual void Paint(Graphics& graphics, const RECT& place) = 0; // the place counts from its own corner
    virtual void Press(POINT) {}
    virtual void Drag(POINT) {}
    virtual void Release() {}
};

// What a button of the document window does, and whether it looks pressed.
struct DocumentCommand {
    const char* icon;
    int help_id;
    void (*run)();
    bool (*is_on)();
};
std::span<const DocumentCommand> document_commands();

class DbryDocButton : public DbryDocCustomControl
{
public:
    DbryDocButton(const TNxRect& rect, const DocumentCommand& command) : DbryDocCustomControl(rect), m_command(command)
    {
        SetHelpId(command.help_id);
    }

    void Paint(Graphics& graphics, const RECT& place) override;
    void Press(POINT) override;

private:
    const DocumentCommand& m_command;
};
