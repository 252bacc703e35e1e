#include "tavolin/colour/told_profiles.h"

#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/document/canvas.h"
#include "tavolin/scripts/body_commands.h"
#include "tavolin/scripts/carried_files.h"
#include "tavolin/scripts/number_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"

#include <algorithm>

namespace
{

// What is done and how, the intent, then the profile.
constexpr BodyScriptCommand profile_record = {"color_profile", 360, 0, ScriptNeeds::Picture};
enum ProfileParts : uint16_t { kConverts = 1, kDropsLayers = 2, kManaged = 4, kUntagged = 8 };

void tell(int parts, uint32_t intent, const CMProfile& profile)
{
    BigEndianWriter record;
    record.Add(uint16_t(parts));
    record.Add(intent);
    record.AddBytes(profile.GetBytes());
    record_script_body(profile_record, {{}, record.bytes()});
}

void play(canvas& document, const ScriptBody& body)
{
    constexpr size_t numbers_size = 6;
    constexpr uint32_t last_intent = 3;
    BigEndianReader numbers(body.bytes);
    const auto parts = numbers.Get<uint16_t>();
    const uint32_t intent = std::min(numbers.Get<uint32_t>(), last_intent);
    const auto profile = std::make_shared<CMProfile>();
    if (numbers.ended_early() || !profile->OpenFromMemory(std::span(body.bytes).subspan(numbers_size)) ||
        !profile->IsRGB())
        return;
    if (parts & kConverts)
        convert_to_told_profile(document, profile, intent,
                                parts & kDropsLayers ? ConvertedLayers::Dropped : ConvertedLayers::Kept);
    else
        assign_told_profile(document, {profile, (parts & kManaged) != 0, (parts & kUntagged) != 0});
}

bool profile_command(const ScriptCall& call)
{
    return run_body_script_command(call, profile_record, profile_command, [](const ScriptBody& body) {
        if (canvas* const document = current_document())
            play(*document, body);
        return true;
    });
}

// --- color_settings intent N rgb "NAME" cmyk "NAME"

constexpr uint16_t settings_control = 247;

struct SettingsRecord {
    int16_t intent = 0;
    std::string rgb, cmyk;

    void Put(ScriptSession& session) const
    {
        session_put_header(session,
                           {control_short_opcode, settings_control, 10 + pstring_size(rgb) + pstring_size(cmyk)});
        session_put_short(session, intent);
        session_put_text(session, rgb);
        session_put_text(session, cmyk);
    }
    bool Read(ScriptSession& session)
    {
        return session_get_short(session, intent) && session_get_text(session, rgb) && session_get_text(session, cmyk);
    }
    bool Parse(ScriptTextCursor& text)
    {
        return text.ReadShort("intent", intent, 0, 3) && text.ExpectKeyword("rgb") && text.ReadName(rgb) &&
               text.ExpectKeyword("cmyk") && text.ReadName(cmyk) && text.ExpectEnd();
    }
};

// Those that come with the program are everywhere.
void carry_profile(ScriptSession& session, const CMProfile& profile, const wchar_t* usual)
{
    if (!brings_what_it_uses(session) || profile.GetName() == usual_profile_name(usual))
        return;
    const std::vector<uint8_t> bytes = profile.GetBytes();
    carry_bytes(session, brought_as::profile + wide_to_utf8(profile.GetName()), {bytes.begin(), bytes.end()});
}

std::shared_ptr<const CMProfile> find_told_profile(const std::string& name, const ProfileCatalogue& installed)
{
    auto profile = std::make_shared<CMProfile>();
    if (const auto brought = brought_file(brought_as::profile + name))
        profile->OpenFromMemory({reinterpret_cast<const uint8_t*>(brought->data()), brought->size()});
    if (!profile->IsOpen())
        profile->OpenFromFile(find_path_by_name(installed, utf8_to_w(name)));
    return profile->IsOpen() ? profile : nullptr;
}

void play_settings(const SettingsRecord& record)
{
    ToldColourSettings& told = told_colour_settings();
    told = {find_told_profile(record.rgb, profile_catalogues().rgb),
            find_told_profile(record.cmyk, profile_catalogues().cmyk), record.intent};
    if (told.rgb && !told.rgb->IsRGB())
        told.rgb.reset();
    if (told.cmyk && !told.cmyk->IsCMYK())
        told.cmyk.reset();
    tell_colour_settings();
}

bool settings_command(const ScriptCall& call)
{
    SettingsRecord record;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("color_settings", settings_command);
        register_script_control(settings_control, settings_command, false);
        return true;
    case ScriptMode::ParseText:
        if (!record.Parse(*call.text))
            return false;
        record.Put(*call.session);
        return true;
    case ScriptMode::PrintText:
        return record.Read(*call.session) &&
               script_print_line("color_settings intent " + std::to_string(record.intent) + " rgb " +
                                 script_quoted(record.rgb) + " cmyk " + script_quoted(record.cmyk));
    case ScriptMode::PlayBack:
        if (!record.Read(*call.session))
            return false;
        play_settings(record);
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

// --- convert_placed_colors checked or unchecked

constexpr uint16_t placed_control = 246;
bool converts_placed = false;

bool placed_command(const ScriptCall& call)
{
    return run_switch_script_command(call, {"convert_placed_colors", placed_control}, placed_command, [](bool on) {
        converts_placed = on;
        tell_placed_colours_are_converted(on);
    });
}

const PlaybackWatcher watcher([](PlaybackMode) { converts_placed = false; },
                              [](bool) {
                                  converts_placed = false;
                                  if (!std::exchange(told_colour_settings(), {}).intent)
                                      return;
                                  tell_colour_settings();
                              });

const ScriptCommands commands = {profile_command, settings_command, placed_command};

} // namespace

void assign_told_profile(canvas& document, const DocumentProfile& profile)
{
    {
        const ScriptRecordingPause one_record;
        assign_profile(document, profile);
    }
    tell(profile.managed * kManaged | profile.untagged * kUntagged, 0, *profile.own);
}

bool convert_to_told_profile(canvas& document, const std::shared_ptr<const CMProfile>& profile, uint32_t intent,
                             ConvertedLayers layers)
{
    {
        const ScriptRecordingPause one_record;
        if (!convert_picture_to_profile(document, profile, intent, layers))
            return false;
    }
    tell(kConverts | (layers == ConvertedLayers::Dropped) * kDropsLayers, intent, *profile);
    return true;
}

void tell_colour_settings()
{
    record_with([](ScriptSession& session) {
        const CMProfile &rgb = get_working_rgb_profile(), &cmyk = *default_cmyk_profile();
        carry_profile(session, rgb, usual_rgb_profile);
        carry_profile(session, cmyk, usual_cmyk_profile);
        const int16_t intent = told_colour_settings().intent.value_or(get_cms_intent_setting());
        SettingsRecord{intent, wide_to_utf8(rgb.GetName()), wide_to_utf8(cmyk.GetName())}.Put(session);
    });
}

void tell_placed_colours_are_converted(bool converted)
{
    record_control_short(placed_control, converted);
}

bool placed_colours_are_converted()
{
    return converts_placed;
}
