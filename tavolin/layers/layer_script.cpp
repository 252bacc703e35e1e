#include "tavolin/layers/layer_script.h"

#include "riplib/combine_methods.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/modified.h"
#include "tavolin/layers/layer_attributes.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_rows.h"
#include "tavolin/layers/wet/liquid_ink_layer.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/scripts/string_commands.h"
#include "tavolin/scripts/value_descriptors.h"
#include "tavolin/shapes/point_paths.h"
#include "tavolin/shapes/point_selection.h"
#include "tavolin/undo/chosen_layers.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/scripted_work.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <cmath>

namespace
{

constexpr uint16_t select_opcode = 90, name_opcode = 91, move_opcode = 150, attributes_opcode = 256, ink_opcode = 325,
                   lock_opcode = 354;
constexpr int32_t longest_path = 4096;
constexpr char document_mark = '^';
constexpr std::string_view bottom_mark = "@~"; // of the document's stack

// Counted from the top, as people see them.
int row_in(const cruiser_group& holder, const cruiser* item)
{
    int row = 1;
    for (const ListLink* link = holder.members.prev; link != item; link = link->prev)
        ++row;
    return row;
}

// 0 is the lowest.
cruiser* member_at(cruiser_group& holder, int row)
{
    ListLink* link = row == 0 ? holder.members.next : holder.members.prev;
    while (--row > 0 && link != &holder.members)
        link = link->prev;
    return link == &holder.members ? nullptr : static_cast<cruiser*>(link);
}

// --- Paths in scripts

bool read_path(ScriptSession& session, int32_t size, std::string& path)
{
    if (size < 0 || size > longest_path)
        return false;
    path.resize(size_t(size));
    return size == 0 || session_get_bytes(session, path.data(), size, ScriptValueType::Bytes);
}

void put_path(ScriptSession& session, const std::string& path)
{
    session_put_bytes(session, path.data(), int32_t(path.size()), ScriptValueType::Bytes);
}

// --- "floater_list_attributes"

struct AttributesRecord {
    uint8_t shown[2] = {}; // open, visible
    std::string path;
};

bool read_attributes(const ScriptCall& call, AttributesRecord& record)
{
    int32_t size = 0;
    return session_get_bytes(*call.session, record.shown, sizeof record.shown, ScriptValueType::Bytes) &&
           session_get_long(*call.session, size) && size <= call.header.PayloadSize() - 6 &&
           read_path(*call.session, size, record.path);
}

bool parse_attributes(const ScriptCall& call)
{
    int16_t open = 0, visible = 0;
    int32_t size = 0;
    std::string path;
    if (!call.text->ReadShort("open", open, 0, 1) || !call.text->ReadShort("visible", visible, 0, 1) ||
        !call.text->ReadLong("item_size", size, 0, longest_path) || !parse_script_pieces(*call.text, size, path))
        return false;
    const uint8_t shown[2] = {uint8_t(open), uint8_t(visible)};
    session_put_header(*call.session, {attributes_opcode, 0, 14 + size});
    session_put_bytes(*call.session, shown, sizeof shown, ScriptValueType::Bytes);
    session_put_long(*call.session, size);
    put_path(*call.session, path);
    return true;
}

void play_attributes(const AttributesRecord& record)
{
    canvas& document = *current_document();
    cruiser* const item = find_item_by_path(document, record.path);
    if (!item)
        return;
    if (item->type == CruiserType::Group && item->open != (record.shown[0] != 0))
        open_group(document, *item, record.shown[0]);
    if (item->IsHidden() == (record.shown[1] != 0))
        show_layer(document, *item, record.shown[1]);
    record_layer_list_attributes(document, *item);
}

bool attributes_command(const ScriptCall& call)
{
    AttributesRecord record;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("floater_list_attributes", attributes_command);
        register_script_opcode(attributes_opcode, attributes_command, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        return parse_attributes(call);
    case ScriptMode::PrintText:
        if (!read_attributes(call, record))
            return false;
        script_print_line("floater_list_attributes open " + std::to_string(record.shown[0]) + " visible " +
                          std::to_string(record.shown[1]) + " item_size " + std::to_string(record.path.size()));
        print_script_pieces(record.path);
        return true;
    case ScriptMode::PlayBack:
        if (!read_attributes(call, record))
            return false;
        play_attributes(record);
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

// --- "layer_lock"

bool read_lock(const ScriptCall& call, int16_t& locked, std::string& path)
{
    int32_t size = 0;
    return session_get_short(*call.session, locked) && session_get_long(*call.session, size) &&
           size <= call.header.PayloadSize() - 6 && read_path(*call.session, size, path);
}

void put_lock(ScriptSession& session, bool locked, const std::string& path)
{
    session_put_header(session, {lock_opcode, 0, int32_t(14 + path.size())});
    session_put_short(session, locked);
    session_put_long(session, int32_t(path.size()));
    put_path(session, path);
}

bool parse_lock(const ScriptCall& call)
{
    int16_t locked = 0;
    int32_t size = 0;
    std::string path;
    if (!call.text->ReadShort("", locked, 0, 1) || !call.text->ReadLong("item_size", size, 0, longest_path) ||
        !parse_script_pieces(*call.text, size, path))
        return false;
    put_lock(*call.session, locked, path);
    return true;
}

void play_lock(const std::string& path, bool locked)
{
    canvas& document = *current_document();
    if (cruiser* const item = find_item_by_path(document, path))
        lock_layer(document, *item, locked);
}

bool lock_command(const ScriptCall& call)
{
    int16_t locked = 0;
    std::string path;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("layer_lock", lock_command);
        register_script_opcode(lock_opcode, lock_command, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        return parse_lock(call);
    case ScriptMode::PrintText:
        if (!read_lock(call, locked, path))
            return false;
        script_print_line("layer_lock " + std::to_string(locked) + " item_size " + std::to_string(path.size()));
        print_script_pieces(path);
        return true;
    case ScriptMode::PlayBack:
        if (!read_lock(call, locked, path))
            return false;
        play_lock(path, locked);
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

// --- "floater_move"

struct MoveRecord {
    std::string moved, below;
};

bool read_move(const ScriptCall& call, MoveRecord& record)
{
    int32_t moved = 0, below = 0;
    return session_get_long(*call.session, moved) && session_get_long(*call.session, below) &&
           int64_t(moved) + below <= call.header.PayloadSize() - 8 && read_path(*call.session, moved, record.moved) &&
           read_path(*call.session, below, record.below);
}

bool parse_move(const ScriptCall& call)
{
    int32_t moved_size = 0, below_size = 0;
    MoveRecord record;
    if (!call.text->ReadLong("item_size", moved_size, 0, longest_path) ||
        !parse_script_pieces(*call.text, moved_size, record.moved) || !call.text->NextLineExpecting("floater_move2") ||
        !call.text->ReadLong("to_size", below_size, 0, longest_path) ||
        !parse_script_pieces(*call.text, below_size, record.below))
        return false;
    session_put_header(*call.session, {move_opcode, 0, 16 + moved_size + below_size});
    session_put_long(*call.session, moved_size);
    session_put_long(*call.session, below_size);
    put_path(*call.session, record.moved);
    put_path(*call.session, record.below);
    return true;
}

void play_move(const MoveRecord& record)
{
    canvas& document = *current_document();
    cruiser* const moved = find_item_by_path(document, record.moved);
    const bool to_bottom = record.below.starts_with(bottom_mark.front());
    cruiser* const below = to_bottom ? nullptr : find_item_by_path(document, record.below);
    if (moved && !moved->is_canvas && (to_bottom || (below && !below->is_canvas)))
        move_layer_above(document, *moved, below);
}

bool move_command(const ScriptCall& call)
{
    MoveRecord record;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("floater_move", move_command);
        register_script_opcode(move_opcode, move_command, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        return parse_move(call);
    case ScriptMode::PrintText:
        if (!read_move(call, record))
            return false;
        script_print_line("floater_move item_size " + std::to_string(record.moved.size()));
        print_script_pieces(record.moved);
        script_print_line("  floater_move2 to_size " + std::to_string(record.below.size()));
        print_script_pieces(record.below);
        return true;
    case ScriptMode::PlayBack:
        if (!read_move(call, record))
            return false;
        play_move(record);
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

// --- "floating_select": a path, or a name

void choose_layers(canvas& document, const std::vector<cruiser*>& chosen)
{
    const SmallChange small(document, UnsavedWork::None);
    const bool stays = chosen.size() == 1 && chosen[0]->selected && count_selected_layers(document) == 1;
    if (!stays) { // else with its points
        clear_current_layer(&document, false);
        unselect_all_layers(&document);
    }
    if (chosen.empty())
        return;
    select_layer(&document, chosen.front());
    if (chosen.size() == 1)
        return select_points_with_layer(document, *chosen.front());
    for (cruiser* const further : chosen)
        further->selected = true;
    show_chosen_layers(document);
    tell_document_changed(document);
}

// What follows is meant for the layer: where it is missing, the script ends.
bool play_choice(const std::string& text)
{
    canvas& document = *current_document();
    LayersOfPath named;
    if (text.starts_with('/'))
        named = layers_from_path_text(document, text);
    else if (cruiser* const found = find_layer_by_name(TNxStringUTF8(text.c_str())))
        named.layers = {found};
    choose_layers(document, named.layers);
    if (named.fault) {
        show_alert_message(named.fault);
        request_playback_stop();
        return false;
    }
    if (named.layers.size() > 1)
        record_chosen_layers(document);
    else if (!named.layers.empty() || text.empty())
        record_floating_select(document, named.layers.empty() ? nullptr : named.layers.front());
    return true;
}

bool choice_command(const ScriptCall& call)
{
    return run_name_script_command(call, {"floating_select", select_opcode, ScriptNeeds::Picture}, choice_command,
                                   play_choice);
}

// --- "liquid_ink_options"

using InkSurface = liquid_ink_layer::Surface;
constexpr float least_threshold = -0.5f, most_threshold = 2, most_relief = 10;

void put_surface(ScriptSession& session, const InkSurface& surface)
{
    session_put_header(session, {ink_opcode, 0, 16});
    session_put_long(session, std::bit_cast<int32_t>(surface.threshold));
    session_put_long(session, std::bit_cast<int32_t>(surface.relief));
}

bool read_surface(const ScriptCall& call, InkSurface& surface)
{
    int32_t threshold = 0, relief = 0;
    if (!session_get_long(*call.session, threshold) || !session_get_long(*call.session, relief))
        return false;
    surface = {std::bit_cast<float>(threshold), std::bit_cast<float>(relief)};
    return true;
}

bool parse_surface(const ScriptCall& call)
{
    double threshold = 0, relief = 0;
    if (!call.text->ReadDouble("threshold", threshold, double(least_threshold), double(most_threshold)) ||
        !call.text->ReadDouble("amount", relief, 0, double(most_relief)) || !call.text->ExpectEnd())
        return false;
    put_surface(*call.session, {float(threshold), float(relief)});
    return true;
}

bool print_surface(const InkSurface& surface)
{
    char line[96];
    std::snprintf(line, sizeof line, "liquid_ink_options threshold %2.5f amount %2.5f", double(surface.threshold),
                  double(surface.relief));
    return script_print_line(line);
}

void describe_surface(ScriptPosition position)
{
    script_describe_float_pair("threshold", position, least_threshold, most_threshold);
    script_describe_float_pair("amount", position + 4, 0, most_relief);
}

bool ink_command(const ScriptCall& call)
{
    InkSurface surface;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("liquid_ink_options", ink_command);
        register_script_opcode(ink_opcode, ink_command, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        return parse_surface(call);
    case ScriptMode::PrintText:
        return read_surface(call, surface) && print_surface(surface);
    case ScriptMode::PlayBack: {
        if (!read_surface(call, surface))
            return false;
        canvas& document = *current_document();
        auto* const ink = dynamic_cast<liquid_ink_layer*>(document.current_layer);
        if (ink && !refuse_locked_layer(ink) && std::isfinite(surface.threshold) && std::isfinite(surface.relief))
            set_ink_surface(document, *ink, surface);
        return true;
    }
    case ScriptMode::Describe:
        describe_surface(session_tell(*call.session));
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

// --- "floating_name_and_options"

struct NameRecord {
    int16_t values[3] = {}; // how far down and to the right, and the composite method
    std::string name;
};

void put_name(ScriptSession& session, const NameRecord& record)
{
    session_put_header(session, {name_opcode, 0, 14 + pstring_size(record.name)});
    for (const int16_t value : record.values)
        session_put_short(session, value);
    session_put_text(session, record.name);
}

bool read_name(const ScriptCall& call, NameRecord& record)
{
    for (int16_t& value : record.values)
        if (!session_get_short(*call.session, value))
            return false;
    return session_get_text(*call.session, record.name);
}

bool parse_name(const ScriptCall& call)
{
    NameRecord record;
    auto& [down, right, method] = record.values;
    if (!call.text->ReadName(record.name) || !call.text->ReadShort("top", down, -32767, 32767) ||
        !call.text->ReadShort("left", right, -32767, 32767) ||
        !call.text->ReadShort("algorithm", method, 0, method_count - 1) || !call.text->ExpectEnd())
        return false;
    put_name(*call.session, record);
    return true;
}

void play_name(const NameRecord& record, const RectMapping& mapping)
{
    canvas& document = *current_document();
    cruiser& object = *document.current_layer;
    const auto [down, right, method] = record.values;
    set_layer_name_and_position(document, object, TNxStringUTF8(record.name.c_str()).GetWide(),
                                rect_mapping_scale_width(mapping, right), rect_mapping_scale_height(mapping, down));
    const layer* const blended = as_blended_layer(&object);
    if (blended && blended->composite_method != method && method >= 0)
        set_selected_layers_method(document, method);
}

bool name_command(const ScriptCall& call)
{
    NameRecord record;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("floating_name_and_options", name_command);
        register_script_opcode(name_opcode, name_command, ScriptNeeds::Picture | ScriptNeeds::CurrentLayer);
        return true;
    case ScriptMode::ParseText:
        return parse_name(call);
    case ScriptMode::PrintText:
        return read_name(call, record) &&
               script_print_line("floating_name_and_options " + script_quoted(record.name) + " top " +
                                 std::to_string(record.values[0]) + " left " + std::to_string(record.values[1]) +
                                 " algorithm " + std::to_string(record.values[2]));
    case ScriptMode::PlayBack:
        if (!read_name(call, record))
            return false;
        play_name(record, playback_mapping(call));
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

const ScriptCommands commands = {attributes_command, lock_command, move_command,
                                 choice_command,     ink_command,  name_command};

} // namespace

std::string layer_path_text(canvas& document, const cruiser* item)
{
    if (item == &document)
        return {document_mark};
    std::string path;
    while (item && item != &document) {
        const cruiser_group* const holder = item->holder;
        if (!holder)
            return {};
        path = "/" + std::to_string(row_in(*holder, item)) + path;
        item = holder;
    }
    return path;
}

LayersOfPath layers_from_path_text(canvas& document, const std::string& path)
{
    constexpr int16_t no_group = 243, not_understood = 244, no_layer = 245;
    LayersOfPath named;
    cruiser* item = &document;
    const char* at = path.data();
    const char* const end = at + path.size();
    while (at != end && (*at == '/' || *at == ',')) {
        if (*at == ',')
            item = &document;
        int row = 0;
        const auto [behind, error] = std::from_chars(at + 1, end, row);
        if (error != std::errc() || row < 0)
            return {{}, not_understood};
        if (!item->is_canvas && !is_container(*item))
            return {{}, no_group};
        item = member_at(static_cast<cruiser_group&>(*item), row);
        if (!item)
            return {{}, no_layer};
        at = behind;
        if (at == end || *at == ',')
            named.layers.push_back(item);
    }
    return at == end && !named.layers.empty() ? named : LayersOfPath{{}, not_understood};
}

void record_floating_select(canvas& document, const cruiser* chosen)
{
    if (is_script_recording())
        record_script_pstring(select_opcode, chosen && !chosen->is_canvas ? layer_path_text(document, chosen) : "");
}

// Of one layer all points come along with a shape tool; others have to be told.
void record_chosen_layers(canvas& document)
{
    if (!is_script_recording())
        return;
    const bool has_points = is_shape_tool(current_tool_kind()) && !selected_points(document).empty();
    if (count_selected_layers(document) > 1) {
        if (has_points)
            record_full_selection_path(document);
        record_item_selection_path(document, false); // also which one is current
        return;
    }
    record_floating_select(document, document.current_layer);
    if (has_points && !std::ranges::all_of(selected_shapes(document),
                                           [](const shape* one) { return shape_all_points_selected(*one); }))
        record_full_selection_path(document);
}

void record_floating_name_and_options(const cruiser& item, int dh, int dv)
{
    NameRecord record = {{int16_t(dv), int16_t(dh), 0}, std::string(item.name)};
    if (const layer* const blended = as_blended_layer(const_cast<cruiser*>(&item)))
        record.values[2] = blended->composite_method;
    record_with([&](ScriptSession& session) { put_name(session, record); });
}

void record_liquid_ink_options(const liquid_ink_layer& ink)
{
    record_with([&](ScriptSession& session) { put_surface(session, ink.surface); });
}

void record_layer_list_attributes(canvas& document, const cruiser& item)
{
    const std::string path = item_path_text(document, item);
    if (path.empty() || !is_script_recording())
        return;
    const uint8_t shown[2] = {uint8_t(item.type == CruiserType::Group && item.open), uint8_t(!item.IsHidden())};
    record_script_header({attributes_opcode, 0, int32_t(14 + path.size())});
    record_script_bytes(shown, sizeof shown, ScriptValueType::Bytes);
    record_script_long(int32_t(path.size()));
    record_script_bytes(path.data(), int32_t(path.size()), ScriptValueType::Bytes);
}

void record_layer_lock(canvas& document, const cruiser& item, bool locked)
{
    const std::string path = item_path_text(document, item);
    if (!path.empty())
        record_with([&](ScriptSession& session) { put_lock(session, locked, path); });
}

void record_floater_move_layers(canvas& document, const cruiser& moved, const cruiser* below)
{
    const std::string from = item_path_text(document, moved);
    const std::string to = below ? item_path_text(document, *below) : std::string(bottom_mark);
    if (from.empty() || to.empty() || !is_script_recording())
        return;
    record_script_header({move_opcode, 0, int32_t(16 + from.size() + to.size())});
    record_script_long(int32_t(from.size()));
    record_script_long(int32_t(to.size()));
    record_script_bytes(from.data(), int32_t(from.size()), ScriptValueType::Bytes);
    record_script_bytes(to.data(), int32_t(to.size()), ScriptValueType::Bytes);
}
