#pragma once

#include "platform/toolbox/dialogs.h"
#include "platform/toolbox/lists.h"
#include "tavolin/commands/shortcut_categories.h"

#include <set>

// Commands in a dialog, each with its keys behind it. Menus open and close at a click. It takes the place of a user
// item, which draws it.
class ShortcutList
{
public:
    ShortcutList(DialogPtr dialog, int16_t item);
    ~ShortcutList();
    ShortcutList(const ShortcutList&) = delete;
    ShortcutList& operator=(const ShortcutList&) = delete;

    void Show(const ShortcutCategoryTree& entries); // which must live longer
    void Draw();                                    // with the keys as they are now
    void Click(Point press, uint16_t modifiers);
    void Reveal(uint32_t id); // opens the menus around it, and chooses it

    const std::string* Chosen() const;            // the command; null: none
    void ShowWaitingKey(const std::string& name); // in place of those of the chosen command; empty: those

private:
    static void DrawCell(int16_t message, bool selected, const Rect* cell, const void* data, int16_t size,
                         ListHandle list);
    void DrawRow(const Rect& place, const ShortcutCategoryEntry& entry, bool chosen, bool open) const;

    const ShortcutCategoryEntry& Entry(uint32_t id) const { return (*m_entries)[id - 1]; }
    bool IsShown(uint32_t id) const;
    void Fill();

    const DialogPtr m_dialog;
    ListHandle m_list;
    const ShortcutCategoryTree* m_entries = nullptr;
    std::vector<uint32_t> m_rows;
    std::set<uint32_t> m_open;
    uint32_t m_chosen = 0;
    std::string m_waiting_key;
};

std::wstring shortcut_display_string(ShortcutCode code); // as menus show it; empty without a character
