#include "tavolin/commands/command_table.h"

#include "tavolin/commands/command_row.h"
#include "tavolin/interface/typing_field.h"
#include "tavolin/undo/memory_shortage.h"
#include "tavolin/upcalls/command_scope.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/last_effects.h"

#include <algorithm>
#include <unordered_map>

namespace
{

struct CommandMaps {
    std::unordered_map<std::string_view, const CommandTableRow*> by_key;
    std::unordered_map<int, const CommandTableRow*> by_number;
};

const CommandMaps& command_maps()
{
    static const CommandMaps maps = [] {
        CommandMaps made;
        for (const CommandRows& rows : command_rows())
            for (const CommandTableRow& row : rows) {
                made.by_key.emplace(row.key, &row);
                if (row.number != no_command_number)
                    made.by_number.emplace(row.number, &row);
            }
        return made;
    }();
    return maps;
}

template <class Map, class Key>
const CommandTableRow* find_in(const Map& rows, const Key& key)
{
    const auto found = rows.find(key);
    return found == rows.end() ? nullptr : found->second;
}

} // namespace

CommandState CommandTableRow::State() const
{
    CommandState state;
    state.enabled = std::ranges::all_of(look.needs, &Need::IsMet);
    if (look.check >= 0)
        if (const int16_t answer = query_ui_condition(look.check); answer != 2)
            state.checked = answer != 0;
    if (look.title)
        state.title = look.title();
    if (look.adjust)
        look.adjust(state);
    state.enabled &= look.also_modal || !menu_bar_is_modal();
    return state;
}

const CommandTableRow* find_command(std::string_view key)
{
    return find_in(command_maps().by_key, key);
}

const CommandTableRow* find_command(int number)
{
    return find_in(command_maps().by_number, number);
}

std::string GetCommandKeyById(int number)
{
    const CommandTableRow* row = find_command(number);
    return row ? row->key : std::string();
}

int get_command_id_by_key(std::string_view key)
{
    const CommandTableRow* row = find_command(key);
    return row && row->number != no_command_number ? row->number : 0;
}

bool is_command_key_enabled(const std::string& key)
{
    const CommandTableRow* row = find_command(key);
    return !row || row->State().enabled;
}

bool run_command(const CommandTableRow& row, CommandRequest request)
{
    close_typing_field(true); // what was typed is meant for what is there now
    if (!row.State().enabled)
        return false;
    CommandScope::LetGo();
    const AgreedCommand agreed(row.number == no_command_number ? CommandScope::generic_command : row.number);
    if (!agreed || !run_within_memory([&] { row.action.perform(request); }))
        return false;
    if (row.action.is_effect)
        store_last_effect(row.key);
    return true;
}

bool ExecuteCommandByKey(const std::string& key, CommandRequest request)
{
    const CommandTableRow* const row = find_command(key);
    return row && run_command(*row, std::move(request));
}
