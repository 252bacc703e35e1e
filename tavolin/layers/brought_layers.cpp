#include "tavolin/layers/brought_layers.h"

#include "tavolin/document/canvas.h"
#include "tavolin/io/packed_objects.h"
#include "tavolin/layers/layer_conversion.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/scripts/carried_files.h"
#include "tavolin/scripts/missing_parts.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/command_scope.h"
#include "tavolin/upcalls/interface_state.h"

#include <optional>
#include <span>

namespace
{

constexpr uint16_t layer_control = 251;
constexpr int16_t create_name = 288, change_name = 284;

struct LayerRecord {
    int16_t is_new = 0;
    std::string name = {}; // of what the script has brought
};

void put_layer(ScriptSession& session, const LayerRecord& record)
{
    session_put_header(session, {control_short_opcode, layer_control, 10 + pstring_size(record.name)});
    session_put_short(session, record.is_new);
    session_put_text(session, record.name);
}

void record_layer(cruiser& made, bool is_new)
{
    std::optional<std::string> packed; // only where it is needed
    record_with([&](ScriptSession& session) {
        if (brings_what_it_uses(session) && !packed) {
            const owned_cruiser<canvas> settings = settings_for_packing();
            packed = settings ? pack_object(*settings, made) : std::string();
        }
        const std::string& bytes = packed ? *packed : std::string();
        const std::span stored(reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size());
        const std::string name = name_of_bytes("layer", stored);
        if (brings_what_it_uses(session) && carry_bytes(session, name, stored))
            return put_layer(session, {is_new, name});
        const RecordInto only(session);
        is_new ? record_clear_layer(made.bounds) : record_step_of_plugin_layer();
    });
}

void put_new(canvas& document, owned_cruiser<cruiser> object)
{
    cruiser& made = *object;
    add_new_object(&document, object.release(), uint16_t(create_name), false, [&made] { record_layer(made, true); });
}

void put_changed(canvas& document, owned_cruiser<cruiser> object)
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

bool play_layer(const LayerRecord& record)
{
    canvas* const document = current_document();
    if (!document || leave_out_for_missing_picture())
        return true;
    const AgreedCommand scope;
    const std::shared_ptr<const std::string> packed = brought_file(record.name);
    UnpackedObject found = packed ? unpack_object(*packed) : UnpackedObject();
    if (!scope || !found.object)
        return false;
    record.is_new ? put_new(*document, std::move(found.object)) : put_changed(*document, std::move(found.object));
    return true;
}

bool layer_command(const ScriptCall& call)
{
    LayerRecord record;
    const auto read = [&] {
        return session_get_short(*call.session, record.is_new) && session_get_text(*call.session, record.name);
    };
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("brought_layer", layer_command);
        register_script_control(layer_control, layer_command, false);
        return true;
    case ScriptMode::ParseText:
        if (!call.text->ReadName(record.name) || !call.text->ReadShort("new", record.is_new, 0, 1) ||
            !call.text->ExpectEnd())
            return false;
        put_layer(*call.session, record);
        return true;
    case ScriptMode::PrintText:
        return read() && script_print_line("brought_layer " + script_quoted(record.name) + " new " +
                                           std::to_string(record.is_new));
    case ScriptMode::PlayBack:
        return read() && play_layer(record);
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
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
