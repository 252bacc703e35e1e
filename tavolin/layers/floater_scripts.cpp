#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/layers/layer_flattening.h"
#include "tavolin/layers/layer_removal.h"
#include "tavolin/scripts/number_commands.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/scripts/settings_commands.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_steps.h"

#include "riplib/picture_database.h"

#include <vector>

// Commands on layers that only scripts have.

namespace
{

constexpr uint16_t on_a_layer = ScriptNeeds::Picture | ScriptNeeds::CurrentLayer;

// --- Deleting the selected layers

constexpr BareScriptCommand delete_record = {"delete_floating_selection", 33, on_a_layer};

bool delete_command(const ScriptCall& call)
{
    return run_bare_script_command(call, delete_record, delete_command, [] {
        {
            const ScriptRecordingPause one_record;
            delete_selected_layers(*current_document());
        }
        record_script_opcode(delete_record.opcode);
    });
}

// --- Laying the current layer onto the document's own pixels; it stays where it is

constexpr SettingsCommand drop_record = {"drop_floating_selection", 34, on_a_layer};

// Whatever the layer's transparency; what is selected stays selected.
void copy_colours(const layer& from, canvas& document, const Rect& area)
{
    dry_within_step(document);
    std::vector<uint32_t> row(size_t(rect_width(area)));
    for (int v = area.top; v < area.bottom; ++v) {
        from.pixels->pb_get_extended(v - from.origin_v, area.left - from.origin_h, int(row.size()), row.data());
        document.pixels->pb_put_nomask(v, area.left, int(row.size()), row.data());
    }
}

void lay_current_layer_onto_canvas(canvas& document, bool masked)
{
    cruiser& current = *document.current_layer;
    const layer* const painted = as_blended_layer(&current);
    const Rect area = common_rect(current.bounds, document.Whole());
    if (is_empty_rect(area) || (!masked && !painted))
        return;
    DocumentChange change(document);
    prepare_undo_rect(&document, area, drop_record.opcode);
    if (masked)
        flatten_into(document, current, document);
    else
        copy_colours(*painted, document, area);
    change.Redraw(area);
    change.Finish();
}

bool drop_command(const ScriptCall& call)
{
    int16_t masked = 0;
    const std::vector<ScriptSetting> settings = {word_setting("masked", masked)};
    return run_settings_command(call, drop_record, drop_command, settings, [&] {
        lay_current_layer_onto_canvas(*current_document(), masked != 0);
        record_settings(drop_record, settings);
    });
}

// --- Of older scripts: layers fit their content by themselves, and have no outlines of their own

constexpr BareScriptCommand trim_record = {"trim", 134, on_a_layer};
constexpr BareScriptCommand restore_record = {"floating_restore_frisket", 101, on_a_layer};
constexpr ScriptNumberField feather_fields[] = {{"", ScriptNumber::Value, 0, 50}};
constexpr NumberScriptCommand feather_record = {"floating_feather", 97, on_a_layer, feather_fields};

bool trim_command(const ScriptCall& call)
{
    return run_bare_script_command(call, trim_record, trim_command, [] {});
}

bool restore_command(const ScriptCall& call)
{
    return run_bare_script_command(call, restore_record, restore_command, [] {});
}

bool feather_command(const ScriptCall& call)
{
    return run_number_script_command(call, feather_record, feather_command, [](ScriptNumbers) {});
}

const ScriptCommands commands = {delete_command, drop_command, trim_command, restore_command, feather_command};

} // namespace
