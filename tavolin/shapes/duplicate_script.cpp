#include "bristlon/shared/fixed_math.h"
#include "tavolin/document/layer_transform.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/shapes/shape_duplicates.h"

#include <cmath>
#include <cstdio>
#include <numbers>

// The transform of duplicated shapes, and how scripts tell it.

namespace
{

constexpr uint16_t duplicate_opcode = 228;
constexpr int32_t duplicate_length = 64;

struct DuplicateRecord {
    double h_offset = 0, v_offset = 0;
    Fixed h_scale = 0x10000, v_scale = 0x10000;
    double slant = 0, angle = 0; // degrees
};

bool get_duplicate(ScriptSession& session, DuplicateRecord& record)
{
    return session_get_double(session, record.h_offset) && session_get_double(session, record.v_offset) &&
           session_get_long(session, record.h_scale) && session_get_long(session, record.v_scale) &&
           session_get_double(session, record.slant) && session_get_double(session, record.angle) &&
           std::isfinite(record.h_offset + record.v_offset + record.slant + record.angle);
}

bool parse_duplicate(const ScriptCall& call)
{
    constexpr double least_scale = 0.01, most_scale = 10;
    ScriptTextCursor& text = *call.text;
    DuplicateRecord record;
    if (!text.ReadDouble("h_offset", record.h_offset) || !text.ReadDouble("v_offset", record.v_offset) ||
        !text.ReadFixed("h_scale", record.h_scale, least_scale, most_scale) ||
        !text.ReadFixed("v_scale", record.v_scale, least_scale, most_scale) ||
        !text.ReadDouble("slant", record.slant, -90, 90) || !text.ReadDouble("angle", record.angle, -360, 360) ||
        !text.ExpectEnd())
        return false;
    ScriptSession& session = *call.session;
    session_put_header(session, {duplicate_opcode, 0, duplicate_length});
    session_put_double(session, record.h_offset);
    session_put_double(session, record.v_offset);
    session_put_long(session, record.h_scale);
    session_put_long(session, record.v_scale);
    session_put_double(session, record.slant);
    session_put_double(session, record.angle);
    return true;
}

bool print_duplicate(const DuplicateRecord& record)
{
    char line[200];
    std::snprintf(line, sizeof line,
                  "set_duplicate_transform h_offset %4.2f v_offset %4.2f h_scale %8.3f v_scale %8.3f slant %4.2f "
                  "angle %4.2f",
                  record.h_offset, record.v_offset, record.h_scale / 65536.0, record.v_scale / 65536.0, record.slant,
                  record.angle);
    return script_print_line(line);
}

bool duplicate_command(const ScriptCall& call)
{
    DuplicateRecord record;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("set_duplicate_transform", duplicate_command);
        register_script_opcode(duplicate_opcode, duplicate_command, ScriptNeeds::Nothing); // it counts for all pictures
        return true;
    case ScriptMode::ParseText:
        return parse_duplicate(call);
    case ScriptMode::PrintText:
        return get_duplicate(*call.session, record) && print_duplicate(record);
    case ScriptMode::PlayBack:
        if (!get_duplicate(*call.session, record))
            return false;
        set_duplicate_transform({record.h_offset, record.v_offset, record.h_scale / 65536.0, record.v_scale / 65536.0,
                                 record.slant, record.angle});
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

void use_duplicate_settings(const DuplicateSettings& settings)
{
    const auto radians = [](double degrees) { return to_fixed(degrees * std::numbers::pi / 180); };
    duplicate_settings() = settings;
    layer_transform& transform = duplicate_transform();
    transform.dest_x = to_fixed(settings.h_offset);
    transform.dest_y = to_fixed(settings.v_offset);
    transform_from_parameters(
        {to_fixed(settings.h_scale), to_fixed(settings.v_scale), radians(settings.angle), radians(settings.slant)},
        transform);
}

const KeptWhilePlaying<duplicate_settings, use_duplicate_settings> painters_duplicates;

const ScriptCommands commands = {duplicate_command};

} // namespace

layer_transform& duplicate_transform()
{
    static layer_transform transform = transform_at({0, 0}, {0x640000, 0x640000});
    return transform;
}

DuplicateSettings& duplicate_settings()
{
    static DuplicateSettings settings;
    return settings;
}

void set_duplicate_transform(const DuplicateSettings& settings)
{
    use_duplicate_settings(settings);
    record_duplicate_transform();
}

void record_duplicate_transform()
{
    const DuplicateSettings& settings = duplicate_settings();
    record_script_header({duplicate_opcode, 0, duplicate_length});
    record_script_double(settings.h_offset);
    record_script_double(settings.v_offset);
    record_script_long(to_fixed(settings.h_scale));
    record_script_long(to_fixed(settings.v_scale));
    record_script_double(settings.slant);
    record_script_double(settings.angle);
}
