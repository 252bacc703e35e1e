#include "tavolin/commands/command_items.h"
#include "tavolin/commands/command_menus.h"
#include "tavolin/framework/services/menu.h"
#include "tavolin/io/file_messages.h"
#include "tavolin/io/recent_documents.h"

namespace
{

constexpr uint32_t longest_title = 25;

} // namespace

void build_recent_documents_menu()
{
    const MenuHandle menu = find_menu_item("MenuFile|Recent").menu;
    if (!menu)
        return;
    while (CountMenuItems(menu) > 0)
        DeleteMenuItem(menu, 1);
    int16_t item = 0;
    for (const recent_document& document : recent_documents()) {
        insert_menu_item_text(menu, shorten_middle(document.title, longest_title), ++item);
        set_menu_item_command(menu, item, find_command_item("MenuFile|OpenRecent"));
    }
}

const recent_document* recent_document_of_menu_item(int item)
{
    const std::span<const recent_document> documents = recent_documents();
    return item >= 1 && size_t(item) <= documents.size() ? &documents[size_t(item) - 1] : nullptr;
}
