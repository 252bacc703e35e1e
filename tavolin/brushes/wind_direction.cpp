#include "tavolin/brushes/wind_direction.h"

#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/brushes/variant_swap.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/scripts/value_descriptors.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numbers>

namespace
{

constexpr uint16_t wind_opcode = 320;
constexpr float full_turn = float(2 * std::numbers::pi);

// The float stands in the record as its bits.
void put_wind_direction(ScriptSession& session, float direction)
{
    session_put_header(session, {wind_opcode, 0, 12});
    session_put_long(session, std::bit_cast<int32_t>(direction));
}

bool get_wind_direction(ScriptSession& session, float& direction)
{
    int32_t bits = 0;
    if (!session_get_long(session, bits))
        return false;
    const float value = std::bit_cast<float>(bits);
    direction = std::isfinite(value) ? std::clamp(value, 0.0f, full_turn) : 0;
    return true;
}

bool wind_command(const ScriptCall& call)
{
    double value = 0;
    float direction = 0;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("wind_direction", wind_command);
        register_script_opcode(wind_opcode, wind_command, ScriptNeeds::Nothing);
        return true;
    case ScriptMode::ParseText:
        if (!call.text->ReadDouble("", value, 0, full_turn) || !call.text->ExpectEnd())
            return false;
        put_wind_direction(*call.session, float(value));
        return true;
    case ScriptMode::PrintText:
        if (!get_wind_direction(*call.session, direction))
            return false;
        return script_print_line("wind_direction " + std::to_string(direction));
    case ScriptMode::PlayBack:
        if (!get_wind_direction(*call.session, direction))
            return false;
        set_wind_direction(direction);
        return true;
    case ScriptMode::Describe:
        script_describe_float_pair("value", session_tell(*call.session), 0, full_turn);
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

const ScriptCommands commands = {wind_command};

} // namespace

void set_wind_direction(float direction)
{
    brush_in_hand().diffuse_direction = std::clamp(direction, 0.0f, full_turn);
    uint8_t text[256];
    string_to_pstring(wind_direction_text(), text);
    SetObjectsText(objects::wind_degrees, text, true);
    RedrawObjects(objects::wind_direction, true);
}

void record_wind_direction(float direction, ScriptSession* session)
{
    const auto put = [direction](ScriptSession& to) { put_wind_direction(to, direction); };
    session ? put(*session) : record_with(put);
}

void commit_wind_direction()
{
    record_wind_direction(brush_in_hand().diffuse_direction);
}

std::string wind_direction_text()
{
    constexpr long last_degree = 359;
    const double degrees = brush_in_hand().diffuse_direction * 180 / std::numbers::pi;
    return std::to_string(std::clamp(std::lround(degrees), 0L, last_degree));
}
