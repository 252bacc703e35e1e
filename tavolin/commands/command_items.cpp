#include "tavolin/commands/command_items.h"

#include "nxcore/strings/letter_case.h"
#include "nxcore/strings/wide_string.h"
#include "platform/settings/registry.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/text.h"
#include "platform/windows/command_key.h"
#include "tavolin/base/content/resource_folders.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/texts/xml_tree.h"
#include "tavolin/commands/key_sets.h"

#include <algorithm>
#include <optional>

namespace
{

constexpr size_t longest_key = 36;
constexpr size_t longest_key_name = 21;
constexpr int16_t key_names = 400; // string list

struct SpecialKey {
    const char* name;
    uint16_t code;     // key code, character
    int16_t menu_text; // of the string list
};
constexpr SpecialKey special_keys[] = {
    {"VK_F1", 0x7A10, 160},     {"VK_F2", 0x7810, 161},      {"VK_F3", 0x6310, 162},
    {"VK_F4", 0x7610, 163},     {"VK_F5", 0x6010, 164},      {"VK_F6", 0x6110, 165},
    {"VK_F7", 0x6210, 166},     {"VK_F8", 0x6410, 167},      {"VK_F9", 0x6510, 168},
    {"VK_F10", 0x6D10, 169},    {"VK_F11", 0x6710, 170},     {"VK_F12", 0x6F10, 171},
    {nullptr, 0x6910, 172},     {"VK_TAB", 0x3009, 173},     {"VK_BACKSPACE", 0x3308, 174},
    {"VK_DELETE", 0x757F, 175}, {"VK_INSERT", 0x7205, 176},  {"VK_HOME", 0x7301, 179},
    {"VK_END", 0x7704, 180},    {"VK_PAGEUP", 0x740B, 181},  {"VK_PAGEDOWN", 0x790C, 182},
    {"VK_UP", 0x7E1E, 183},     {"VK_DOWN", 0x7D1F, 184},    {"VK_LEFT", 0x7B1C, 185},
    {"VK_RIGHT", 0x7C1D, 186},  {"VK_NUMLOCK", 0x4710, 187}, {"VK_SPACE", 0x3120, 188},
};

ShortcutCode code_of_key_text(const std::string& text)
{
    if (text.size() < 2)
        return text.empty() ? 0 : uint8_t(text[0]);
    for (const SpecialKey& key : special_keys)
        if (key.name && text == key.name)
            return key.code;
    return 0;
}

// The machine's settings may leave items out of the menus: a number above 0, or a text such as an address, lets them
// in.
bool is_switched_on(const std::string& setting)
{
    const auto key = SettingsKey::Open(HKEY_LOCAL_MACHINE, L"SOFTWARE\\Mivex\\Tavolin\\1.0");
    const std::wstring name = utf8_to_w(setting);
    return key && (key->ReadNumber(name).value_or(0) > 0 || !key->ReadText(name).value_or(std::wstring()).empty());
}

// All items ever read: menus keep pointers to them when the files are read again.
std::list<std::list<CommandItem>>& generations_of_items()
{
    static std::list<std::list<CommandItem>> generations(1);
    return generations;
}

// Follows the elements of any of the three files.
class TableReader
{
public:
    explicit TableReader(CommandItemTables& tables) : m_tables(tables) {}

    bool Read(const std::wstring& path)
    {
        XmlHandlers handlers;
        handlers.elementStart = [this](const std::string& name, const XmlAttributes& values) { Start(name, values); };
        handlers.elementEnd = [this](const std::string& name) { End(name); };
        handlers.characters = [this](const std::string& text) {
            if (m_in_key)
                m_key_text += text;
        };
        return XmlTreeReader::ParseFile(path, XmlEncoding::Utf8, handlers);
    }

private:
    static std::string Value(const XmlAttributes& values, const char* name)
    {
        const auto found = values.find(name);
        return found == values.end() ? std::string() : found->second;
    }
    static bool IsTrue(const XmlAttributes& values, const char* name, bool otherwise = false)
    {
        return values.contains(name) ? Value(values, name) == "true" : otherwise;
    }

    void Start(const std::string& name, const XmlAttributes& values)
    {
        if (name == "table" && values.contains("tableID")) {
            m_tables.NewTable(Value(values, "tableID"));
        } else if (name == "itemData") {
            generations_of_items().back().push_back({Value(values, "guid"), Value(values, "flyoutBarRef")});
        } else if (name == "commandBarData") {
            m_tables.commandBars.push_back({Value(values, "guid"), {}, {}, {}, {}});
            m_in_bar = true;
        } else if (name == "item") {
            AddItem(values);
        } else if (name == "keySequence") {
            m_command = Value(values, "itemRef");
            m_code = 0;
        } else if (name == "key") {
            m_modifiers = (IsTrue(values, "cmd") ? shortcut_cmd : 0) | (IsTrue(values, "shift") ? shortcut_shift : 0) |
                          (IsTrue(values, "alt") ? shortcut_alt : 0) | (IsTrue(values, "ctrl") ? shortcut_ctrl : 0);
            m_key_text.clear();
            m_in_key = true;
        }
    }

    void End(const std::string& name)
    {
        if (name == "commandBarData") {
            m_in_bar = false;
        } else if (name == "key") {
            m_in_key = false;
            m_code = m_key_text.size() > longest_key_name ? 0 : code_of_key_text(m_key_text) | m_modifiers;
        } else if (name == "keySequence" && m_code && m_command.size() <= longest_key) {
            if (ShortcutKeyTable* table = m_tables.Current())
                table->emplace(m_code, m_command);
        }
    }

    void AddItem(const XmlAttributes& values)
    {
        const std::string key = Value(values, "guidRef");
        const bool wanted = (!values.contains("os") || Value(values, "os") == "win") &&
                            (!values.contains("enable-key") || is_switched_on(Value(values, "enable-key")));
        if (!m_in_bar || !wanted || key.size() > longest_key)
            return;
        CommandBar& bar = m_tables.commandBars.back();
        bar.items.push_back(key);
        if (!IsTrue(values, "customizable", true))
            bar.fixedItems.insert(key);
        if (IsTrue(values, "readonly"))
            bar.readonlyItems.insert(key);
        if (IsTrue(values, "indent"))
            bar.indentedItems.insert(key);
    }

    CommandItemTables& m_tables;
    bool m_in_bar = false;
    bool m_in_key = false;
    std::string m_command;
    std::string m_key_text;
    ShortcutCode m_modifiers = 0;
    ShortcutCode m_code = 0;
};

bool load_command_table_file(CommandItemTables& tables, const wchar_t* name)
{
    TNxStringUTF8 path;
    return find_resource_folder(name, path) && read_command_tables(tables, path);
}

} // namespace

ShortcutCode shortcut_of_key(const EventRecord& event)
{
    const char meant = command_key_of(event).character;
    ShortcutCode code = meant ? uint8_t(meant) : event.message & 0xFF;
    if (code >= 'A' && code <= 'Z')
        code += 'a' - 'A';
    if (code < 0x21 || code > 0x7E)
        code |= event.message & 0xFF00;
    return code | ShortcutCode(event.modifiers & (cmdKey | shiftKey | optionKey | controlKey)) << 16;
}

void CommandItemTables::NewTable(const std::string& name)
{
    m_current = &tables[name];
    m_current->clear();
}

bool CommandItemTables::SelectShortcutTable(const std::string& name)
{
    const auto found = tables.find(name);
    m_current = found == tables.end() ? nullptr : &found->second;
    return m_current;
}

void CommandItemTables::DeleteAllTables()
{
    m_current = nullptr;
    tables.clear();
}

const CommandBar* CommandItemTables::FindBar(const std::string& guid) const
{
    const auto found = std::ranges::find(commandBars, guid, &CommandBar::guid);
    return found == commandBars.end() ? nullptr : &*found;
}

CommandItemTables& get_command_item_tables()
{
    static CommandItemTables tables;
    return tables;
}

bool read_command_tables(CommandItemTables& tables, const std::wstring& path)
{
    return TableReader(tables).Read(path);
}

bool ReloadCommandTables()
{
    CommandItemTables& tables = get_command_item_tables();
    tables.DeleteAllTables();
    tables.commandBars.clear();
    generations_of_items().emplace_back();
    const bool items = load_command_table_file(tables, L"ItemData.xml");
    const bool bars = load_command_table_file(tables, L"CommandBars.xml");
    if (!load_command_table_file(tables, L"ShortcutKeyTable.xml") || !items || !bars)
        return false;
    start_key_sets();
    return true;
}

const CommandItem* find_command_item(const std::string& key)
{
    const std::list<CommandItem>& items = generations_of_items().back();
    const auto found = std::ranges::find(items, key, &CommandItem::guid);
    return found == items.end() ? nullptr : &*found;
}

void add_shortcut(ShortcutCode code, const std::string& key)
{
    if (ShortcutKeyTable* table = get_command_item_tables().Current())
        table->emplace(code, key);
}

void set_shortcut(ShortcutCode code, const std::string& key)
{
    if (ShortcutKeyTable* table = get_command_item_tables().Current())
        (*table)[code] = key;
}

int remove_shortcut(ShortcutCode code)
{
    ShortcutKeyTable* table = get_command_item_tables().Current();
    return table ? int(table->erase(code)) : 0;
}

std::string get_shortcut_command(ShortcutCode code)
{
    const ShortcutKeyTable* table = get_command_item_tables().Current();
    if (!table)
        return {};
    const auto found = table->find(code);
    return found == table->end() ? std::string() : found->second;
}

ShortcutCode get_item_shortcut(const CommandItem& item)
{
    if (const ShortcutKeyTable* table = get_command_item_tables().Current())
        for (const auto& [code, command] : *table)
            if (command == item.guid)
                return code;
    return 0;
}

std::wstring get_shortcut_key_name(ShortcutCode code)
{
    if (!(code & 0xFF00))
        return code & 0xFF ? std::wstring(1, upper_letter(wchar_t(mac_roman_character(uint8_t(code)))))
                           : std::wstring();
    std::wstring name;
    for (const SpecialKey& key : special_keys)
        if (key.code == (code & 0xFFFF))
            get_ind_string_w(name, key_names, key.menu_text);
    return name;
}
