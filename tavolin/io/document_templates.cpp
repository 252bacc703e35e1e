#include "tavolin/io/document_templates.h"

#include "platform/toolbox/menus.h"
#include "platform/toolbox/paths.h"
#include "tavolin/base/content/application_defaults.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/files/file_messages.h"
#include "tavolin/base/files/file_type_table.h"
#include "tavolin/base/toolbox/menu_lines.h"
#include "tavolin/document/canvas.h"
#include "tavolin/io/document_opening.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/upcalls/command_menus.h"

#include <algorithm>
#include <cwctype>
#include <filesystem>

namespace fs = std::filesystem;

namespace
{

std::vector<TemplateEntry>& shown_templates()
{
    static std::vector<TemplateEntry> shown;
    return shown;
}

void add_templates_of(const std::wstring& folder, std::vector<TemplateEntry>& templates)
{
    std::error_code error;
    for (fs::directory_iterator entry(to_path(folder), error), end; !error && entry != end; entry.increment(error)) {
        const std::wstring name = to_wide(entry->path().filename());
        if (entry->is_regular_file(error) && type_of_file_name(TNxStringUTF8(name)) == 'RIFF')
            templates.push_back({to_wide(entry->path()), to_wide(entry->path().stem())});
    }
}

bool template_name_less(const TemplateEntry& a, const TemplateEntry& b)
{
    return std::ranges::lexicographical_compare(a.name, b.name, {}, std::towupper, std::towupper);
}

std::vector<TemplateEntry> find_templates()
{
    const std::wstring folder = ContentsManager::GetContentName(ContentName::TemplateFolder);
    std::vector<TemplateEntry> templates;
    add_templates_of(GetContentsManager().GetFolderPath(FolderKind::Support) + folder, templates);
    add_templates_of(find_shipped_file(folder), templates);
    std::ranges::stable_sort(templates, template_name_less);
    return templates;
}

// What is painted on it gets a file of its own.
void open_template(const TemplateEntry& chosen)
{
    const canvas* const before = current_document();
    DocumentOpening opening;
    opening.path = TNxStringUTF8(chosen.path);
    opening.add_recent = false;
    opening.library_item = true; // any number of documents may begin from it
    if (!open_and_show_document(opening) || current_document() == before)
        return;
    canvas& document = *current_document();
    document.SetFilePath(TNxStringUTF8(GetContentsManager().GetFolderPath(FolderKind::Documents) +
                                       to_wide(to_path(chosen.path).filename())));
    document.from_file = false;
    tell_document_changed(document);
}

} // namespace

const std::vector<TemplateEntry>& listed_templates()
{
    return shown_templates();
}

void build_template_menu()
{
    constexpr int longest_title = 25;
    shown_templates() = find_templates();
    const MenuHandle menu = find_menu_item(template_menu_key).menu;
    if (!menu)
        return;
    clear_menu(menu);
    const int longest = ApplicationDefaults::Instance().GetInt("Maximum-Template-Name-Length", longest_title);
    for (const TemplateEntry& entry : shown_templates())
        append_menu_text(menu, shorten_middle(TNxStringUTF8(entry.name), uint32_t(std::max(longest, 4))).GetWide());
}

bool choose_template_item(int16_t menu_id, int16_t item)
{
    const std::vector<TemplateEntry>& templates = shown_templates();
    if (menu_id != find_menu_item(template_menu_key).id || item < 1 || size_t(item) > templates.size())
        return false;
    open_template(TemplateEntry(templates[size_t(item - 1)])); // the list may change meanwhile
    return true;
}
