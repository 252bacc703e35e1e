#include "tavolin/selection/copies_in_scripts.h"

#include "tavolin/colour/document_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/rects.h"
#include "tavolin/io/packed_objects.h"
#include "tavolin/scripts/carried_files.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_storage.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/selection/clipboard.h"

#include <optional>
#include <span>
#include <string_view>

namespace
{

constexpr uint16_t copy_control = 253;
constexpr char copied_here[] = "copy", brought_copy[] = "brought copy"; // by its serial

std::string packed_copy(const clipboard_contents& copied)
{
    const owned_cruiser<canvas> settings = settings_for_packing();
    if (!settings)
        return {};
    if (copied.color_settings)
        colours_of(*settings).CopySettingsFrom(*copied.color_settings);
    settings->impasto_map = copied.impasto_map;
    settings->impasto_display = copied.impasto_map != nullptr;
    frisket_list_copy(settings->friskets, copied.paths);
    return pack_object(*settings, *copied.item);
}

bool unpack_copy(const std::string& name)
{
    const std::shared_ptr<const std::string> packed = brought_file(name);
    UnpackedObject found = packed ? unpack_object(*packed) : UnpackedObject();
    if (!found.object)
        return false;
    empty_clipboard();
    clipboard_contents& copied = get_clipboard_contents();
    copied.Take(found.object.release(), found.settings.get());
    copied.source_document = nullptr;
    frisket_list_copy(copied.paths, found.settings->friskets);
    return true;
}

// From here on this is what was copied; or only if what the script has copied itself was missing.
struct CopyRecord {
    int16_t if_missing = 0;
    std::string name = {};
};

void put_copy(ScriptSession& session, const CopyRecord& record)
{
    session_put_header(session, {control_short_opcode, copy_control, 10 + pstring_size(record.name)});
    session_put_short(session, record.if_missing);
    session_put_text(session, record.name);
}

bool get_copy(ScriptSession& session, CopyRecord& record)
{
    return session_get_short(session, record.if_missing) && session_get_text(session, record.name);
}

bool copy_command(const ScriptCall& call)
{
    CopyRecord record;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("copied_before", copy_command);
        register_script_control(copy_control, copy_command, false);
        return true;
    case ScriptMode::ParseText:
        if (!call.text->ReadName(record.name) || !call.text->ReadShort("if_missing", record.if_missing, 0, 1) ||
            !call.text->ExpectEnd())
            return false;
        put_copy(*call.session, record);
        return true;
    case ScriptMode::PrintText:
        return get_copy(*call.session, record) && script_print_line("copied_before " + script_quoted(record.name) +
                                                                    " if_missing " + std::to_string(record.if_missing));
    case ScriptMode::PlayBack:
        if (!get_copy(*call.session, record))
            return false;
        if (!record.if_missing || call.node->copy_is_missing)
            call.node->copy_is_missing = !unpack_copy(record.name);
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

const ScriptCommands commands = {copy_command};

// Packed paint takes at least about that.
int64_t least_size(const clipboard_contents& copied)
{
    const Rect& area = copied.item->bounds;
    return int64_t(rect_width(area)) * rect_height(area) / 4;
}

bool has(const ScriptSession& session, const char* what, const clipboard_contents& copied)
{
    const auto known = session.storage->carried_items.find(what);
    return known != session.storage->carried_items.end() && known->second == copied.serial;
}

// A script that does not begin with all that the painter had in hand is played with whatever is in hand then.
bool knows_copy(const ScriptSession& session, const clipboard_contents& copied, const canvas* document)
{
    if (has(session, brought_copy, copied) || is_kept_state(session))
        return true;
    return has(session, copied_here, copied) ? document && copied.source_document == document
                                             : !session.storage->begins_with_all_in_hand;
}

} // namespace

void record_copy(uint16_t opcode)
{
    record_script_opcode(opcode);
    record_with(
        [](ScriptSession& session) { session.storage->carried_items[copied_here] = get_clipboard_contents().serial; });
}

void carry_copy(const canvas* document)
{
    const clipboard_contents& copied = get_clipboard_contents();
    std::optional<std::string> packed; // only where it is needed
    record_with([&](ScriptSession& session) {
        if (knows_copy(session, copied, document))
            return;
        if (!packed && has_room_for(session, least_size(copied)))
            packed = packed_copy(copied);
        const std::string_view found = packed ? std::string_view(*packed) : std::string_view();
        const std::span bytes(reinterpret_cast<const uint8_t*>(found.data()), found.size());
        std::string name = name_of_bytes("copy", bytes);
        if (carry_bytes(session, name, bytes))
            session.storage->told_pictures.emplace(); // without a name
        else
            name.clear(); // it is missing then, and nothing else may take its place
        session.storage->carried_items[brought_copy] = copied.serial;
        put_copy(session, {has(session, copied_here, copied), name});
    });
}
