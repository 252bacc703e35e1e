#include "tavolin/effects/effect_presets.h"

#include "platform/toolbox/memory.h"
#include "platform/toolbox/resources.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/dialogs/name_entry.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/base/toolbox/resource_records.h"

#include <algorithm>

namespace
{

int16_t preset_file()
{
    return GetContentsManager().Record(ContentName::SupportResourceFile).GetRefNum();
}

struct InPresetFile : ResFileScope {
    InPresetFile() : ResFileScope(preset_file()) {}
};

} // namespace

std::vector<std::string> EffectPresets::Names()
{
    std::vector<std::string> names;
    if (preset_file() == -1)
        return names;
    RenewResFile(preset_file());
    const InPresetFile file;
    for (int16_t i = 1; i <= CountResources(m_type); ++i) {
        uint8_t name[256] = {}, shown[256] = {};
        GetResInfo(Get1IndResource(m_type, i), nullptr, nullptr, name);
        CStringSubstitution::Instance().SubstituteAndRemember(name, shown, m_names);
        names.push_back(pstring_to_string(shown));
    }
    std::ranges::sort(names);
    return names;
}

std::string EffectPresets::StoredName(const std::string& name) const
{
    uint8_t stored[256];
    m_names.Lookup(PascalName(name).text, stored);
    return pstring_to_string(stored);
}

// In the current file.
Handle EffectPresets::Find(const std::string& name) const
{
    return Get1NamedResource(m_type, PascalName(StoredName(name)).text);
}

std::vector<uint8_t> EffectPresets::Read(const std::string& name) const
{
    if (preset_file() == -1)
        return {};
    const InPresetFile file;
    const Handle record = Find(name);
    return record && *record ? std::vector<uint8_t>(*record, *record + GetHandleSize(record)) : std::vector<uint8_t>();
}

bool EffectPresets::Save(std::span<const uint8_t> record, int16_t name_dialog, int16_t question) const
{
    constexpr int16_t keep = 2;
    const std::optional<std::string> name = name_entry_dialog({}, name_dialog);
    if (!name || preset_file() == -1)
        return false;
    RenewResFile(preset_file());
    const InPresetFile file;
    if (Find(*name) && caution_alert(question) == keep)
        return false;
    RenewResFile(preset_file()); // other programs may have saved meanwhile
    const Handle before = Find(*name);
    int16_t id = -1;
    const bool is_put = put_resource_bytes(preset_file(), record, m_type, id, StoredName(*name), false);
    if (is_put)
        delete_resource(before);
    if (is_put && save_resource_file(preset_file()))
        return true;
    show_alert_message(message_library_is_full);
    return false;
}

void EffectPresets::Delete(const std::string& name) const
{
    if (preset_file() == -1)
        return;
    RenewResFile(preset_file());
    const InPresetFile file;
    if (const Handle preset = Find(name)) {
        delete_resource(preset);
        if (!save_resource_file(preset_file()))
            show_alert_message(message_not_saved);
    }
}
