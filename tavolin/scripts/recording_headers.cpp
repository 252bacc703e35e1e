#include "tavolin/scripts/recording_headers.h"

#include "bristlon/engine/engine.h"
#include "bristlon/shared/random.h"
#include "bristlon/store/mixing.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/selection.h"
#include "tavolin/scripts/missing_parts.h"
#include "tavolin/scripts/number_commands.h"
#include "tavolin/scripts/painters_scripts.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_storage.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/scripts/value_descriptors.h"
#include "tavolin/upcalls/document_windows.h"

#include <algorithm>
#include <map>
#include <utility>

namespace
{

enum HeaderOpcode : uint16_t {
    kStartTime = 11,
    kEndTime = 12,
    kArtistName = 13,
    kPlaybackSession = 47,
    kReferenceRectangle = 54,
    kViewAngle = 80,
    kInstruction = 81,
    kStartRandom = 105,
    kIsDaubery3 = 132,
    kVersion = 263,
};

constexpr uint16_t quiet = ScriptNeeds::Quiet;

// --- start_time and end_time: seven numbers, year to second and the day of the week

constexpr int32_t time_size = 14;

std::array<int16_t, 7> numbers_of(const DateParts& time)
{
    return {time.year, time.month, time.day, time.hour, time.minute, time.second, time.weekday};
}

// The program records from its start on.
uint32_t first_recorded_time()
{
    static const uint32_t first = GetDateTime(nullptr);
    return first;
}

// Of the script whose headers are played.
bool& began_in_earlier_session()
{
    static bool earlier = false;
    return earlier;
}

void record_time(uint16_t opcode)
{
    first_recorded_time();
    DateParts now = {};
    SecondsToDate(GetDateTime(nullptr), &now);
    record_script_header({opcode, 0, 8 + time_size});
    record_script_bytes(numbers_of(now).data(), time_size, ScriptValueType::Shorts);
}

bool get_time(ScriptSession& session, DateParts& time)
{
    std::array<int16_t, 7> numbers;
    if (!session_get_bytes(session, numbers.data(), time_size, ScriptValueType::Shorts))
        return false;
    time = {numbers[0], numbers[1], numbers[2], numbers[3], numbers[4], numbers[5], numbers[6]};
    return true;
}

void describe_time(const ScriptCall& call)
{
    struct Part {
        const char* name;
        int16_t least, most;
    };
    constexpr Part parts[] = {{"year", 1904, 2040}, {"month", 1, 12},  {"day", 1, 31},   {"hour", 0, 23},
                              {"minute", 0, 59},    {"second", 0, 59}, {"weekday", 1, 7}};
    for (const Part& part : parts) {
        script_describe_short_pair(part.name, session_tell(*call.session), part.least, part.most);
        int16_t unused;
        session_get_short(*call.session, unused);
    }
}

template <uint16_t opcode>
bool time_command(const ScriptCall& call)
{
    constexpr const char* keyword = opcode == kStartTime ? "start_time" : "end_time";
    DateParts time = {};
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword(keyword, time_command<opcode>);
        register_script_opcode(opcode, time_command<opcode>, quiet);
        return true;
    case ScriptMode::ParseText:
        if (!script_read_date_time(*call.text, time))
            return false;
        session_put_header(*call.session, {opcode, 0, 8 + time_size});
        session_put_bytes(*call.session, numbers_of(time).data(), time_size, ScriptValueType::Shorts);
        return true;
    case ScriptMode::PrintText:
        return get_time(*call.session, time) &&
               script_print_line(std::string(keyword) + " " + script_date_time_text(time));
    case ScriptMode::PlayBack:
        if (!get_time(*call.session, time))
            return false;
        if (call.node)
            call.node->is_recording = true;
        if (opcode == kStartTime)
            began_in_earlier_session() = DateToSeconds(&time) < first_recorded_time();
        return true;
    case ScriptMode::Describe:
        describe_time(call);
        return true;
    }
    return false;
}

// --- Commands with one short text

using PlayName = bool (*)(const std::string& name, ScriptPlaybackNode& node);

struct NameCommand {
    const char* keyword;
    uint16_t opcode;
    uint16_t needs;
    PlayName play_back;
    const char* second_keyword = nullptr; // of the same record, told by bit 0
    PlayName play_second = nullptr;
};

// Whoever plays a script that plays itself would never see its end.
bool play_named_script(const std::string& name, ScriptPlaybackNode& node)
{
    constexpr int deepest = 12;
    constexpr int16_t too_deep = 557;
    if (running_playbacks() >= deepest) {
        show_alert_message(too_deep);
        request_playback_stop();
        return false;
    }
    if (std::unique_ptr<ScriptSession> script = open_script_named(name))
        playback_start(std::move(script), node.mode);
    else
        note_missing_script(name);
    return true;
}

bool read_only(const std::string&, ScriptPlaybackNode&)
{
    return true;
}

// Those that were never saved are none that the script knows, even if they are called "Untitled 1", too.
void set_new_pictures_apart(ScriptPlaybackNode& node)
{
    for (canvas* const document : open_documents())
        if (!document->from_file)
            node.pictures.emplace("\n" + std::to_string(node.pictures.size()), document); // no picture is called so
}

bool know_picture_by(const std::string& name, ScriptPlaybackNode& node)
{
    if (std::exchange(began_in_earlier_session(), false))
        set_new_pictures_apart(node);
    if (!node.missing_picture)
        node.pictures[name] = current_document();
    else if (name != *node.missing_picture) // the script has made it from what is missing
        node.pictures.emplace(name, nullptr);
    return true;
}

constexpr NameCommand name_commands[] = {
    {"artist_name", kArtistName, quiet, read_only, "picture_name", know_picture_by},
    {"playback_session", kPlaybackSession, ScriptNeeds::Nothing, play_named_script},
    {"instruction_string", kInstruction, ScriptNeeds::Nothing, read_only},
};

void put_name(ScriptSession& session, uint16_t opcode, bool second, const std::string& name)
{
    session_put_header(session, {opcode, second, 8 + pstring_size(name)});
    session_put_text(session, name);
}

template <size_t row>
bool name_command(const ScriptCall& call)
{
    constexpr const NameCommand& command = name_commands[row];
    const bool second = command.second_keyword && call.header.word2 & 1;
    const char* const keyword = second ? command.second_keyword : command.keyword;
    std::string name;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword(command.keyword, name_command<row>);
        if (command.second_keyword)
            register_script_keyword_unique(command.second_keyword, name_command<row>, true);
        register_script_opcode(command.opcode, name_command<row>, command.needs);
        return true;
    case ScriptMode::ParseText:
        if (!call.text->ReadName(name) || !call.text->ExpectEnd())
            return false;
        put_name(*call.session, command.opcode, call.first_mark, name);
        return true;
    case ScriptMode::PrintText:
        return session_get_text(*call.session, name) && script_print_name(keyword, name);
    case ScriptMode::PlayBack:
        return session_get_text(*call.session, name) &&
               (second ? command.play_second : command.play_back)(name, *call.node);
    case ScriptMode::Describe:
        script_describe_bytes(keyword, session_tell(*call.session), call.header.PayloadSize());
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

// --- playback_reference_rectangle: what was selected when the recording began

constexpr ScriptNumberField rectangle_fields[] = {{"top", ScriptNumber::Short, -32767, 32767},
                                                  {"left", ScriptNumber::Short, -32767, 32767},
                                                  {"bottom", ScriptNumber::Short, -32767, 32767},
                                                  {"right", ScriptNumber::Short, -32767, 32767}};
constexpr NumberScriptCommand rectangle_record = {"playback_reference_rectangle", kReferenceRectangle,
                                                  ScriptNeeds::Picture | quiet, rectangle_fields};

bool rectangle_command(const ScriptCall& call)
{
    return run_number_script_command(call, rectangle_record, rectangle_command, [&](ScriptNumbers numbers) {
        const Rect recorded = {int16_t(numbers[0]), int16_t(numbers[1]), int16_t(numbers[2]), int16_t(numbers[3])};
        const canvas* const document = current_document();
        bool is_rectangle = false;
        const bool selected = document && picture_has_selection(document, &is_rectangle) && is_rectangle;
        call.node->mapping = selected ? make_rect_mapping(recorded, document->mask_bounds) : RectMapping{};
        call.node->mapped_picture = document;
        if (selected) // what follows is recorded as mapped; else in the size of the recording around this one
            record_reference_rectangle(document->mask_bounds);
    });
}

// --- painted_from

constexpr ScriptNumberField origin_fields[] = {{"h"}, {"v"}};
constexpr NumberScriptCommand origin_record = {"painted_from", 362, ScriptNeeds::Picture | quiet, origin_fields};

bool origin_command(const ScriptCall& call)
{
    return run_number_script_command(call, origin_record, origin_command, [&call](ScriptNumbers told) {
        if (call.node)
            call.node->painted_from = Point{int16_t(told[1]), int16_t(told[0])};
    });
}

// --- view_rot_angle: of older scripts. The text has the angle in quotes, or as the number that is stored.

bool parse_angle(ScriptTextCursor& text, Fixed& angle)
{
    std::string quoted;
    if (text.AtEnd() || !text.ScanQuoted(quoted))
        return text.ReadLong({}, angle);
    return ScriptTextCursor(quoted).ReadFixed({}, angle) || text.Fail(ScriptTextError::NotANumber);
}

bool angle_command(const ScriptCall& call)
{
    constexpr Fixed full_turn = 411776;
    Fixed angle = 0;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("view_rot_angle", angle_command);
        register_script_opcode(kViewAngle, angle_command, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        if (!parse_angle(*call.text, angle) || !call.text->ExpectEnd())
            return false;
        session_put_header(*call.session, {kViewAngle, 0, 12});
        session_put_long(*call.session, angle);
        return true;
    case ScriptMode::PrintText:
        return session_get_long(*call.session, angle) &&
               script_print_line("view_rot_angle " + script_quoted(std::to_string(angle / 65536.0)));
    case ScriptMode::PlayBack:
        return session_get_long(*call.session, angle);
    case ScriptMode::Describe:
        script_describe_long("angle", session_tell(*call.session), 0, full_turn);
        return session_get_long(*call.session, angle);
    }
    return false;
}

// --- start_random: the states of both generators; older scripts know the first one only

constexpr int32_t random_size = 16;

struct RandomStart {
    int32_t seed = 0;
    std::optional<int32_t> brushes;
};

RandomStart present_random_start()
{
    return {random_state(), brush_random_state()};
}

void start_random_numbers(const RandomStart& start)
{
    random_seed(start.seed);
    bristlon::set_stroke_number(0); // which paint is rounded by
    if (start.brushes)
        restart_brushes(*start.brushes);
    random_seed(start.seed); // the brush in hand may have taken some
}

void record_random(const RandomStart& start)
{
    record_script_header({kStartRandom, 0, random_size});
    record_script_long(start.seed);
    record_script_long(start.brushes.value_or(brush_random_state()));
}

bool get_random_start(const ScriptCall& call, RandomStart& start)
{
    if (!session_get_long(*call.session, start.seed))
        return false;
    if (call.header.length < random_size)
        return true;
    start.brushes = 0;
    return session_get_long(*call.session, *start.brushes);
}

bool parse_random_start(const ScriptCall& call)
{
    RandomStart start;
    if (!call.text->ReadLong({}, start.seed))
        return false;
    if (!call.text->AtEnd()) {
        start.brushes = 0;
        if (!call.text->ReadLong({}, *start.brushes) || !call.text->ExpectEnd())
            return false;
    }
    session_put_header(*call.session, {kStartRandom, 0, random_size});
    session_put_long(*call.session, start.seed);
    session_put_long(*call.session, start.brushes.value_or(start.seed));
    return true;
}

bool print_random_start(const RandomStart& start)
{
    return script_print_line("start_random " + std::to_string(start.seed) +
                             (start.brushes ? " " + std::to_string(*start.brushes) : ""));
}

void describe_random_start(const ScriptCall& call)
{
    for (int32_t left = call.header.PayloadSize(), unused = 0; left >= 4; left -= 4) {
        script_describe_long_range("random_numbers", session_tell(*call.session));
        session_get_long(*call.session, unused);
    }
}

bool random_command(const ScriptCall& call)
{
    RandomStart start;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("start_random", random_command);
        register_script_opcode(kStartRandom, random_command, quiet);
        return true;
    case ScriptMode::ParseText:
        return parse_random_start(call);
    case ScriptMode::PrintText:
        return get_random_start(call, start) && print_random_start(start);
    case ScriptMode::PlayBack:
        if (!get_random_start(call, start))
            return false;
        if (call.node)
            call.node->is_recording = true; // older programs tell no time
        start_random_numbers(start);
        record_random(start);
        return true;
    case ScriptMode::Describe:
        describe_random_start(call);
        return true;
    }
    return false;
}

// --- is_daubery_3 and script_version_number

bool daubery_3_command(const ScriptCall& call)
{
    constexpr BareScriptCommand command = {"is_daubery_3", kIsDaubery3, quiet};
    return run_bare_script_command(call, command, daubery_3_command, record_is_daubery_3);
}

constexpr ScriptNumberField version_fields[] = {
    {"version", ScriptNumber::Short, written_script_version, written_script_version}};
constexpr NumberScriptCommand version_record = {"script_version_number", kVersion, quiet, version_fields};

bool version_command(const ScriptCall& call)
{
    return run_number_script_command(call, version_record, version_command, [&](ScriptNumbers numbers) {
        const auto version = int16_t(numbers[0]);
        call.node->script_version = version == written_script_version ? newest_script_version : version;
        record_script_numbers(version_record, {version});
    });
}

const ScriptCommands commands = {time_command<kStartTime>, time_command<kEndTime>, name_command<0>, name_command<1>,
                                 name_command<2>,          rectangle_command,      origin_command,  angle_command,
                                 random_command,           daubery_3_command,      version_command};

} // namespace

bool is_unknown_switch(const ScriptRecordHeader& header)
{
    const ScriptControl& control = script_control(header.word2 & 0xFF);
    return header.opcode == control_short_opcode && !control.proc && !control.wide && !control.reserved;
}

void record_script_version()
{
    record_script_numbers(version_record, {written_script_version});
}

void record_is_daubery_3()
{
    record_script_opcode(kIsDaubery3);
}

void record_artist_name()
{
    record_script_pstring(kArtistName, {});
}

std::string told_picture_name(const canvas& document)
{
    struct Told {
        std::string called, told;
    };
    static std::map<const canvas*, Told> all;
    std::erase_if(all, [](const auto& one) {
        const std::vector<canvas*>& open = open_documents();
        return std::ranges::find(open, one.first) == open.end() || one.second.called != one.first->file_name.GetUTF8();
    });
    if (const auto known = all.find(&document); known != all.end())
        return known->second.told;
    const std::string called = document.file_name.GetUTF8();
    std::string told = called;
    const auto is_taken = [&](const auto& one) { return one.second.told == told; };
    for (int number = 2; std::ranges::any_of(all, is_taken); ++number)
        told = called + " (" + std::to_string(number) + ")";
    all[&document] = {called, told};
    return told;
}

void record_picture_name()
{
    if (const canvas* const document = current_document())
        record_with([&](ScriptSession& session) {
            put_name(session, kArtistName, true, told_picture_name(*document));
            session.storage->known_pictures.insert(document);
        });
}

void record_start_time()
{
    record_time(kStartTime);
}

void record_end_time()
{
    record_time(kEndTime);
}

void record_reference_rectangle(const Rect& selected)
{
    record_script_numbers(rectangle_record, {selected.top, selected.left, selected.bottom, selected.right});
}

void record_painted_from(Point origin)
{
    record_script_numbers(origin_record, {origin.h, origin.v});
}

std::optional<RecordingInfo> read_recording_info(ScriptSession& script)
{
    constexpr int headers = 6;
    std::optional<std::string> time, artist;
    ScriptRecordHeader header;
    for (int i = 0; i < headers && session_get_header(script, header) == ScriptRead::Done; ++i) {
        DateParts start = {};
        std::string name;
        if (header.opcode == kStartTime && get_time(script, start))
            time = script_date_time_text(start, "", ", ");
        else if (header.opcode == kArtistName && !(header.word2 & 1) && session_get_text(script, name))
            artist = name;
        else
            session_skip_record(script, header);
    }
    return time && artist ? std::optional(RecordingInfo{*time, *artist}) : std::nullopt;
}

void record_start_random()
{
    const RandomStart start = present_random_start();
    start_random_numbers(start);
    record_random(start);
}
