#include "tavolin/materials/pattern_script.h"

#include "platform/toolbox/fixed.h"
#include "platform/toolbox/text.h"
#include "tavolin/document/picture.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/materials/current_pattern.h"
#include "tavolin/materials/item_bodies.h"
#include "tavolin/materials/library_item_script.h"
#include "tavolin/materials/material_libraries.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/scripts/settings_commands.h"
#include "tavolin/upcalls/library_kinds.h"

#include <algorithm>

namespace
{

constexpr LibraryItemCommand changing = {"pattern_change", 163};

// A movie that is made again keeps the document that it clones from.
bool keeps_clone_source(const ScriptCall& call)
{
    const picture* const source = clone_points().clone_source;
    return call.node && call.node->mode == PlaybackMode::MovieFrames && source && source->is_canvas;
}

bool change_command(const ScriptCall& call)
{
    return run_library_item_command(call, changing, change_command, [&call](const LibraryItemNames& names) {
        const LibraryItemPlace item =
            find_scripted_item(MaterialKind::Patterns, names.library, names.item, current_pattern_place());
        const picture* const source = clone_points().clone_source;
        const bool in_use = item == current_pattern_place() && source && !source->is_canvas;
        if (!in_use && !select_pattern_entry(item, keeps_clone_source(call)))
            return confirm_missing_library_item(LibraryKind::Patterns, names.item);
        if (call.node && call.node->mapping.active)
            set_pattern_scale(call.node->mapping.scale_h);
        return true;
    });
}

constexpr BareScriptCommand checking_out = {"check_out_pattern", 302};

bool check_out_command(const ScriptCall& call)
{
    return run_bare_script_command(call, checking_out, check_out_command, check_out_pattern_document);
}

constexpr SettingsCommand options = {"pattern_options", 253, ScriptNeeds::Nothing};

std::vector<ScriptSetting> settings_of(int16_t& type, Fixed& offset)
{
    return {short_setting("pattern_type", type, {0, 2}), fixed_setting("offset", offset, {0, 1}, "%5.3f")};
}

void record_tiles(PatternTiles tiles)
{
    auto type = int16_t(int16_t(tiles.type) - 1);
    record_settings(options, settings_of(type, tiles.offset));
}

bool options_command(const ScriptCall& call)
{
    int16_t type = 0;
    Fixed offset = 0;
    return run_settings_command(call, options, options_command, settings_of(type, offset), [&] {
        const auto kind = WrapKind(std::clamp<int>(type, 0, 2) + 1);
        {
            const ScriptRecordingPause pause; // of the offset that it had
            set_pattern_type(kind);
        }
        if (kind != WrapKind::Plain)
            set_pattern_offset(offset);
        record_pattern_options();
    });
}

constexpr MaterialScaleCommand scaling = {"pattern_scale_slider", 76};

bool scale_command(const ScriptCall& call)
{
    return run_material_scale_command(call, scaling, scale_command, [](Fixed scale) {
        set_pattern_scale(scale);
        record_pattern_scale();
    });
}

constexpr LibraryItemCommand carrying = {"pattern_body", 167};

bool body_command(const ScriptCall& call)
{
    return run_library_body_command(call, carrying, body_command,
                                    [](const LibraryItemNames& names, const ItemBody& body) {
                                        return take_brought_pattern(changing, names, body);
                                    });
}

const ScriptCommands commands = {change_command, body_command, check_out_command, options_command, scale_command};

} // namespace

void record_pattern_change()
{
    const LibraryItemNames names = {library_in_scripts(MaterialKind::Patterns, current_pattern_place()),
                                    get_current_pattern_name()};
    carry_library_item(carrying, names, [] { return carried_pattern(current_pattern_place()); });
    record_library_item(changing, names);
}

void record_whole_pattern()
{
    const PatternTiles tiles = get_pattern_tiles();
    record_pattern_change();
    record_pattern_scale();
    record_tiles(tiles);
}

void record_pattern_check_out()
{
    record_script_opcode(checking_out.opcode);
}

void record_pattern_scale()
{
    record_control_long(scaling.control, get_pattern_scale());
}

void record_pattern_options()
{
    if (tiled_picture())
        record_tiles({current_pattern_type(), get_pattern_offset_fraction()});
}
