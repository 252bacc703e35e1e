#include "tavolin/materials/nozzle_script.h"

#include "platform/toolbox/text.h"
#include "tavolin/materials/item_bodies.h"
#include "tavolin/materials/library_item_script.h"
#include "tavolin/materials/material_libraries.h"
#include "tavolin/materials/nozzle.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/upcalls/library_kinds.h"

namespace
{

constexpr LibraryItemCommand changing = {"nozzle_change", 162};

bool change_command(const ScriptCall& call)
{
    return run_library_item_command(call, changing, change_command, [&call](const LibraryItemNames& names) {
        const LibraryItemPlace item =
            find_scripted_item(MaterialKind::Nozzles, names.library, names.item, current_nozzle_place());
        if (item.library && item == current_nozzle_place())
            record_nozzle_change();
        else if (!select_nozzle_entry(item))
            return confirm_missing_library_item(LibraryKind::Nozzles, names.item);
        if (call.node && call.node->mapping.active)
            set_nozzle_scale(call.node->mapping.scale_h);
        return true;
    });
}

constexpr LibraryItemCommand carrying = {"nozzle_body", 169};

bool body_command(const ScriptCall& call)
{
    return run_library_body_command(
        call, carrying, body_command,
        [](const LibraryItemNames& names, const ItemBody& body) { return take_brought_nozzle(changing, names, body); });
}

constexpr BareScriptCommand checking_out = {"check_out_nozzle", 301};

bool check_out_command(const ScriptCall& call)
{
    return run_bare_script_command(call, checking_out, check_out_command, [] { check_out_nozzle(); });
}

constexpr MaterialScaleCommand scaling = {"nozzle_scale_slider", 75};

bool scale_command(const ScriptCall& call)
{
    return run_material_scale_command(call, scaling, scale_command, [](Fixed scale) {
        set_nozzle_scale(scale);
        record_nozzle_scale();
    });
}

const ScriptCommands commands = {change_command, body_command, check_out_command, scale_command};

} // namespace

void record_nozzle_change()
{
    restart_nozzle();
    if (const ItemBody body = unlisted_nozzle(); !body.empty())
        record_unlisted_item(carrying, changing, {own_library_in_scripts, name_of_unlisted_item("Nozzle", body)}, body);
    if (get_current_nozzle_name().empty())
        return;
    const LibraryItemNames names = {library_in_scripts(MaterialKind::Nozzles, current_nozzle_place()),
                                    get_current_nozzle_name()};
    carry_library_item(carrying, names, [] { return carried_nozzle(current_nozzle_place()); });
    record_library_item(changing, names);
}

void record_nozzle_scale()
{
    if (current_nozzle_picture())
        record_control_long(scaling.control, get_nozzle_scale());
}

void record_nozzle_check_out()
{
    record_script_opcode(checking_out.opcode);
}
