#include "tavolin/colour/told_profiles.h"

#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/document/canvas.h"
#include "tavolin/scripts/body_commands.h"

#include <algorithm>

namespace
{

// What is done and how, the intent, then the profile.
constexpr BodyScriptCommand profile_record = {"color_profile", 360, 0, ScriptNeeds::Picture};
enum ProfileParts : uint16_t { kConverts = 1, kDropsLayers = 2, kManaged = 4, kUntagged = 8 };

void tell(int parts, uint32_t intent, const CMProfile& profile)
{
    big_endian_writer record;
    record.Add(uint16_t(parts));
    record.Add(intent);
    record.AddBytes(profile.GetBytes());
    record_script_body(profile_record, {{}, record.bytes()});
}

void play(canvas& document, const ScriptBody& body)
{
    constexpr size_t numbers_size = 6;
    constexpr uint32_t last_intent = 3;
    big_endian_reader numbers(body.bytes);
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

const ScriptCommands commands = {profile_command};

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
