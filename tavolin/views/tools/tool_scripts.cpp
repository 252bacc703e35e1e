#include "tavolin/views/tools/tool_scripts.h"

#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/scripts/settings_commands.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/views/tools/tool_holder.h"
#include "tavolin/views/tools/tool_table.h"

#include <utility>

// Choosing tools in scripts.

namespace
{

constexpr uint16_t new_tool_opcode = 42;
constexpr uint16_t sub_tool_opcode = 237;

ToolKind& waiting_tool()
{
    static ToolKind kind = ToolKind::None;
    return kind;
}

const PlaybackWatcher watcher([](PlaybackMode) { waiting_tool() = ToolKind::None; }, [](bool) {});

// They end what is selected, make paths of it or begin to transform it.
bool changes_picture_at_once(ToolKind kind)
{
    return kind == ToolKind::Transform || kind == ToolKind::MagicWand || kind == ToolKind::Crop ||
           kind == ToolKind::PathAdjuster;
}

// After a pause a tool goes on with what it has begun.
bool begins_anew(const ScriptPlaybackNode& node)
{
    return node.mode != PlaybackMode::Hand || Tools::current_tool().UsesOwnVariant();
}

// Scripts before version 7 did not know the perspective grid.
void play_new_tool(int16_t recorded, const ScriptPlaybackNode* node)
{
    constexpr int16_t first_moved_kind = 25;
    const bool older = node && node->script_version <= 6;
    const int kind = recorded + (older && recorded >= first_moved_kind ? 1 : 0);
    if (!is_tool_kind(kind))
        return;
    const bool waits =
        node && node->missing_picture && !node->works_in_front && changes_picture_at_once(ToolKind(kind));
    waiting_tool() = waits ? ToolKind(kind) : ToolKind::None;
    if (waits)
        return new_tool(ToolKind::Brush); // what the one before has begun ends
    if (node && node->is_recording && ToolKind(kind) == current_tool_kind() && begins_anew(*node))
        new_tool(ToolKind::Brush); // with another brush than the painter's
    new_tool(ToolKind(kind));
}

bool new_tool_command(const ScriptCall& call)
{
    int16_t kind = 0;
    return run_settings_command(call, {"new_tool", new_tool_opcode, ScriptNeeds::Nothing}, new_tool_command,
                                {short_setting("", kind, {0, last_tool_kind})},
                                [&] { play_new_tool(kind, call.node); });
}

int sub_tool_count(int16_t kind)
{
    const Tools::ToolRow* const row = Tools::find_tool_row(ToolKind(kind));
    return row ? row->sub_tools : 1;
}

// The group is that of the tool which is current when the script is played.
bool sub_tool_command(const ScriptCall& call)
{
    int16_t kind = 0, index = 0;
    const auto read = [&] { return session_get_short(*call.session, kind) && session_get_short(*call.session, index); };
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("sub_tool", sub_tool_command);
        register_script_opcode(sub_tool_opcode, sub_tool_command, ScriptNeeds::Nothing);
        return true;
    case ScriptMode::ParseText:
        if (!call.text->ReadShort("tool", kind, 0, last_tool_kind) ||
            !call.text->ReadShort("subindex", index, 0, int16_t(sub_tool_count(kind) - 1)) || !call.text->ExpectEnd())
            return false;
        session_put_header(*call.session, {sub_tool_opcode, 0, 12});
        session_put_short(*call.session, kind);
        session_put_short(*call.session, index);
        return true;
    case ScriptMode::PrintText:
        return read() &&
               script_print_line("sub_tool tool " + std::to_string(kind) + " subindex " + std::to_string(index));
    case ScriptMode::PlayBack:
        if (!read())
            return false;
        choose_sub_tool(index);
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

const ScriptCommands commands = {new_tool_command, sub_tool_command};

} // namespace

void take_waiting_tool()
{
    if (const ToolKind kind = std::exchange(waiting_tool(), ToolKind::None); kind != ToolKind::None)
        new_tool(kind);
}
