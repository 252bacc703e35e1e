#include "tavolin/effects/tonal/correct_colours.h"

#include "tavolin/base/toolbox/progress.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/effects/tonal/correction_dialog.h"
#include "tavolin/scripts/hex_data.h"
#include "tavolin/scripts/script_text.h"

#include <algorithm>

namespace
{

constexpr const char* keyword = "correct_colors";
constexpr uint16_t opcode = 220;
constexpr int16_t progress_title = 10;
constexpr int32_t table_size = 256;
constexpr ScriptRecordHeader header = {opcode, 0, 8 + 4 * table_size};
constexpr ToneTable ToneTables::*record_order[] = {&ToneTables::red, &ToneTables::green, &ToneTables::blue,
                                                   &ToneTables::transparency};

void run_correct_colors(const ToneTables& tables)
{
    if (!run_effect({opcode, progress_title}, map_tones(tables)))
        return;
    record_script_header(header);
    for (const auto table : record_order)
        record_script_bytes((tables.*table).data(), table_size, ScriptValueType::Bytes);
}

bool parse(const ScriptCall& call)
{
    ToneTables tables;
    if (!call.text->ExpectEnd())
        return false;
    for (const auto table : record_order) {
        std::vector<uint8_t> bytes;
        if (!script_read_hex_data(*call.text, table_size, bytes))
            return false;
        std::ranges::copy(bytes, (tables.*table).begin());
    }
    session_put_header(*call.session, header);
    for (const auto table : record_order)
        session_put_bytes(*call.session, (tables.*table).data(), table_size, ScriptValueType::Bytes);
    return true;
}

bool correct_colors_script(const ScriptCall& call)
{
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword(keyword, correct_colors_script);
        register_script_opcode(opcode, correct_colors_script, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        return parse(call);
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    default:
        break;
    }
    ToneTables tables;
    for (const auto table : record_order)
        if (!session_get_bytes(*call.session, (tables.*table).data(), table_size, ScriptValueType::Bytes))
            return false;
    if (call.mode == ScriptMode::PlayBack) {
        run_correct_colors(tables);
        return !progress_was_cancelled();
    }
    constexpr size_t bytes_a_line = 32;
    script_print_line(keyword);
    for (const auto table : record_order)
        script_print_hex_data(tables.*table, bytes_a_line);
    return true;
}

const ScriptCommands commands = {correct_colors_script};

} // namespace

void correct_colors_command()
{
    if (const std::optional<ToneTables> tables = ask_for_correction())
        run_correct_colors(*tables);
}
