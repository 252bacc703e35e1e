#include "bristlon/shared/fixed_math.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layer_transform.h"
#include "tavolin/scripts/carried_files.h"
#include "tavolin/scripts/rect_mapping.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/transforms/reference_layers.h"

#include <array>
#include <cmath>
#include <cstdio>

// Reference layers in scripts. Their long records span three lines of text.

namespace
{

constexpr BareScriptCommand free_transform_record = {"free_transform", 184, ScriptNeeds::Picture};
constexpr BareScriptCommand commit_record = {"commit_transform", 185, ScriptNeeds::Picture};
constexpr uint16_t set_transform_opcode = 183, place_opcode = 179;
constexpr int32_t transform_length = 60, size_length = 4;

// In the order of records and texts.
struct TransformValue {
    const char* name;
    Fixed layer_transform::*value;
};
constexpr std::array<TransformValue, 12> transform_values = {{
    {"source_x", &layer_transform::source_x},
    {"source_y", &layer_transform::source_y},
    {"forwards_xx", &layer_transform::forwards_xx},
    {"forwards_xy", &layer_transform::forwards_xy},
    {"forwards_yx", &layer_transform::forwards_yx},
    {"forwards_yy", &layer_transform::forwards_yy},
    {"backwards_xx", &layer_transform::backwards_xx},
    {"backwards_xy", &layer_transform::backwards_xy},
    {"backwards_yx", &layer_transform::backwards_yx},
    {"backwards_yy", &layer_transform::backwards_yy},
    {"dest_x", &layer_transform::dest_x},
    {"dest_y", &layer_transform::dest_y},
}};
constexpr size_t values_per_line = 4;

// `line_name` with 2 and 3 begins the lines that go on.
bool parse_transform(ScriptTextCursor& text, const std::string& line_name, layer_transform& transform)
{
    for (size_t i = 0; i < transform_values.size(); ++i) {
        const size_t line = i / values_per_line + 1;
        if (i > 0 && i % values_per_line == 0 &&
            (!text.ExpectEnd() || !text.NextLineExpecting(line_name + std::to_string(line))))
            return false;
        if (!text.ReadFixed(transform_values[i].name, transform.*transform_values[i].value))
            return false;
    }
    return true;
}

bool print_transform(std::string line, const std::string& line_name, const layer_transform& transform,
                     const std::string& end = {})
{
    for (size_t i = 0; i < transform_values.size(); ++i) {
        if (i > 0 && i % values_per_line == 0) {
            script_print_line(line);
            line = line_name + std::to_string(i / values_per_line + 1);
        }
        char value[60];
        std::snprintf(value, sizeof value, " %s %8.5f", transform_values[i].name,
                      transform.*transform_values[i].value / 65536.0);
        line += value;
    }
    return script_print_line(line + end);
}

bool get_transform(ScriptSession& session, layer_transform& transform)
{
    return std::ranges::all_of(
        transform_values, [&](const TransformValue& one) { return session_get_long(session, transform.*one.value); });
}

void put_transform(ScriptSession& session, const layer_transform& transform)
{
    for (const TransformValue& one : transform_values)
        session_put_long(session, transform.*one.value);
}

void record_transform_values(const layer_transform& transform)
{
    for (const TransformValue& one : transform_values)
        record_script_long(transform.*one.value);
}

// In another size what is shown keeps its own.
void map_place(const ScriptCall& call, layer_transform& transform)
{
    TNxPoint place = {transform.dest_x, transform.dest_y};
    rect_mapping_map_fixed_point(playback_mapping(call), place);
    transform.dest_x = place.x;
    transform.dest_y = place.y;
}

// --- set_transform

bool parse_set_transform(const ScriptCall& call)
{
    int16_t retain_mask = 0, interpolation = 0;
    layer_transform transform = {};
    if (!call.text->ReadShort("retain_mask", retain_mask, 0, 1) ||
        !call.text->ReadShort("interpolation", interpolation) ||
        !parse_transform(*call.text, "settransform", transform) || !call.text->ExpectEnd())
        return false;
    session_put_header(*call.session, {set_transform_opcode, 0, transform_length});
    session_put_short(*call.session, retain_mask);
    session_put_short(*call.session, interpolation);
    put_transform(*call.session, transform);
    return true;
}

// The record does not know where the source lies: the layer that is changed does.
void play_set_transform(ReferenceSettings settings)
{
    canvas* const document = current_document();
    const cruiser* const current = document ? document->current_layer : nullptr;
    if (!current || !reference_frame(*current))
        return;
    const layer_transform& now = static_cast<const layer&>(*current).transform;
    settings.transform.source_x = now.source_x;
    settings.transform.source_y = now.source_y;
    transform_invert(settings.transform);
    apply_transform_to_current_layer(*document, settings);
}

bool set_transform_command(const ScriptCall& call)
{
    int16_t retain_mask = 0, interpolation = 0;
    layer_transform transform = {};
    const auto read = [&] {
        return session_get_short(*call.session, retain_mask) && session_get_short(*call.session, interpolation) &&
               get_transform(*call.session, transform);
    };
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("set_transform", set_transform_command);
        register_script_opcode(set_transform_opcode, set_transform_command, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        return parse_set_transform(call);
    case ScriptMode::PrintText:
        return read() && print_transform("set_transform retain_mask " + std::to_string(retain_mask) +
                                             " interpolation " + std::to_string(interpolation),
                                         "settransform", transform);
    case ScriptMode::PlayBack:
        if (!read())
            return false;
        map_place(call, transform);
        play_set_transform({transform, retain_mask != 0, uint16_t(interpolation != 0)});
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

// --- place. The size of what was placed is told since the file may be missing; older scripts don't tell it.

struct PlaceRecord {
    int16_t retain_mask = 0, pyramid = 0;
    layer_transform transform = {};
    std::string path = {};
    int16_t height = 0, width = 0;

    int32_t Length() const { return transform_length + pstring_size(path) + (height > 0 ? size_length : 0); }
};

void put_place(ScriptSession& session, const PlaceRecord& record)
{
    session_put_header(session, {place_opcode, 0, record.Length()});
    session_put_short(session, record.retain_mask);
    session_put_short(session, record.pyramid);
    put_transform(session, record.transform);
    session_put_text(session, record.path);
    if (record.height <= 0)
        return;
    session_put_short(session, record.height);
    session_put_short(session, record.width);
}

bool get_place(const ScriptCall& call, PlaceRecord& record)
{
    ScriptSession& session = *call.session;
    if (call.header.length <= transform_length || !session_get_short(session, record.retain_mask) ||
        !session_get_short(session, record.pyramid) || !get_transform(session, record.transform) ||
        !session_get_text(session, record.path))
        return false;
    return call.header.length < record.Length() + size_length ||
           (session_get_short(session, record.height) && session_get_short(session, record.width));
}

bool parse_place(const ScriptCall& call)
{
    ScriptTextCursor& text = *call.text;
    PlaceRecord record;
    if (!text.ReadName(record.path) || !text.ReadShort("retain_mask", record.retain_mask, 0, 1) ||
        !text.ReadShort("pyramid", record.pyramid) || !parse_transform(text, "place", record.transform))
        return false;
    if (text.MatchKeyword("height") && (!text.ReadShort("", record.height, 1, max_picture_side) ||
                                        !text.ReadShort("width", record.width, 1, max_picture_side)))
        return false;
    if (!text.ExpectEnd())
        return false;
    put_place(*call.session, record);
    return true;
}

bool print_place(const PlaceRecord& record)
{
    const std::string size = " height " + std::to_string(record.height) + " width " + std::to_string(record.width);
    return print_transform("place " + script_quoted(record.path) + " retain_mask " +
                               std::to_string(record.retain_mask) + " pyramid " + std::to_string(record.pyramid),
                           "place", record.transform, record.height > 0 ? size : "");
}

void play_place(PlaceRecord record)
{
    transform_invert(record.transform);
    place_file_by_path(*current_document(), record.path,
                       {record.transform, record.retain_mask != 0, record.pyramid != 0, record.height, record.width});
}

bool place_command(const ScriptCall& call)
{
    PlaceRecord record;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("place", place_command);
        register_script_opcode(place_opcode, place_command, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        return parse_place(call);
    case ScriptMode::PrintText:
        return get_place(call, record) && print_place(record);
    case ScriptMode::PlayBack:
        if (!get_place(call, record))
            return false;
        map_place(call, record.transform);
        play_place(record);
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

// --- Without values

bool free_transform_command(const ScriptCall& call)
{
    return run_bare_script_command(call, free_transform_record, free_transform_command, free_transform_current_layer);
}

bool commit_command(const ScriptCall& call)
{
    return run_bare_script_command(call, commit_record, commit_command, [] {
        if (const canvas* const document = current_document())
            commit_reference_layer(document->current_layer);
    });
}

const ScriptCommands commands = {free_transform_command, commit_command, set_transform_command, place_command};

} // namespace

void record_set_transform(const ReferenceSettings& settings)
{
    layer_transform transform = settings.transform;
    transform.source_x = transform.source_y = 0;
    record_script_header({set_transform_opcode, 0, transform_length});
    record_script_short(settings.retain_mask);
    record_script_short(int16_t(settings.interpolation));
    record_transform_values(transform);
}

void record_place(const TNxStringUTF8& path, const Placement& where)
{
    const PlaceRecord record = {where.retain_mask, where.pyramid, where.transform,
                                path.GetUTF8(),    where.height,  where.width};
    carry_file(record.path);
    record_with([&](ScriptSession& session) { put_place(session, record); });
}
