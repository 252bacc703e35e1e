#include "tavolin/materials/image_portfolio.h"

#include "platform/toolbox/paths.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/files/file_messages.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/rects.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/layers/wet/impasto.h"
#include "tavolin/materials/item_bodies.h"
#include "tavolin/materials/library_items.h"
#include "tavolin/materials/material_libraries.h"
#include "tavolin/scripts/carried_files.h"
#include "tavolin/scripts/rect_mapping.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/scripts/string_commands.h"
#include "tavolin/upcalls/carried_objects.h"
#include "tavolin/upcalls/command_scope.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/drawn_layers.h"
#include "tavolin/upcalls/library_kinds.h"

#include <optional>

namespace
{

constexpr uint16_t change_opcode = 102, place_opcode = 103;

ScriptRecordHeader place_header(const std::string& name)
{
    return {place_opcode, 0, 12 + pstring_size(name)};
}

std::string portfolio_name()
{
    const std::shared_ptr<AttrLibrary> library = portfolio_library();
    return library ? wide_to_utf8(library->GetFileName()) : std::string();
}

constexpr LibraryItemCommand placing_item = {"portfolio_place", place_opcode}, carrying = {"floater_body", 170};

OwnedCruiser<cruiser> load_item(canvas& document, const std::string& name, Point corner)
{
    const std::shared_ptr<AttrLibrary> library = portfolio_library();
    return OwnedCruiser<cruiser>(library ? load_library_item_into(document, *library, name, corner) : nullptr);
}

// Groups have no such body, and are brought as they are placed.
std::string name_of_group(const std::string& name, Point corner)
{
    return brought_as::group + name + ' ' + std::to_string(corner.h) + ' ' + std::to_string(corner.v);
}

void carry_group(cruiser& group, const std::string& name, Point corner)
{
    std::optional<std::string> packed; // only where it is needed
    record_with([&](ScriptSession& session) {
        if (!brings_what_it_uses(session))
            return;
        if (!packed)
            packed = pack_object(group);
        carry_bytes(session, name_of_group(name, corner), *packed);
    });
}

OwnedCruiser<cruiser> brought_group(canvas& document, const std::string& name, Point recorded, Point corner)
{
    const std::shared_ptr<const std::string> packed = brought_file(name_of_group(name, recorded));
    OwnedCruiser<cruiser> group = packed ? unpack_object(*packed).object : nullptr;
    if (group)
        offset_layer(&document, group.get(), corner.h - recorded.h, corner.v - recorded.v);
    return group;
}

void record_place(cruiser& item, const std::string& name, Point corner)
{
    if (!is_script_recording())
        return;
    if (item.type == CruiserType::Group)
        carry_group(item, name, corner);
    carry_library_item(carrying, {portfolio_name(), name}, [&name] {
        return carried_image({portfolio_library(), name});
    });
    record_script_header(place_header(name));
    record_script_short(corner.h);
    record_script_short(corner.v);
    record_script_text(name);
}

struct Placed {
    std::string name;   // in the library
    std::string called; // the layer
    Point corner;
};

bool put_item(canvas& document, const Placed& placed, OwnedCruiser<cruiser> item, bool above_current)
{
    if (!item)
        return false;
    item->name = TNxStringUTF8(utf8_to_w(placed.called));
    new_tool(ToolKind::LayerAdjuster); // what another one has begun comes before
    show_relief_of(document, *item);
    cruiser& made = *item;
    add_new_object(&document, item.release(), place_opcode, above_current,
                   [&] { record_place(made, placed.name, placed.corner); });
    return true;
}

bool place_item(canvas& document, const Placed& placed, bool above_current)
{
    return put_item(document, placed, load_item(document, placed.name, placed.corner), above_current);
}

// A clear layer, since what follows was done with a layer.
bool place_nothing(canvas& document, const Placed& placed)
{
    const auto [v, h] = placed.corner;
    const Rect area = {v, h, to_short(v + 1), to_short(h + 1)};
    return put_item(document, placed, OwnedCruiser<cruiser>(new_stand_in(&document, area)), false);
}

// --- Scripts

bool play_change(const std::string& name)
{
    const std::shared_ptr<AttrLibrary> open = portfolio_library();
    const std::wstring file = utf8_to_wide(name);
    if (open && name != portfolio_name() && is_plain_name(file) &&
        use_portfolio_library(to_wide(to_path(open->GetPath()).parent_path() / to_path(file)))) {
        record_script_pstring(change_opcode, name);
        reload_image_list();
    }
    return true;
}

bool change_command(const ScriptCall& call)
{
    return run_name_script_command(call, {"portfolio_change", change_opcode}, change_command, play_change);
}

struct Placing {
    std::string name;
    int16_t x = 0, y = 0;
};

bool read_placing(const ScriptCall& call, Placing& placing)
{
    return session_get_short(*call.session, placing.x) && session_get_short(*call.session, placing.y) &&
           session_get_text(*call.session, placing.name);
}

bool parse_placing(const ScriptCall& call)
{
    Placing placing;
    if (!call.text->ReadName(placing.name) || !call.text->ReadShort("x", placing.x, -32767, 32767) ||
        !call.text->ReadShort("y", placing.y, -32767, 32767) || !call.text->ExpectEnd())
        return false;
    session_put_header(*call.session, place_header(placing.name));
    session_put_short(*call.session, placing.x);
    session_put_short(*call.session, placing.y);
    session_put_text(*call.session, placing.name);
    return true;
}

bool play_placing(const ScriptCall& call, const Placing& placing, const std::string& called)
{
    canvas& document = *current_document();
    Point corner = {placing.y, placing.x};
    if (call.node)
        rect_mapping_map_corner(call.node->mapping, corner);
    const Placed placed = {placing.name, called, corner};
    return put_item(document, placed, brought_group(document, called, {placing.y, placing.x}, corner), false) ||
           place_item(document, placed, false) ||
           (confirm_missing_library_item(LibraryKind::Portfolio, placing.name) && place_nothing(document, placed));
}

bool place_command(const ScriptCall& call)
{
    Placing placing;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("portfolio_place", place_command);
        register_script_opcode(place_opcode, place_command, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        return parse_placing(call);
    case ScriptMode::PrintText:
        return read_placing(call, placing) &&
               script_print_line("portfolio_place " + script_quoted(placing.name) + " x " + std::to_string(placing.x) +
                                 " y " + std::to_string(placing.y));
    case ScriptMode::PlayBack:
        if (!read_placing(call, placing))
            return false;
        return play_placing(call, {name_in_library(placing_item, {{}, placing.name}), placing.x, placing.y},
                            placing.name);
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

bool body_command(const ScriptCall& call)
{
    return run_library_body_command(
        call, carrying, body_command, [](const LibraryItemNames& names, const ItemBody& body) {
            return take_brought_image(placing_item, {{}, names.item}, body); // placing does not tell the library
        });
}

const ScriptCommands commands = {change_command, place_command, body_command};

} // namespace

bool image_portfolio_has(const std::string& name)
{
    const std::shared_ptr<AttrLibrary> library = portfolio_library();
    return library && library_item_exists(*library, name);
}

bool run_open_image_portfolio()
{
    const std::optional<std::wstring> path = open_library_dialog(LibraryKind::Portfolio);
    return path && open_portfolio_file(*path);
}

bool open_portfolio_file(const std::wstring& path)
{
    if (!open_portfolio_library(path)) {
        tell_file_problem(L"Library could not be opened", path);
        return false;
    }
    record_portfolio_change();
    reload_image_list();
    return true;
}

void record_portfolio_change()
{
    if (portfolio_library())
        record_script_pstring(change_opcode, portfolio_name());
}

bool place_portfolio_item(canvas& document, const std::string& name, Point middle)
{
    const AgreedCommand agreed; // before there is a layer above the one that the tool works on
    if (!agreed)
        return false;
    const OwnedCruiser<cruiser> item = load_item(document, name, {});
    const auto corner = [&] {
        return Point{to_short(middle.v - rect_height(item->bounds) / 2),
                     to_short(middle.h - rect_width(item->bounds) / 2)};
    };
    return item && place_item(document, {name, name, corner()}, true);
}

bool place_portfolio_item(const std::string& name)
{
    canvas* const document = current_document();
    if (!document)
        return false;
    const TNxPoint middle = document->view_state.view_centre;
    return place_portfolio_item(*document, name, {to_short(middle.y >> 16), to_short(middle.x >> 16)});
}

bool store_in_image_portfolio(const cruiser& original, const std::string& name)
{
    const std::shared_ptr<AttrLibrary> library = portfolio_library();
    if (!library || !save_library_item(*library, original, name))
        return false;
    portfolio_changed();
    reload_image_list();
    return true;
}
