#include "tavolin/layers/brought_layers.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/layers/layer_conversion.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/scripts/carried_files.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/carried_objects.h"
#include "tavolin/upcalls/command_scope.h"

#include <optional>

namespace
{

constexpr BroughtCommand layer_record = {"brought_layer", 251, "new"};
constexpr int16_t create_name = 288, change_name = 284;

void record_layer(cruiser& made, bool is_new)
{
    std::optional<std::string> packed; // only where it is needed
    record_with([&](ScriptSession& session) {
        if (brings_what_it_uses(session)) {
            if (!packed)
                packed = pack_object(made);
            const std::string name = name_of_bytes(brought_as::layer, *packed);
            if (carry_bytes(session, name, *packed))
                return put_brought(session, layer_record, name, is_new);
        }
        const RecordInto only(session);
        is_new ? record_clear_layer(made.bounds) : record_step_of_plugin_layer();
    });
}

void put_new(canvas& document, OwnedCruiser<cruiser> object)
{
    cruiser& made = *object;
    add_new_object(&document, object.release(), uint16_t(create_name), false, [&made] { record_layer(made, true); });
}

void put_changed(canvas& document, OwnedCruiser<cruiser> object)
{
    if (!document.current_layer)
        return;
    cruiser& made = *object;
    DocumentChange change(document);
    prepare_undo_layers(change_name, &document);
    put_in_place_of(document, *document.current_layer, *object.release());
    change.IsDrawn();
    change.Finish();
    record_layer(made, false);
}

bool play_layer(const std::string& name, bool is_new)
{
    canvas* const document = current_document();
    if (!document || leave_out_for_missing_picture())
        return true;
    const AgreedCommand scope;
    const std::shared_ptr<const std::string> packed = brought_file(name);
    UnpackedObject found = packed ? unpack_object(*packed) : UnpackedObject();
    if (!scope || !found.object)
        return false;
    is_new ? put_new(*document, std::move(found.object)) : put_changed(*document, std::move(found.object));
    return true;
}

bool layer_command(const ScriptCall& call)
{
    return run_brought_command(call, layer_record, layer_command, play_layer);
}

const ScriptCommands commands = {layer_command};

} // namespace

void record_brought_layer(cruiser& made)
{
    record_layer(made, true);
}

void record_changed_layer(cruiser& made)
{
    record_layer(made, false);
}
