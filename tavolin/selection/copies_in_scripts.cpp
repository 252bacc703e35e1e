#include "tavolin/selection/copies_in_scripts.h"

#include "tavolin/colour/document_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/rects.h"
#include "tavolin/scripts/carried_files.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_storage.h"
#include "tavolin/selection/clipboard.h"
#include "tavolin/upcalls/carried_objects.h"

#include <optional>

namespace
{

constexpr char copied_here[] = "copy", brought_copy[] = "brought copy"; // by its serial

std::string packed_copy(const clipboard_contents& copied)
{
    const OwnedCruiser<canvas> settings = settings_for_packing();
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
    copied.source_area = {};
    frisket_list_copy(copied.paths, found.settings->friskets);
    return true;
}

// From here on this is what was copied; or only if what the script has copied itself was missing.
constexpr BroughtCommand copy_record = {"copied_before", 253, "if_missing"};

bool copy_command(const ScriptCall& call)
{
    return run_brought_command(call, copy_record, copy_command, [&](const std::string& name, bool if_missing) {
        if (!if_missing || call.node->copy_is_missing)
            call.node->copy_is_missing = !unpack_copy(name);
        return true;
    });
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
        std::string name = packed ? name_of_bytes(brought_as::copy, *packed) : std::string();
        if (!packed || !carry_bytes(session, name, *packed))
            name.clear(); // it is missing then, and nothing else may take its place
        session.storage->carried_items[brought_copy] = copied.serial;
        put_brought(session, copy_record, name, has(session, copied_here, copied));
    });
}
