#pragma once

#include "tavolin/commands/command_items.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// What keys can be given to, as the painter knows it: by menu, palette and tool.

enum class ShortcutCategory : int16_t { Menus = 1, PaletteMenus = 2, Toolbox = 3, Other = 4 };

struct ShortcutCategoryEntry {
    std::string commandKey;
    bool hasChildren = false; // a menu: it takes no key itself
    uint32_t parentId = 0;    // 0: stands at the top
    int16_t depth = 0;
    bool readonly = false; // its keys are fixed
    bool indented = false; // shown one step further in
};

// Entries go by their number, from 1; what a menu holds follows it.
using ShortcutCategoryTree = std::vector<ShortcutCategoryEntry>;
ShortcutCategoryTree build_category_tree(const CommandItemTables& tables, const std::string& bar);

class ShortcutCategories
{
public:
    explicit ShortcutCategories(const CommandItemTables& tables);

    const ShortcutCategoryTree& Tree(ShortcutCategory category) const { return m_trees[size_t(category) - 1]; }

    struct Place {
        ShortcutCategory category;
        uint32_t id;
    };
    std::optional<Place> Find(const std::string& command_key) const;

private:
    ShortcutCategoryTree m_trees[4];
};

// Every command with its keys as an HTML page, to print and to lay beside the tablet.
std::string shortcut_listing(const ShortcutCategories& categories);
std::string format_shortcut_text(ShortcutCode code); // "Ctrl+Shift+K"; empty for 0
