#include "tavolin/commands/shortcut_editor.h"

#include "nxcore/strings/wide_string.h"
#include "platform/toolbox/quickdraw.h"
#include "tavolin/base/dialogs/preference_page.h"
#include "tavolin/base/texts/menu_texts.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/menu_lines.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/commands/key_sets.h"
#include "tavolin/commands/shortcut_categories.h"
#include "tavolin/commands/shortcut_files.h"
#include "tavolin/commands/shortcut_list.h"
#include "tavolin/commands/shortcuts.h"
#include "tavolin/framework/services/menu.h"

#include <algorithm>
#include <memory>
#include <optional>

namespace
{

constexpr int16_t texts = 298;
constexpr int16_t first_button = 1;

std::string with_texts(std::string form, std::initializer_list<std::string> texts_in_order)
{
    size_t place = 0;
    for (const std::string& text : texts_in_order) {
        place = form.find("%s", place);
        if (place == form.npos)
            break;
        form.replace(place, 2, text);
        place += text.size();
    }
    return form;
}

void rebind(const std::string& command, ShortcutCode from, ShortcutCode to)
{
    if (from)
        remove_shortcut(from);
    if (to)
        set_shortcut(to, command);
}

// A key that a command gets, and whose key it was.
struct KeyChange {
    std::string command;
    ShortcutCode code = 0;
    ShortcutCode before = 0;
    std::string loser; // empty: nobody's

    void Do() const { rebind(command, before, code); }
    void Undo() const
    {
        rebind(command, code, before);
        if (!loser.empty())
            set_shortcut(code, loser);
    }
};

ShortcutCategory& shown_category() // also when the dialog opens again
{
    static ShortcutCategory category = ShortcutCategory::Menus;
    return category;
}

class ShortcutEditor : public PreferencePage
{
public:
    ShortcutEditor()
        : PreferencePage(dialog_id, kPage, PreferencePageNumber::Keys),
          m_categories(get_command_item_tables()),
          m_sets(list_key_sets()),
          m_table_before(Table()),
          m_category(int16_t(shown_category())),
          m_set_names(NewMenuUnicode(set_menu, {}))
    {
        if (!IsOpen())
            return;
        for (const int16_t line : {kFirstLine, kSecondLine, kThirdLine, kList})
            InstallUserItem(line);
        m_list = std::make_unique<ShortcutList>(Dialog(), kList);
        m_category_choice = std::make_unique<PopupControl>(Dialog(), kCategory, categories_menu, m_category);
        m_set_choice = std::make_unique<PopupControl>(Dialog(), kKeySet, m_set_names, m_set);
        const auto current = std::ranges::find(m_sets, current_key_set().value_or(1), &KeySet::id);
        ShowSets(current == m_sets.end() ? 0 : size_t(current - m_sets.begin()));
        ShowCategory(shown_category());
        for (const int16_t button : {kGiveAndGo, kUndo, kGive, kRevert})
            EnableControl(button, false);
    }

    ~ShortcutEditor() override
    {
        m_set_choice.reset();
        DisposeMenu(m_set_names);
    }

private:
    enum Item : int16_t {
        kFirstLine = 3,
        kRevert = 4,
        kFactory = 5,
        kGiveAndGo = 6,
        kGive = 7,
        kUndo = 8,
        kList = 9,
        kCategory = 11,
        kSecondLine = 12,
        kKeySet = 14,
        kImport = 15,
        kSaveAs = 16,
        kExport = 17,
        kListing = 18,
        kDelete = 19,
        kThirdLine = 20,
        kPage = 21,
        kMessage = 24
    };
    static constexpr int16_t dialog_id = 228, categories_menu = 178, set_menu = 184;

    static ShortcutKeyTable Table()
    {
        const ShortcutKeyTable* const table = get_command_item_tables().Current();
        return table ? *table : ShortcutKeyTable();
    }

    void DrawItem(int16_t item) override
    {
        if (item == kList)
            m_list->Draw();
        else
            DrawSeparator(item);
    }

    // --- Keys
    bool FilterKey(uint8_t character, const EventRecord& event) override
    {
        const std::string* const command = m_list->Chosen();
        if (character == kReturnCharacter || character == kEnterCharacter || character == kEscapeCharacter || !command)
            return false;
        if (event.what == keyDown)
            TakeKey(shortcut_to_give(event), *command);
        return true;
    }

    void TakeKey(ShortcutCode code, const std::string& command)
    {
        constexpr int16_t reserved = 41, taken = 1;
        const std::string name = w_to_utf8(shortcut_display_string(code));
        if (name.empty())
            return;
        if (is_reserved_shortcut(code)) {
            ForgetWaitingKey();
            ShowMessage(with_texts(indexed_text(texts, reserved), {name}));
            return;
        }
        const CommandItem* const item = find_command_item(command);
        m_waiting = KeyChange{command, code, item ? get_item_shortcut(*item) : 0, {}};
        if (m_waiting->before != code && get_shortcut_command(code) != command)
            m_waiting->loser = get_shortcut_command(code);
        if (m_waiting->loser.empty()) {
            Give();
            return;
        }
        const std::string loser = w_to_utf8(lookup_menu_label(m_waiting->loser));
        m_list->ShowWaitingKey(name);
        ShowMessage(with_texts(indexed_text(texts, taken), {name, loser, loser}));
        EnableControl(kGive, true);
        EnableControl(kGiveAndGo, m_categories.Find(m_waiting->loser).has_value());
    }

    void Give()
    {
        if (!m_waiting)
            return;
        m_waiting->Do();
        m_done = m_waiting;
        ForgetWaitingKey();
        EnableControl(kUndo, true);
        EnableControl(kRevert, true);
    }

    void GiveAndGo()
    {
        const auto loser = m_waiting ? m_categories.Find(m_waiting->loser) : std::nullopt;
        Give();
        if (!loser)
            return;
        if (loser->category != shown_category()) {
            ShowCategory(loser->category);
            m_category = int16_t(loser->category);
            m_category_choice->Refresh();
        }
        m_list->Reveal(loser->id);
    }

    void ForgetWaitingKey()
    {
        m_waiting.reset();
        m_list->ShowWaitingKey({});
        ShowMessage({});
        EnableControl(kGive, false);
        EnableControl(kGiveAndGo, false);
    }

    void Undo()
    {
        if (m_done)
            m_done->Undo();
        ForgetChange();
    }

    void ForgetChange()
    {
        m_done.reset();
        EnableControl(kUndo, false);
        ForgetWaitingKey();
    }

    // --- Sets
    void ShowSets(size_t chosen)
    {
        clear_menu(m_set_names);
        for (const KeySet& set : m_sets)
            insert_menu_item_text(m_set_names, utf8_to_w(set.name), int16_t(CountMenuItems(m_set_names) + 1));
        m_set = int16_t(chosen + 1);
        m_set_choice->Refresh();
        EnableControl(kDelete, m_set > 1);
    }

    const KeySet* Set(int16_t position) const
    {
        return position >= 1 && size_t(position) <= m_sets.size() ? &m_sets[size_t(position - 1)] : nullptr;
    }

    void SaveSet(int16_t position) const
    {
        if (const KeySet* const set = Set(position))
            save_key_set(set->id);
    }

    void LoadSet()
    {
        if (const KeySet* const set = Set(m_set))
            load_key_set(set->id);
        EnableControl(kRevert, false);
        ForgetChange();
    }

    void AddSet(const std::optional<KeySet>& set)
    {
        if (!set)
            return;
        m_sets.push_back(*set);
        ShowSets(m_sets.size() - 1);
        EnableControl(kRevert, false);
        ForgetWaitingKey();
    }

    // The first set always stays.
    void DeleteSet()
    {
        if (m_set <= 1 || !Set(m_set))
            return;
        delete_key_set(Set(m_set)->id);
        m_sets.erase(m_sets.begin() + (m_set - 1));
        ShowSets(0);
        LoadSet();
    }

    void Revert()
    {
        constexpr int16_t question = 229;
        if (caution_alert(question) == first_button)
            LoadSet();
    }

    void LoadFactoryKeys()
    {
        constexpr int16_t question = 230;
        if (caution_alert(question) != first_button)
            return;
        load_factory_key_set();
        ForgetChange();
        EnableControl(kRevert, true);
    }

    // --- The rest
    void ShowCategory(ShortcutCategory category)
    {
        ForgetWaitingKey();
        shown_category() = category;
        m_list->Show(m_categories.Tree(category));
        TellHowTo();
    }

    void TellHowTo()
    {
        constexpr int16_t how_to = 46;
        if (!m_list->Chosen())
            ShowMessage(indexed_text(texts, how_to));
    }

    void ShowMessage(const std::string& message) { SetItemText(kMessage, PascalName(message).text); }

    Request PageItemHit(int16_t item, const EventRecord& event) override
    {
        const int16_t set_before = m_set;
        switch (item) {
        case kList: {
            Point place = event.where;
            GlobalToLocal(&place);
            ForgetWaitingKey();
            m_list->Click(place, event.modifiers);
            TellHowTo();
            break;
        }
        case kCategory:
            if (m_category_choice->TrackClick())
                ShowCategory(ShortcutCategory(m_category));
            break;
        case kKeySet:
            if (m_set_choice->TrackClick()) {
                SaveSet(set_before);
                LoadSet();
                EnableControl(kDelete, m_set > 1);
            }
            break;
        case kGive:
            Give();
            break;
        case kGiveAndGo:
            GiveAndGo();
            break;
        case kUndo:
            Undo();
            break;
        case kRevert:
            Revert();
            break;
        case kFactory:
            LoadFactoryKeys();
            break;
        case kImport:
            if (const auto set = import_key_set()) {
                AddSet(set);
                ForgetChange();
            }
            break;
        case kSaveAs:
            AddSet(save_key_set_as());
            break;
        case kExport:
            export_key_set();
            break;
        case kListing:
            write_shortcut_listing(m_categories);
            break;
        case kDelete:
            DeleteSet();
            break;
        default:
            break;
        }
        return Request::GoOn;
    }

    bool Accept() override
    {
        if (const KeySet* const set = Set(m_set)) {
            save_current_key_set_choice(set->id);
            save_key_set(set->id);
        }
        return true;
    }

    void Cancel() override
    {
        ShortcutKeyTable* const table = get_command_item_tables().Current();
        if (!load_current_key_set() && table)
            *table = m_table_before;
    }

    const ShortcutCategories m_categories;
    std::vector<KeySet> m_sets;
    const ShortcutKeyTable m_table_before;
    int16_t m_category;
    int16_t m_set = 1;
    const MenuHandle m_set_names;
    std::unique_ptr<ShortcutList> m_list;
    std::unique_ptr<PopupControl> m_category_choice;
    std::unique_ptr<PopupControl> m_set_choice;
    std::optional<KeyChange> m_waiting; // for the user to agree that another command loses the key
    std::optional<KeyChange> m_done;    // the last
};

} // namespace

int16_t KeyboardShortcutsDialog()
{
    return ShortcutEditor().RunPage();
}

bool is_reserved_shortcut(ShortcutCode code)
{
    // F10, Shift+F10, Ctrl+Tab, Ctrl+Shift+Tab, Ctrl+F4, Ctrl+F6, Ctrl+Shift+F6
    constexpr ShortcutCode reserved[] = {0x6D10,     0x200'6D10, 0x100'3009, 0x300'3009,
                                         0x100'7610, 0x100'6110, 0x300'6110};
    return (code & shortcut_alt && !(code & shortcut_cmd)) || std::ranges::find(reserved, code) != std::end(reserved);
}
