#include "tavolin/commands/shortcut_categories.h"

#include <algorithm>
#include <set>

namespace
{

class TreeBuilder
{
public:
    explicit TreeBuilder(const CommandItemTables& tables) : m_tables(tables) {}

    ShortcutCategoryTree Build(const std::string& name)
    {
        const CommandBar* const bar = m_tables.FindBar(name);
        for (size_t i = 0; bar && i < bar->items.size(); ++i) {
            const CommandItem* const item = find_command_item(bar->items[i]);
            if (!item || item->guid == command_bar_line)
                continue;
            Add(*item, *bar, 0, 0, !item->flyoutBarRef.empty());
            if (const CommandBar* const menu = m_tables.FindBar(item->flyoutBarRef))
                AddBar(*menu, 1);
        }
        return std::move(m_tree);
    }

private:
    void Add(const CommandItem& item, const CommandBar& bar, uint32_t parent, int16_t depth, bool has_children)
    {
        m_tree.push_back({item.guid, has_children, parent, depth, bar.readonlyItems.contains(item.guid),
                          bar.indentedItems.contains(item.guid)});
    }

    // Below the entry added last. A bar is not opened inside itself.
    void AddBar(const CommandBar& bar, int16_t depth)
    {
        if (!m_path.insert(&bar).second)
            return;
        const auto parent = uint32_t(m_tree.size());
        for (const std::string& key : bar.items) {
            const CommandItem* const item = find_command_item(key);
            if (!item || key == command_bar_line || bar.fixedItems.contains(key))
                continue;
            const CommandBar* const menu = item->flyoutBarRef.empty() ? nullptr : m_tables.FindBar(item->flyoutBarRef);
            if (menu && menu->items.empty())
                continue; // filled at run time
            Add(*item, bar, parent, depth, menu != nullptr);
            if (menu)
                AddBar(*menu, int16_t(depth + 1));
        }
        m_path.erase(&bar);
    }

    const CommandItemTables& m_tables;
    ShortcutCategoryTree m_tree;
    std::set<const CommandBar*> m_path;
};

} // namespace

ShortcutCategoryTree build_category_tree(const CommandItemTables& tables, const std::string& bar)
{
    return TreeBuilder(tables).Build(bar);
}

ShortcutCategories::ShortcutCategories(const CommandItemTables& tables)
    : m_trees{build_category_tree(tables, "MainDauberyMenuBar"), build_category_tree(tables, "PaletteMenus"),
              build_category_tree(tables, "Toolbox"), build_category_tree(tables, "MenuOtherMenuBar")}
{
}

std::optional<ShortcutCategories::Place> ShortcutCategories::Find(const std::string& command_key) const
{
    for (const ShortcutCategory category : {ShortcutCategory::Menus, ShortcutCategory::Toolbox,
                                            ShortcutCategory::PaletteMenus, ShortcutCategory::Other}) {
        const ShortcutCategoryTree& tree = Tree(category);
        const auto found = std::ranges::find(tree, command_key, &ShortcutCategoryEntry::commandKey);
        if (found != tree.end())
            return Place{category, uint32_t(found - tree.begin()) + 1};
    }
    return {};
}
