#include "tavolin/materials/weave_library.h"

#include "tavolin/base/dialogs/name_entry.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/materials/carried_items.h"
#include "tavolin/materials/library_item_script.h"
#include "tavolin/materials/resource_library.h"
#include "tavolin/upcalls/interface_state.h"

#include <algorithm>

namespace
{

struct Weaves {
    ResourceLibrary library{LibraryKind::Weaves, ContentName::WeaveLibrary, "UserLibraries/weave_file"};
    std::string name; // of the current weave
    std::optional<Cloth> cloth;
};

Weaves& weaves()
{
    static Weaves all;
    return all;
}

bool select_first_weave()
{
    const std::vector<std::string> names = weave_names();
    return !names.empty() && select_weave(names.front());
}

constexpr LibraryItemCommand weaving = {"weaving", 108};

bool weaving_command(const ScriptCall& call)
{
    return run_library_item_command(call, weaving, weaving_command, [](const LibraryItemNames& names) {
        weaves().library.OpenNamed(names.library); // if it is there; the present one may have the item, too
        return select_weave(names.item) || confirm_missing_library_item(LibraryKind::Weaves, names.item);
    });
}

// The record of a weave that the library may lack.
constexpr LibraryItemCommand carrying = {"weaving_body", 168};

ItemBody body_of(const std::optional<WeavingDraft>& draft)
{
    return draft ? write_weaving_draft(*draft) : ItemBody();
}

ItemBody body_in_library(const std::string& name)
{
    return body_of(load_weaving_draft(name));
}

ItemBody shipped_body(const std::string& name)
{
    return body_of(read_weaving_draft(weaves().library.ReadShipped(name)));
}

bool body_command(const ScriptCall& call)
{
    return run_library_body_command(call, carrying, body_command, [](const LibraryItemNames& names, ItemBody body) {
        weaves().library.OpenNamed(names.library); // where the next command looks for it
        body = body.empty() ? shipped_body(names.item) : body_of(read_weaving_draft(body));
        if (!body.empty())
            take_brought_item({weaving, names, body}, {body_in_library, [&body](const std::string& name) {
                                                           return weaves().library.Write(name, body);
                                                       }});
        return true;
    });
}

std::optional<ItemBody> carried_weave()
{
    const ItemBody body = body_in_library(weaves().name);
    if (body.empty())
        return {};
    return body == shipped_body(weaves().name) ? ItemBody() : body;
}

const ScriptCommands commands = {weaving_command, body_command};

} // namespace

bool open_last_weave_library()
{
    weaves().name.clear();
    weaves().cloth.reset();
    return weaves().library.OpenLast() && select_first_weave();
}

bool run_open_weave_library()
{
    const std::optional<std::wstring> path = open_library_dialog(LibraryKind::Weaves);
    return path && open_weave_library(*path);
}

bool open_weave_library(const std::wstring& path)
{
    if (!weaves().library.Open(path))
        return false;
    weave_renamed(current_weave(), {}); // none of before is there
    return true;
}

std::vector<std::string> weave_names()
{
    return weaves().library.ItemNames();
}

std::optional<WeavingDraft> load_weaving_draft(const std::string& name)
{
    return read_weaving_draft(weaves().library.Read(name));
}

bool select_weave(const std::string& name)
{
    const std::optional<WeavingDraft> draft = load_weaving_draft(name);
    std::optional<Cloth> cloth = draft ? Cloth::Weave(*draft) : std::nullopt;
    if (!cloth)
        return false;
    weaves().name = name;
    weaves().cloth = std::move(cloth);
    record_current_weave();
    set_ui_state(kWeaveLoaded, 1);
    RedrawObjects(objects::fill_selector, false);
    return true;
}

const std::string& current_weave()
{
    return weaves().name;
}

void save_weave_command()
{
    const std::optional<WeavingDraft> draft = load_weaving_draft(current_weave());
    const auto is_taken = [](const std::string& name) { return std::ranges::count(weave_names(), name) > 0; };
    const std::optional<std::string> name =
        draft ? ask_item_name(current_weave(), is_taken, "Replace Weave") : std::nullopt;
    if (name && weaves().library.Write(*name, write_weaving_draft(*draft)))
        select_weave(*name);
}

void record_current_weave()
{
    if (weaves().name.empty())
        return;
    const LibraryItemNames names = {weaves().library.Name(), weaves().name};
    carry_library_item(carrying, names, carried_weave);
    record_library_item(weaving, names);
}

void weave_renamed(const std::string& before, const std::string& now)
{
    if (weaves().name != before)
        return;
    weaves().name = now;
    if (now.empty() && !select_first_weave()) {
        weaves().cloth.reset();
        set_ui_state(kWeaveLoaded, 0);
        RedrawObjects(objects::fill_selector, false);
    }
    if (!now.empty())
        record_current_weave();
}

bool weave_is_loaded()
{
    return weaves().cloth.has_value();
}

void weave_get_run(int row, int column, int count, uint32_t* pixels)
{
    if (weaves().cloth)
        weaves().cloth->GetRun(row, column, count, pixels);
}
