#include "tavolin/masks/channel_records.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/masks/channel_commands.h"
#include "tavolin/masks/layer_mask_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/selection/content_selection.h"
#include "tavolin/shapes/point_paths.h"
#include "tavolin/undo/chosen_layers.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/upcalls/scripted_work.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <initializer_list>
#include <optional>

namespace
{

constexpr int16_t most_index = max_picture_channels;
constexpr int header_size = 8;

// Scripts play in the current document, whose items alone they can name. -1: it is none of them.
int index_of(const channel_item& item)
{
    const canvas* const document = current_document();
    return document ? channel_item_index(*document, item) : -1;
}

bool is_listed(const channel_item& item)
{
    return index_of(item) >= 0;
}

void record_shorts(uint16_t opcode, std::initializer_list<int> values)
{
    record_script_header({opcode, 0, int32_t(header_size + 2 * values.size())});
    for (const int value : values)
        record_script_short(int16_t(value));
}

channel_item* item_at(const canvas& document, int16_t kind, int16_t index)
{
    const bool is_kind = kind >= int16_t(ChannelKind::Composite) && kind <= int16_t(ChannelKind::LayerMask);
    return is_kind ? find_channel_item(document, ChannelKind(kind), index) : nullptr;
}

std::optional<SelectionMode> operation_of(int16_t value)
{
    if (value < 0 || value > int16_t(SelectionMode::Intersect))
        return {};
    return SelectionMode(value);
}

// --- Commands whose records hold a few numbers

struct NumberKey {
    const char* word = nullptr;
    int16_t least = 0, most = 0;
};
using Numbers = std::array<int16_t, 4>;

struct NumbersCommand {
    const char* keyword;
    uint16_t opcode;
    std::array<NumberKey, 4> keys;
    bool (*play)(canvas& document, const Numbers& values); // false ends the playback

    int Count() const
    {
        return int(std::ranges::count_if(keys, [](const NumberKey& key) { return key.word != nullptr; }));
    }
};

constexpr NumberKey kind_key = {"mask_type", 2, 4}, any_kind_key = {"mask_type", 0, 4},
                    index_key = {"index", 0, most_index}, operation_key = {"op", 0, 3};

bool make_channel(canvas& document, const Numbers& values)
{
    new_alpha_channel(document);
    const channel_item* const made = document.current_channel_item;
    return made && int16_t(made->kind) == values[0] && channel_item_index(document, *made) == values[1];
}

bool remove_channel(canvas& document, const Numbers& values)
{
    delete_channel(document, item_at(document, values[0], values[1]));
    return true;
}

bool load_channel(canvas& document, const Numbers& values)
{
    channel_item* const item = item_at(document, values[0], values[1]);
    const std::optional<SelectionMode> operation = operation_of(values[2]);
    if (item && operation)
        load_selection_from_channel(&document, item, *operation);
    return true;
}

bool copy_values(canvas& document, const Numbers& values)
{
    channel_item* const source = item_at(document, values[0], values[1]);
    channel_item* const destination = values[3] ? item_at(document, values[2], values[3]) : nullptr;
    if (!source || (values[3] && !destination))
        return true;
    select_channel_item(&document, source);
    copy_channel(document, destination);
    return true;
}

bool choose_channel(canvas& document, const Numbers& values)
{
    click_channel_item(document, item_at(document, values[0], values[1]), false);
    RedrawObjects(objects::mask_list, false);
    return true;
}

constexpr int of_all_chosen = 4; // added to the operation

bool load_layer(canvas& document, const Numbers& values)
{
    if (const std::optional<SelectionMode> operation = operation_of(values[0]))
        load_selection_from_layer(&document, document.current_layer, *operation);
    else if (const std::optional<SelectionMode> of_all = operation_of(values[0] - of_all_chosen))
        select_layer_content(&document, document.current_layer, *of_all);
    return true;
}

constexpr NumbersCommand new_mask = {"new_mask", 269, {kind_key, index_key}, make_channel};
constexpr NumbersCommand delete_mask = {"delete_mask", 270, {kind_key, index_key}, remove_channel};
constexpr NumbersCommand load_selection = {"load_selection", 271, {kind_key, index_key, operation_key}, load_channel};
constexpr NumbersCommand copy_mask = {
    "copy_mask", 273, {{{"src_mask_type", 1, 4}, index_key, {"dest_mask_type", 1, 4}, index_key}}, copy_values};
constexpr NumbersCommand select_mask = {"select_mask", 282, {any_kind_key, index_key}, choose_channel};
constexpr NumbersCommand load_from_layer = {
    "load_selection_from_layer", 333, {{{"op", 0, 2 * of_all_chosen - 1}}}, load_layer};

bool parse_numbers(const ScriptCall& call, const NumbersCommand& command)
{
    Numbers values = {};
    for (int i = 0; i < command.Count(); ++i) {
        const NumberKey& key = command.keys[size_t(i)];
        if (!call.text->ReadShort(key.word, values[size_t(i)], key.least, key.most))
            return false;
    }
    if (!call.text->ExpectEnd())
        return false;
    session_put_header(*call.session, {command.opcode, 0, header_size + 2 * command.Count()});
    for (int i = 0; i < command.Count(); ++i)
        session_put_short(*call.session, values[size_t(i)]);
    return true;
}

template <const NumbersCommand& command>
bool numbers_command(const ScriptCall& call)
{
    if (call.mode == ScriptMode::Register) {
        register_script_keyword(command.keyword, numbers_command<command>);
        register_script_opcode(command.opcode, numbers_command<command>, ScriptNeeds::Picture);
        return true;
    }
    if (call.mode == ScriptMode::ParseText)
        return parse_numbers(call, command);
    if (call.mode == ScriptMode::Describe)
        return session_skip_record(*call.session, call.header);
    Numbers values = {};
    for (int i = 0; i < command.Count(); ++i)
        if (!session_get_short(*call.session, values[size_t(i)]))
            return false;
    if (call.mode == ScriptMode::PlayBack)
        return command.play(*current_document(), values);
    std::string line = command.keyword;
    for (int i = 0; i < command.Count(); ++i)
        line += std::string(" ") + command.keys[size_t(i)].word + " " + std::to_string(values[size_t(i)]);
    return script_print_line(line);
}

bool copy_to_layer_command(const ScriptCall& call)
{
    constexpr BareScriptCommand record = {"copy_mask_to_floater", 274, ScriptNeeds::Picture};
    return run_bare_script_command(call, record, copy_to_layer_command, copy_channel_to_layer);
}

// --- "save_selection": the name of a new channel may follow

constexpr uint16_t save_opcode = 272;

struct SaveRecord {
    int16_t kind = 2, index = 0, operation = 0, has_name = 0;
    std::string name;

    int32_t Length() const { return 16 + (has_name ? pstring_size(name) : 0); }
};

bool parse_save(const ScriptCall& call)
{
    SaveRecord record;
    ScriptTextCursor& text = *call.text;
    if (!text.ReadShort("mask_type", record.kind, 2, 4) || !text.ReadShort("index", record.index, 0, most_index) ||
        !text.ReadShort("op", record.operation, 0, 3) || !text.ReadShort("record_name_code", record.has_name, 0, 1) ||
        (record.has_name && !text.ReadName(record.name)) || !text.ExpectEnd())
        return false;
    session_put_header(*call.session, {save_opcode, 0, record.Length()});
    for (const int16_t value : {record.kind, record.index, record.operation, record.has_name})
        session_put_short(*call.session, value);
    if (record.has_name)
        session_put_text(*call.session, record.name);
    return true;
}

bool read_save(ScriptSession& session, SaveRecord& record)
{
    return session_get_short(session, record.kind) && session_get_short(session, record.index) &&
           session_get_short(session, record.operation) && session_get_short(session, record.has_name) &&
           (record.has_name != 1 || session_get_text(session, record.name));
}

void play_save(canvas& document, const SaveRecord& record)
{
    channel_item* const item = item_at(document, record.kind, record.index);
    const std::optional<SelectionMode> operation = operation_of(record.operation);
    if (item && operation)
        save_selection_to_channel(item->kind == ChannelKind::Composite ? nullptr : item, record.name, &document,
                                  *operation);
}

bool save_command(const ScriptCall& call)
{
    SaveRecord record;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("save_selection", save_command);
        register_script_opcode(save_opcode, save_command, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        return parse_save(call);
    case ScriptMode::PrintText:
        return read_save(*call.session, record) &&
               script_print_line("save_selection mask_type " + std::to_string(record.kind) + " index " +
                                 std::to_string(record.index) + " op " + std::to_string(record.operation) +
                                 " record_name_code " + std::to_string(record.has_name) +
                                 (record.has_name ? ' ' + script_quoted(record.name) : ""));
    case ScriptMode::PlayBack:
        if (!read_save(*call.session, record))
            return false;
        play_save(*current_document(), record);
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

// --- "mask_attributes"

constexpr uint16_t attributes_opcode = 290;

struct AttributesRecord {
    int16_t kind = 0, index = 0;
    int32_t color = 0; // 0x00RRGGBB
    int16_t opacity = 0, visible = 0, view_masked = 0, enabled = 1;
    std::string name;
};

// Its length counts two bytes too few, as in all scripts that there are.
int32_t length_of(const AttributesRecord& record)
{
    return 22 + pstring_size(record.name);
}

template <class PutShort, class PutLong>
void put_attributes(const AttributesRecord& record, const PutShort& put_short, const PutLong& put_long)
{
    put_short(record.kind);
    put_short(record.index);
    put_long(record.color);
    for (const int16_t value : {record.opacity, record.visible, record.view_masked, record.enabled})
        put_short(value);
}

bool parse_attributes(const ScriptCall& call)
{
    AttributesRecord record;
    ScriptTextCursor& text = *call.text;
    uint32_t colour = 0;
    if (!text.ReadName(record.name) || !text.ReadShort("mask_type", record.kind, 0, 4) ||
        !text.ReadShort("index", record.index, 0, most_index) || !text.ReadColour(colour) ||
        !text.ReadShort("opacity", record.opacity) || !text.ReadShort("visibility", record.visible, 0, 1) ||
        !text.ReadShort("viewMasked", record.view_masked, 0, 1) || !text.ReadShort("enabled", record.enabled, 0, 1) ||
        !text.ExpectEnd())
        return false;
    record.color = int32_t(colour);
    ScriptSession& session = *call.session;
    session_put_header(session, {attributes_opcode, 0, length_of(record)});
    put_attributes(
        record, [&](int16_t value) { session_put_short(session, value); },
        [&](int32_t value) { session_put_long(session, value); });
    session_put_text(session, record.name);
    return true;
}

bool read_attributes(ScriptSession& session, AttributesRecord& record)
{
    return session_get_short(session, record.kind) && session_get_short(session, record.index) &&
           session_get_long(session, record.color) && session_get_short(session, record.opacity) &&
           session_get_short(session, record.visible) && session_get_short(session, record.view_masked) &&
           session_get_short(session, record.enabled) && session_get_text(session, record.name);
}

bool print_attributes(const AttributesRecord& record)
{
    char line[200];
    std::snprintf(line, sizeof line, " mask_type %d index %d %s opacity %d visibility %d viewMasked %d enabled %d",
                  record.kind, record.index, script_colour(record.color).c_str(), record.opacity, record.visible != 0,
                  record.view_masked, record.enabled);
    return script_print_line("mask_attributes " + script_quoted(record.name) + line);
}

void play_attributes(canvas& document, const AttributesRecord& record)
{
    channel_item* item = item_at(document, record.kind, record.index);
    if (!item)
        return;
    if (channel_item_is_shown(document, *item) != (record.visible != 0)) {
        set_channel_item_shown(&document, item, record.visible != 0);
        record_mask_attributes(*item);
    }
    if (item->kind != ChannelKind::DocumentChannel && item->kind != ChannelKind::LayerMask)
        return;
    if (item->kind == ChannelKind::LayerMask &&
        static_cast<const layer_mask_channel*>(item->channel)->mask_enabled != (record.enabled != 0)) {
        toggle_layer_mask_enabled(document); // lists the channels anew
        item = item_at(document, record.kind, record.index);
        if (!item)
            return;
    }
    set_channel_attributes(
        document, *item,
        {record.name, 0xFF000000 | uint32_t(record.color), uint16_t(record.opacity), record.view_masked != 0});
}

bool attributes_command(const ScriptCall& call)
{
    AttributesRecord record;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("mask_attributes", attributes_command);
        register_script_opcode(attributes_opcode, attributes_command, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        return parse_attributes(call);
    case ScriptMode::PrintText:
        return read_attributes(*call.session, record) && print_attributes(record);
    case ScriptMode::PlayBack:
        if (!read_attributes(*call.session, record))
            return false;
        play_attributes(*current_document(), record);
        return true;
    case ScriptMode::Describe: // the length in the header would end inside the name
        return read_attributes(*call.session, record);
    }
    return false;
}

const ScriptCommands commands = {
    numbers_command<new_mask>,       numbers_command<delete_mask>, numbers_command<load_selection>, save_command,
    numbers_command<copy_mask>,      copy_to_layer_command,        numbers_command<select_mask>,    attributes_command,
    numbers_command<load_from_layer>};

} // namespace

void record_new_mask(const channel_item& item)
{
    if (is_listed(item))
        record_shorts(new_mask.opcode, {int(item.kind), index_of(item)});
}

void record_delete_mask(const channel_item& item)
{
    if (is_listed(item))
        record_shorts(delete_mask.opcode, {int(item.kind), index_of(item)});
}

void record_select_mask(const channel_item& item)
{
    if (is_listed(item))
        record_shorts(select_mask.opcode, {int(item.kind), index_of(item)});
}

void record_chosen_channel(const canvas& document)
{
    const channel_item* const edited = document.current_channel_item;
    if (!edited)
        return;
    record_select_mask(*edited);
    if (!channel_item_is_shown(document, *edited))
        record_mask_attributes(*edited); // scripts show what they select
}

void return_to_layers(canvas& document, const ChosenLayers& left)
{
    if (!left.current || is_script_playing()) // older scripts go on on the canvas
        return;
    left.Choose(document);
    tell_document_changed(document);
    const cruiser* topmost = nullptr; // which is current where the path is played
    for_each_layer_and_group_in(document, [&topmost](const cruiser& item) {
        if (item.selected)
            topmost = &item;
    });
    if (topmost == document.current_layer)
        record_full_selection_path(document, true); // where it is missing, the script goes on
    else
        record_chosen_layers(document);
    if (left.on_mask)
        record_chosen_channel(document);
}

void record_copy_mask(const channel_item& source, const channel_item& destination, bool is_new)
{
    if (is_listed(source) && is_listed(destination))
        record_shorts(copy_mask.opcode,
                      {int(source.kind), index_of(source), int(destination.kind), is_new ? 0 : index_of(destination)});
}

void record_load_selection(const channel_item& item, SelectionMode operation)
{
    if (is_listed(item))
        record_shorts(load_selection.opcode, {int(item.kind), index_of(item), int(operation)});
}

void record_load_selection_from_layer(SelectionMode operation)
{
    record_shorts(load_from_layer.opcode, {int(operation)});
}

void record_load_selection_from_chosen_layers(SelectionMode operation)
{
    record_shorts(load_from_layer.opcode, {of_all_chosen + int(operation)});
}

void record_save_selection(const channel_item& item, bool is_new, SelectionMode operation, const std::string& name)
{
    if (!is_listed(item))
        return;
    const SaveRecord record = {int16_t(item.kind), int16_t(is_new ? 0 : index_of(item)), int16_t(operation),
                               !name.empty(), name};
    record_script_header({save_opcode, 0, record.Length()});
    for (const int16_t value : {record.kind, record.index, record.operation, record.has_name})
        record_script_short(value);
    if (record.has_name)
        record_script_text(name);
}

void record_mask_attributes(const channel_item& item)
{
    if (!is_listed(item))
        return;
    const ChannelAttributes attributes = attributes_of(item);
    const bool of_document = item.kind == ChannelKind::DocumentChannel, of_mask = item.kind == ChannelKind::LayerMask;
    AttributesRecord record;
    record.kind = int16_t(item.kind);
    record.index = int16_t(index_of(item));
    record.color = int32_t(of_document || of_mask ? attributes.color : 0xFFFF0000);
    record.opacity = int16_t(of_document || of_mask ? attributes.opacity : 0);
    record.visible = channel_item_is_shown(*current_document(), item);
    record.view_masked = int16_t(of_document ? attributes.view_masked : -1);
    record.enabled = !of_mask || static_cast<const layer_mask_channel*>(item.channel)->mask_enabled;
    record.name = item.name.GetUTF8();
    record_script_header({attributes_opcode, 0, length_of(record)});
    put_attributes(record, record_script_short, record_script_long);
    record_script_text(record.name);
}
