#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/views/tools/transform_tool.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>

// What the transform tool did, in scripts. Playing it back needs that tool, which the script has chosen before.

namespace
{

constexpr uint16_t transform_opcode = 346;
constexpr int32_t record_length = 130;
constexpr double farthest = 128000;

// The record's option, by its bits.
enum TransformOption : int16_t { kCentrePlaced = 1, kOfCopy = 2, kOfTile = 4, kAllOptions = 7 };

struct TransformRecord {
    quad_point centre;
    int16_t option = 0;
    std::array<quad_point, 4> corners;

    // In the order of the stream.
    template <class Real, class Short>
    bool ForEach(const Real& real, const Short& number)
    {
        return real(centre.x) && real(centre.y) && number(option) &&
               std::ranges::all_of(corners, [&](quad_point& corner) { return real(corner.x) && real(corner.y); });
    }
};

void put_record(ScriptSession& session, TransformRecord record)
{
    session_put_header(session, {transform_opcode, 0, record_length});
    record.ForEach(
        [&](double value) {
            session_put_double(session, value);
            return true;
        },
        [&](int16_t value) {
            session_put_short(session, value);
            return true;
        });
}

bool get_record(ScriptSession& session, TransformRecord& record)
{
    return record.ForEach(
        [&](double& value) {
            const bool found = session_get_double(session, value) && !std::isnan(value);
            value = std::clamp(value, -farthest, farthest);
            return found;
        },
        [&](int16_t& value) { return session_get_short(session, value); });
}

std::string corner_name(int corner, char axis)
{
    return "p" + std::to_string(corner) + axis;
}

bool parse_record(const ScriptCall& call)
{
    ScriptTextCursor& text = *call.text;
    const auto read = [&](const std::string& name, double& value) {
        return text.ReadDouble(name, value, -farthest, farthest);
    };
    TransformRecord record;
    if (!text.ExpectKeyword("center") || !read("x", record.centre.x) || !read("y", record.centre.y))
        return false;
    if (text.MatchKeyword("option") && !text.ReadShort("", record.option, 0, kAllOptions))
        record.option = kCentrePlaced; // the word alone
    for (int i = 0; i < 4; ++i)
        if (!read(corner_name(i, 'x'), record.corners[size_t(i)].x) ||
            !read(corner_name(i, 'y'), record.corners[size_t(i)].y))
            return false;
    if (!text.ExpectEnd())
        return false;
    put_record(*call.session, record);
    return true;
}

std::string place_text(const std::string& x_name, const std::string& y_name, quad_point place)
{
    char text[100];
    std::snprintf(text, sizeof text, "%s %8.3f %s %8.3f ", x_name.c_str(), place.x, y_name.c_str(), place.y);
    return text;
}

bool print_record(const TransformRecord& record)
{
    std::string line = "transform center " + place_text("x", "y", record.centre);
    if (record.option)
        line += "option " + std::to_string(record.option) + ' ';
    for (int i = 0; i < 4; ++i)
        line += place_text(corner_name(i, 'x'), corner_name(i, 'y'), record.corners[size_t(i)]);
    return script_print_line(line);
}

void play_record(TransformRecord record, const RectMapping& mapping)
{
    Tools::CTransformTool* const tool = Tools::current_transform_tool();
    if (!tool || !tool->CanPlayTransform(record.option & kOfTile))
        return;
    rect_mapping_map_double_point(mapping, record.centre.x, record.centre.y);
    for (quad_point& corner : record.corners)
        rect_mapping_map_double_point(mapping, corner.x, corner.y);
    transform_quad quad = tool->Quad();
    quad.corners = record.corners;
    quad.centre = record.centre;
    quad.centre_placed = record.option & kCentrePlaced;
    quad_round_corners(quad);
    tool->ApplyRecordedTransform(quad, record.option & kOfCopy);
}

bool transform_command(const ScriptCall& call)
{
    TransformRecord record;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("transform", transform_command);
        register_script_opcode(transform_opcode, transform_command, ScriptNeeds::Picture);
        set_script_opcode_flags(transform_opcode, ScriptAttributes::LeavesTool);
        return true;
    case ScriptMode::ParseText:
        return parse_record(call);
    case ScriptMode::PrintText:
        return get_record(*call.session, record) && print_record(record);
    case ScriptMode::PlayBack:
        if (!get_record(*call.session, record))
            return false;
        play_record(record, playback_mapping(call));
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

const ScriptCommands commands = {transform_command};

} // namespace

void record_transform(const transform_quad& quad, const FreeTransform& applied)
{
    const auto option = int16_t((quad.centre_placed ? kCentrePlaced : 0) | (applied.KeepsSource() ? kOfCopy : 0) |
                                (applied.IsOfTile() ? kOfTile : 0));
    TransformRecord record = {quad.centre, option, quad.corners};
    record_script_header({transform_opcode, 0, record_length});
    record.ForEach(
        [](double value) {
            record_script_double(value);
            return true;
        },
        [](int16_t value) {
            record_script_short(value);
            return true;
        });
}
