#include "tavolin/commands/menu_command_button.h"

#include "tavolin/base/texts/menu_texts.h"
#include "tavolin/commands/command_row.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/upcalls/ui_bindings.h"

namespace Mivex::Daubery::Commands
{

// The menu tells what would be undone now. On a button, that would move all behind it with every step.
static bool tells_a_step(const std::string& command)
{
    return command == "MenuEdit|Undo" || command == "MenuEdit|Redo";
}

std::wstring CCmdMenuCmd::Label() const
{
    if (tells_a_step(m_command))
        return lookup_menu_label(m_command);
    const CommandTableRow* const row = find_command(m_command);
    const std::wstring title = row ? row->State().title : std::wstring();
    return title.empty() ? lookup_menu_label(m_command) : title;
}

void CCmdMenuCmd::Run()
{
    ExecuteCommandByKey(m_command);
}

bool CCmdMenuCmd::IsPossible() const
{
    return is_command_key_enabled(m_command);
}

void CCmdMenuCmd::Attach(palette_obj& button) const
{
    const BoundControl control = {0, 0, &button};
    for (const UiBindingRule& rule : binding_rules(get_command_id_by_key(m_command)))
        bind_control(control, rule);
    if (const CommandTableRow* const row = find_command(m_command)) // some have no number
        for (const Need& need : row->look.needs)
            bind_control(control, {need.condition, UiEffect::DisableUnless});
}

} // namespace Mivex::Daubery::Commands
