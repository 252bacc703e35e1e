#include "tavolin/commands/workspace_menu.h"

#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/dialogs/name_entry.h"
#include "tavolin/base/files/file_dialogs.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/menu_lines.h"
#include "tavolin/colour/colour_set.h"
#include "tavolin/colour/colour_set_file.h"
#include "tavolin/framework/services/menu.h"
#include "tavolin/materials/paper_library.h"
#include "tavolin/upcalls/command_menus.h"
#include "tavolin/upcalls/workspaces.h"

#include "nxcore/strings/wide_string.h"

#include <algorithm>

namespace
{

constexpr char menu_key[] = "MenuWorkspace|Workspace";
constexpr OSType archive_type = 'PWS ';

std::wstring menu_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Workspace Menu", key);
}

void switch_and_tell(const std::wstring& name)
{
    if (!switch_workspace(name))
        message_box_by_key("Workspace Not Switched");
    build_workspace_menu();
}

void new_workspace()
{
    const std::optional<std::string> name = name_entry_dialog(w_to_utf8(menu_text(L"Untitled")), NameKind::Short);
    if (name)
        switch_and_tell(utf8_to_w(*name));
}

void import_from_file()
{
    FileChoice choice;
    choice.types = {archive_type};
    choice.title = menu_text(L"Import Title");
    if (!choose_file_to_open(choice, dialog_location("WorkspaceArchives")))
        return;
    open_workspace_archive(choice.folder + choice.name);
}

void export_to_file()
{
    FileChoice choice;
    choice.types = {archive_type};
    choice.title = menu_text(L"Export Title");
    choice.name = GetContentsManager().WorkspaceName() + L".pws";
    if (choose_file_to_save(choice, dialog_location("WorkspaceArchives")) &&
        !export_workspace(choice.folder + choice.name))
        message_box_by_key("Workspace Not Exported");
}

// Below the workspaces and a line.
struct WorkspaceCommand {
    const wchar_t* text;
    void (*run)();
};
constexpr WorkspaceCommand commands[] = {
    {L"New", new_workspace}, {L"Import", import_from_file}, {L"Export", export_to_file}};

} // namespace

void mark_imported_materials()
{
    const std::wstring colors = ContentsManager::GetContentName(ContentName::ColourSet);
    const std::optional<ColourSetText> shipped = read_color_set_file(find_shipped_file(colors));
    if (!shipped || format_color_set(shipped->set) != format_color_set(color_set()))
        color_set_changed();
    if (utf8_to_w(get_paper_library_name()) != ContentsManager::GetContentName(ContentName::PaperLibrary))
        paper_library_changed();
}

bool open_workspace_archive(const std::wstring& path)
{
    const std::optional<std::wstring> name = import_workspace(path);
    if (!name)
        return false;
    switch_and_tell(*name);
    if (GetContentsManager().WorkspaceName() == *name)
        mark_imported_materials();
    return true;
}

void build_workspace_menu()
{
    const MenuHandle menu = find_menu_item(menu_key).menu;
    if (!menu)
        return;
    clear_menu(menu);
    const auto add = [menu](const std::wstring& text) {
        insert_menu_item_text(menu, text, int16_t(CountMenuItems(menu) + 1));
    };
    for (const std::wstring& name : workspace_names()) {
        add(name);
        CheckItem(menu, CountMenuItems(menu), name == GetContentsManager().WorkspaceName());
    }
    append_menu_line(menu);
    for (const WorkspaceCommand& command : commands)
        add(menu_text(command.text));
}

bool choose_workspace_item(int16_t menu_id, int16_t item)
{
    const MenuHandle menu = find_menu_item(menu_key).menu;
    if (!menu || item < 1 || menu_id != find_menu_item(menu_key).id)
        return false;
    const int first_command = CountMenuItems(menu) - int(std::size(commands)) + 1;
    if (item >= first_command) {
        commands[item - first_command].run();
        return true;
    }
    const std::vector<std::wstring> names = workspace_names();
    if (size_t(item) <= names.size())
        switch_and_tell(names[size_t(item - 1)]);
    return true;
}
