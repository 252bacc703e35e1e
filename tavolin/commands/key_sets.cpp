#include "tavolin/commands/key_sets.h"

#include "platform/toolbox/paths.h"
#include "platform/toolbox/replace_file.h"
#include "platform/toolbox/resources.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/base/toolbox/resource_records.h"

#include <algorithm>
#include <cstring>
#include <fstream>

namespace
{

constexpr OSType set_type = 'SCKT';
constexpr OSType choice_type = 'SCKS';
constexpr OSType factory_type = 'SCKD';
constexpr int16_t first_id = 1; // of each type

constexpr size_t key_room = 64;
constexpr size_t entry_size = key_room + sizeof(ShortcutCode);

constexpr size_t longest_line = 511;
constexpr size_t longest_key = 36;
constexpr char line_end = '\r';

bool has_settings()
{
    return main_resource_file() != -1;
}

// An empty table is not written. False: it should have been.
bool write_table(OSType type, int16_t id, const std::string& name)
{
    const ShortcutKeyTable* const table = get_command_item_tables().Current();
    if (!table || table->empty())
        return true;
    return has_settings() &&
           write_resource_bytes(renewed_res_file(main_resource_file()), key_set_record(*table), type, id, name, true);
}

bool load_table(OSType type, int16_t id)
{
    ShortcutKeyTable* const table = get_command_item_tables().Current();
    const auto record = read_resource_bytes(main_resource_file(), type, id);
    if (!table || !record)
        return false;
    *table = read_key_set_record(*record);
    return true;
}

std::string name_of_set(int16_t id)
{
    const std::vector<KeySet> sets = list_key_sets();
    const auto found = std::ranges::find(sets, id, &KeySet::id);
    return found == sets.end() ? std::string() : found->name;
}

// Nothing: the line holds no key.
std::optional<std::pair<ShortcutCode, std::string>> read_line(const std::string& line)
{
    const size_t comma = line.find(',');
    if (comma == 0 || comma == line.npos || comma > longest_key)
        return {};
    const char* const number = line.c_str() + comma + 1;
    char* end = nullptr;
    const long long code = std::strtoll(number, &end, 10);
    if (end == number || code <= 0 || code > INT32_MAX)
        return {};
    return std::pair(ShortcutCode(code), line.substr(0, comma));
}

} // namespace

std::vector<uint8_t> key_set_record(const ShortcutKeyTable& table)
{
    std::vector<uint8_t> record(table.size() * entry_size);
    std::span<uint8_t> entry = record;
    for (const auto& [code, key] : table) {
        std::ranges::copy(key.substr(0, key_room - 1), entry.begin());
        put_native(entry, key_room, code);
        entry = entry.subspan(entry_size);
    }
    return record;
}

ShortcutKeyTable read_key_set_record(std::span<const uint8_t> record)
{
    ShortcutKeyTable table;
    for (; record.size() >= entry_size; record = record.subspan(entry_size)) {
        const auto* const key = reinterpret_cast<const char*>(record.data());
        const size_t length = strnlen(key, key_room);
        if (length > 0 && length < key_room)
            table.emplace(get_native<ShortcutCode>(record, key_room), std::string(key, length));
    }
    return table;
}

std::string key_set_text(const ShortcutKeyTable& table)
{
    std::string text;
    for (const auto& [code, key] : table)
        text += key + ',' + std::to_string(code) + line_end;
    return text;
}

ShortcutKeyTable read_key_set_text(const std::string& text)
{
    ShortcutKeyTable table;
    for (size_t start = 0; start < text.size();) {
        const size_t end = std::min(text.find(line_end, start), text.size());
        if (end - start > longest_line)
            break;
        if (const auto binding = read_line(text.substr(start, end - start)))
            table.insert(*binding);
        start = end + 1;
    }
    return table;
}

std::vector<KeySet> list_key_sets()
{
    std::vector<KeySet> sets;
    if (!has_settings())
        return sets;
    const ResFileScope file(renewed_res_file(main_resource_file()));
    for (int16_t i = 1; sets.size() < most_key_sets; ++i) {
        const Handle record = Get1IndResource(set_type, i);
        if (!record)
            break;
        int16_t id = 0;
        uint8_t name[256] = {0};
        GetResInfo(record, &id, nullptr, name);
        sets.push_back({id, pstring_to_string(name)});
    }
    return sets;
}

std::optional<int16_t> current_key_set()
{
    const auto record = read_resource_bytes(main_resource_file(), choice_type, first_id, sizeof(int16_t));
    return record ? std::optional(get_native<int16_t>(*record, 0)) : std::nullopt;
}

void save_current_key_set_choice(int16_t id)
{
    if (!has_settings())
        return;
    uint8_t record[sizeof id];
    put_native(record, 0, id);
    int16_t place = first_id;
    write_resource_bytes(renewed_res_file(main_resource_file()), record, choice_type, place, "Current Set", true);
}

void save_key_set(int16_t id)
{
    if (!write_table(set_type, id, name_of_set(id)))
        show_alert_message(message_not_saved);
}

bool load_key_set(int16_t id)
{
    return load_table(set_type, id);
}

bool load_current_key_set()
{
    const std::optional<int16_t> id = current_key_set();
    return id && load_key_set(*id);
}

void delete_key_set(int16_t id)
{
    if (!has_settings())
        return;
    const ResFileScope file(renewed_res_file(main_resource_file()));
    if (const Handle record = Get1Resource(set_type, id)) {
        delete_resource(record);
        UpdateResFile(main_resource_file());
    }
}

void start_key_sets()
{
    constexpr int16_t texts = 298, first_name = 42;
    write_table(factory_type, first_id, "Factory");
    if (!read_resource_bytes(main_resource_file(), set_type, first_id))
        write_table(set_type, first_id, indexed_text(texts, first_name));
    load_current_key_set();
}

bool load_factory_key_set()
{
    return load_table(factory_type, first_id);
}

bool export_key_set_file(const std::wstring& path)
{
    const ShortcutKeyTable* const table = get_command_item_tables().Current();
    if (!table || path.empty())
        return false;
    const std::string text = key_set_text(*table);
    FileReplacement file(to_path(path));
    file.Write({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
    return file.Finish();
}

std::optional<KeySet> import_key_set_file(const std::wstring& path, const std::string& name)
{
    ShortcutKeyTable* const table = get_command_item_tables().Current();
    std::ifstream file(to_path(path), std::ios::binary);
    if (!table || name.empty() || !file || !has_settings() || list_key_sets().size() >= most_key_sets)
        return {};
    const ShortcutKeyTable read = read_key_set_text({std::istreambuf_iterator<char>(file), {}});
    if (file.bad())
        return {};
    int16_t id = -1;
    if (!write_resource_bytes(main_resource_file(), key_set_record(read), set_type, id, name, true))
        return {};
    *table = read;
    return KeySet{id, name};
}
