#include "nxcore/strings/wide_string.h"
#include "tavolin/base/texts/menu_texts.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/commands/shortcut_categories.h"

namespace
{

constexpr int16_t texts = 298;

std::string text(int16_t item)
{
    return indexed_text(texts, item);
}

std::string escaped(const std::string& plain)
{
    std::string html;
    for (const char character : plain)
        switch (character) {
        case '&':
            html += "&amp;";
            break;
        case '<':
            html += "&lt;";
            break;
        case '>':
            html += "&gt;";
            break;
        default:
            html += character;
        }
    return html;
}

// What stands around the name of an entry, by its texts. `between`: in front of its keys.
struct RowForm {
    int16_t start, between, end_with_keys, end_without;
};
constexpr RowForm menu_row = {20, 0, 0, 21};
constexpr RowForm submenu_row = {24, 0, 0, 25};
constexpr RowForm command_row = {22, 32, 21, 23};
constexpr RowForm submenu_command_row = {28, 29, 21, 27};

const RowForm* form_of(const ShortcutCategoryEntry& entry, bool flat)
{
    if (flat)
        return entry.depth == 0 ? &command_row : nullptr;
    switch (entry.depth) {
    case 0:
        return &menu_row;
    case 1:
        return entry.hasChildren ? &submenu_row : &command_row;
    case 2:
        return &submenu_command_row;
    default:
        return nullptr;
    }
}

std::string row(const ShortcutCategoryEntry& entry, const RowForm& form)
{
    const CommandItem* const item = find_command_item(entry.commandKey);
    const ShortcutCode code = form.between && item ? get_item_shortcut(*item) : 0;
    std::string html = text(form.start) + (entry.indented ? "&nbsp;&nbsp;&nbsp;" : "") +
                       escaped(w_to_utf8(lookup_menu_label(entry.commandKey)));
    return code ? html + text(form.between) + escaped(format_shortcut_text(code)) + text(form.end_with_keys)
                : html + text(form.end_without);
}

struct Section {
    ShortcutCategory category;
    int16_t title, heads;
    bool flat;
};
constexpr Section sections[] = {{ShortcutCategory::Menus, 34, 19, false},
                                {ShortcutCategory::PaletteMenus, 35, 19, false},
                                {ShortcutCategory::Toolbox, 36, 33, true},
                                {ShortcutCategory::Other, 37, 19, true}};

} // namespace

std::string shortcut_listing(const ShortcutCategories& categories)
{
    constexpr int16_t first_of_head = 7, last_of_head = 16, before_title = 17, behind_title = 18, end = 31;
    std::string html;
    for (int16_t item = first_of_head; item <= last_of_head; ++item)
        html += text(item);
    for (const Section& section : sections) {
        html += text(before_title) + text(section.title) + text(behind_title) + text(section.heads);
        for (const ShortcutCategoryEntry& entry : categories.Tree(section.category))
            if (const RowForm* const form = form_of(entry, section.flat))
                html += row(entry, *form);
    }
    return html + text(end);
}

std::string format_shortcut_text(ShortcutCode code)
{
    constexpr int16_t key_texts = 400;
    constexpr struct {
        ShortcutCode modifier;
        int16_t text;
    } modifiers[] = {{shortcut_cmd, 240}, {shortcut_shift, 242}, {shortcut_alt, 241}, {shortcut_ctrl, 240}};
    std::string shown;
    for (const auto& [modifier, name] : modifiers)
        if (code & modifier)
            shown += indexed_text(key_texts, name);
    return shown + w_to_utf8(get_shortcut_key_name(code));
}
