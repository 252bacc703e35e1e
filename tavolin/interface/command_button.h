#pragma once

#include "tavolin/interface/button_item.h"
#include "tavolin/upcalls/ui_bindings.h"

// Grey while the command of that name is.
class CommandButton : public ButtonItem
{
public:
    CommandButton(const char* icon, std::wstring help, Action action, const std::string& command)
        : ButtonItem(icon, std::move(help), std::move(action)), m_binding(*this, command)
    {
    }

    void SetEnabled(bool on) override
    {
        ButtonItem::SetEnabled(on);
        Redraw(false);
    }

private:
    const CommandBinding m_binding;
};
