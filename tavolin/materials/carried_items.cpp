#include "tavolin/materials/carried_items.h"

#include "nxcore/strings/characters.h"
#include "tavolin/scripts/carried_files.h"
#include "tavolin/scripts/script_playback.h"

#include <map>

namespace
{

std::string key_of(const std::string& keyword, const std::vector<std::string>& names)
{
    std::string key = keyword;
    for (const std::string& name : names)
        key += '/' + name;
    return key;
}

// By the command that chooses, and the names that scripts tell.
std::map<std::string, std::string>& names_in_library()
{
    static std::map<std::string, std::string> names;
    return names;
}

const PlaybackWatcher watcher([](PlaybackMode) { names_in_library().clear(); }, [](bool) {});

} // namespace

void carry_script_body(const BodyScriptCommand& command, const std::vector<std::string>& names,
                       const std::function<std::optional<ItemBody>()>& read)
{
    std::optional<ItemBody> body;
    bool is_read = false; // only where it is needed
    record_with([&](ScriptSession& session) {
        if (!brings_what_it_uses(session))
            return;
        if (!std::exchange(is_read, true))
            body = read();
        if (body && lacks_bytes(session, key_of(command.keyword, names), mark_of_bytes(*body)))
            session_put_body(session, command, {names, *body});
    });
}

void carry_library_item(const LibraryItemCommand& command, const LibraryItemNames& names,
                        const std::function<std::optional<ItemBody>()>& read)
{
    carry_script_body(body_command_of(command), {names.library, names.item}, read);
}

std::string name_of_unlisted_item(const std::string& like, const ItemBody& body)
{
    constexpr size_t room = 22; // of 31 letters
    return name_of_bytes(std::string(cut_to_bytes(like, room)), body);
}

void record_unlisted_item(const LibraryItemCommand& carrying, const LibraryItemCommand& choosing,
                          const LibraryItemNames& names, const ItemBody& body)
{
    record_with([&](ScriptSession& session) {
        if (is_kept_state(session) || body.size() > size_t(ScriptBody::largest))
            return;
        const BodyScriptCommand command = body_command_of(carrying);
        if (lacks_bytes(session, key_of(command.keyword, {names.library, names.item}), mark_of_bytes(body)))
            session_put_body(session, command, {{names.library, names.item}, body});
        session_put_library_item(session, choosing, names);
    });
}

bool is_same_body(ItemBody a, ItemBody b)
{
    a.resize(a.size() + a.size() % 2);
    b.resize(b.size() + b.size() % 2);
    return a == b;
}

bool take_brought_item(const BroughtItem& item, const LibraryAccess& library)
{
    std::string name = item.names.item;
    ItemBody present = library.read(name);
    if (!present.empty() && !is_same_body(present, item.body)) {
        name = name_of_unlisted_item(name, item.body);
        present = library.read(name);
    }
    if (present.empty() && !library.add(name))
        return false;
    names_in_library()[key_of(item.choosing.keyword, {item.names.library, item.names.item})] = name;
    return true;
}

std::string name_in_library(const LibraryItemCommand& choosing, const LibraryItemNames& names)
{
    const auto other = names_in_library().find(key_of(choosing.keyword, {names.library, names.item}));
    return other == names_in_library().end() ? names.item : other->second;
}
