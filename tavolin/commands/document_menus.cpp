#include "tavolin/commands/document_menus.h"

#include "tavolin/base/files/file_messages.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/menu_lines.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/document/canvas.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/framework/services/menu.h"
#include "tavolin/io/recent_documents.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/materials/current_pattern.h"
#include "tavolin/upcalls/command_menus.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/interface_state.h"

#include <algorithm>

namespace
{

constexpr char recent_menu[] = "MenuFile|Recent";
constexpr uint32_t longest_recent_title = 25;

// Documents stand behind a menu's own items and a line.
struct DocumentList {
    const char* menu_key;
    int16_t own_items = -1; // unknown before the first list
    std::vector<canvas*> documents = {};

    int16_t FirstItem() const { return int16_t(own_items + (own_items ? 2 : 1)); }

    void Rebuild(const void* marked)
    {
        const MenuHandle menu = find_menu_item(menu_key).menu;
        if (!menu)
            return;
        if (own_items < 0)
            own_items = CountMenuItems(menu);
        clear_menu(menu, own_items);
        documents = open_documents();
        if (own_items && !documents.empty())
            append_menu_line(menu);
        for (const canvas* document : documents) {
            const int16_t item = int16_t(CountMenuItems(menu) + 1);
            insert_menu_item_text(menu, document->file_name.GetWide(), item);
            CheckItem(menu, item, document == marked);
        }
    }

    // Null for other items. The document may have closed while the menu was open.
    canvas* At(int16_t menu_id, int16_t item) const
    {
        const size_t place = size_t(item - FirstItem());
        if (menu_id != find_menu_item(menu_key).id || item < FirstItem() || place >= documents.size())
            return nullptr;
        const bool is_open = std::ranges::find(open_documents(), documents[place]) != open_documents().end();
        return is_open ? documents[place] : nullptr;
    }
};

struct DocumentLists {
    DocumentList windows{"MenuWindow|Window"};
    DocumentList clone_sources{"MenuFile|Clone_Source"};
};

DocumentLists& document_lists()
{
    static DocumentLists lists;
    return lists;
}

// In front of the documents that can be cloned from.
void offer_current_pattern()
{
    constexpr int16_t pattern_item = 1;
    DocumentList& sources = document_lists().clone_sources;
    const MenuHandle menu = find_menu_item(sources.menu_key).menu;
    if (!menu)
        return;
    if (sources.own_items < 0)
        append_menu_text(menu, StringTable::Instance().Lookup(L"Clone Source", L"Current Pattern"));
    const picture* const pattern = get_current_pattern();
    (pattern ? EnableItem : DisableItem)(menu, pattern_item);
    CheckItem(menu, pattern_item, pattern && clone_points().clone_source == pattern);
}

bool choose_pattern_item(int16_t menu_id, int16_t item)
{
    if (menu_id != find_menu_item(document_lists().clone_sources.menu_key).id || item != 1 || !get_current_pattern())
        return false;
    clone_from_pattern();
    return true;
}

} // namespace

void build_recent_documents_menu()
{
    const MenuHandle menu = find_menu_item(recent_menu).menu;
    if (!menu)
        return;
    clear_menu(menu);
    for (const RecentDocument& document : recent_documents())
        insert_menu_item_text(menu, shorten_middle(document.title, longest_recent_title),
                              int16_t(CountMenuItems(menu) + 1));
}

void rebuild_window_menu()
{
    document_lists().windows.Rebuild(current_document());
    offer_current_pattern();
    document_lists().clone_sources.Rebuild(static_cast<const canvas*>(clone_points().clone_source));
}

bool choose_document_item(int16_t menu_id, int16_t item)
{
    if (canvas* document = document_lists().windows.At(menu_id, item)) {
        set_current_picture(document);
        return true;
    }
    if (choose_pattern_item(menu_id, item))
        return true;
    if (canvas* source = document_lists().clone_sources.At(menu_id, item)) {
        choose_clone_source(*source);
        return true;
    }
    if (menu_id != find_menu_item(recent_menu).id)
        return false;
    CommandRequest request;
    request.menu_id = menu_id;
    request.item = item;
    return ExecuteCommandByKey("MenuFile|OpenRecent", request);
}
