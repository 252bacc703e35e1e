#include "tavolin/upcalls/command_menus.h"

#include "nxcore/strings/wide_string.h"
#include "platform/toolbox/menus.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/commands/command_items.h"
#include "tavolin/commands/command_row.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/commands/document_menus.h"
#include "tavolin/commands/registered_menus.h"
#include "tavolin/commands/value_commands.h"
#include "tavolin/commands/workspace_menu.h"
#include "tavolin/framework/services/menu.h"
#include "tavolin/io/document_templates.h"
#include "tavolin/painting/saved_strokes.h"
#include "tavolin/palettes/custom_palettes.h"
#include "tavolin/palettes/palette_layouts.h"
#include "tavolin/plugins/host/plugin_commands.h"
#include "tavolin/upcalls/menu_commands.h"

namespace
{

void run_row(const CommandTableRow* row, uint16_t modifiers)
{
    CommandRequest request;
    request.modifiers = modifiers;
    if (row)
        run_command(*row, request);
}

} // namespace

void do_dynamic_menu_hit(int32_t selection, uint16_t modifiers)
{
    const int16_t menu_id = int16_t(selection >> 16);
    const int16_t item = int16_t(selection);
    if (!item)
        return;
    if (const CommandItem* command = get_menu_item_command(GetMenuHandle(menu_id), item))
        ExecuteCommandByKey(command->guid, {true, menu_id, item, command, modifiers, {}});
    else if (!custom_palette_menu_hit(menu_id, item) && !choose_document_item(menu_id, item) &&
             !choose_palette_layout(menu_id, item) && !choose_workspace_item(menu_id, item) &&
             !choose_stroke_item(menu_id, item) && !choose_template_item(menu_id, item) &&
             !choose_plugin_item(menu_id, item))
        run_row(find_command(FindMenuCommandIdByName(registered_command(menu_id, item).c_str())), modifiers);
}

void DoMenuCommand(ConstPascal name, palette_obj* sender, int32_t, uint16_t modifiers)
{
    const int number = FindMenuCommandIdByName(pstring_to_string(name).c_str());
    if (run_value_command(number, sender))
        return;
    if (const CommandTableRow* const row = find_command(number))
        run_row(row, modifiers);
    else if (sender)
        take_value_of(*sender);
}
