#include "tavolin/commands/menu_command_button.h"

#include "tavolin/base/texts/menu_texts.h"
#include "tavolin/commands/command_row.h"
#include "tavolin/commands/command_table.h"

namespace Mivex::Daubery::Commands
{

std::wstring CCmdMenuCmd::Label() const
{
    return lookup_menu_label(command);
}

void CCmdMenuCmd::Run()
{
    ExecuteCommandByKey(command);
}

} // namespace Mivex::Daubery::Commands
