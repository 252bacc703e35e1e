#include "tavolin/cloning/underpainting_presets.h"

#include "platform/toolbox/memory.h"
#include "platform/toolbox/resources.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/dialogs/name_entry.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/base/toolbox/resource_records.h"
#include "tavolin/cloning/colour_schemes.h"
#include "tavolin/cloning/photo_painting.h"
#include "tavolin/cloning/underpainting_palette.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace
{

constexpr OSType preset_type = 'UPPS';
constexpr double UnderpaintingValues::*fields[] = {&UnderpaintingValues::brightness, &UnderpaintingValues::contrast,
                                                   &UnderpaintingValues::hue,        &UnderpaintingValues::saturation,
                                                   &UnderpaintingValues::value,      &UnderpaintingValues::smart_blur};
constexpr size_t record_size = std::size(fields) * sizeof(double);

int16_t preset_file()
{
    return GetContentsManager().Record(ContentName::SupportResourceFile).GetRefNum();
}

std::optional<std::vector<UnderpaintingPreset>>& known_presets()
{
    static std::optional<std::vector<UnderpaintingPreset>> presets;
    return presets;
}

std::vector<UnderpaintingPreset> read_presets()
{
    std::vector<UnderpaintingPreset> presets;
    if (preset_file() == -1)
        return presets;
    const ResFileScope file(preset_file());
    for (int16_t i = 1; i <= CountResources(preset_type); ++i) {
        const Handle record = Get1IndResource(preset_type, i);
        if (!record || !*record || GetHandleSize(record) < int64_t(record_size))
            continue;
        uint8_t name[256] = {};
        GetResInfo(record, nullptr, nullptr, name);
        UnderpaintingPreset preset = {pstring_to_string(name), {}};
        const std::span<const uint8_t> bytes(reinterpret_cast<const uint8_t*>(*record), record_size);
        for (size_t field = 0; field < std::size(fields); ++field) {
            const auto value = get_native<double>(bytes, field * sizeof(double));
            if (std::isfinite(value))
                preset.values.*fields[field] = std::clamp(value, -100.0, 100.0);
        }
        presets.push_back(std::move(preset));
    }
    std::ranges::sort(presets, {}, &UnderpaintingPreset::name);
    return presets;
}

void remove_preset(const std::string& name)
{
    const ResFileScope file(preset_file());
    delete_resource(Get1NamedResource(preset_type, PascalName(name).text));
}

UnderpaintingValues with_blur(UnderpaintingValues values, double smart_blur)
{
    values.smart_blur = smart_blur;
    return values;
}

// Photographs keep their smart blur whatever colours they take.
bool is_in_use(const UnderpaintingPreset& preset)
{
    const UnderpaintingValues& now = get_underpainting().values;
    if (!paints_from_photographs())
        return now == preset.values;
    const double blur = now.smart_blur;
    return now == with_blur(preset.values, blur) && !(now == with_blur({}, blur));
}

void presets_changed()
{
    if (!save_resource_file(preset_file()))
        show_alert_message(message_not_saved);
    reload_underpainting_presets();
}

} // namespace

const std::vector<UnderpaintingPreset>& underpainting_presets()
{
    if (!known_presets())
        known_presets() = read_presets();
    return *known_presets();
}

const UnderpaintingPreset* chosen_underpainting_preset()
{
    const auto& presets = underpainting_presets();
    const auto found = std::ranges::find_if(presets, is_in_use);
    return found == presets.end() ? nullptr : &*found;
}

int photograph_colours()
{
    const Underpainting& underpainting = get_underpainting();
    if (underpainting.scheme > 0)
        return first_scheme_colours + underpainting.scheme - 1;
    if (with_blur({}, underpainting.values.smart_blur) == underpainting.values)
        return 0;
    const UnderpaintingPreset* const chosen = chosen_underpainting_preset();
    const int number = chosen ? int(chosen - underpainting_presets().data()) + 1 : 0;
    return number < first_scheme_colours ? number : 0;
}

void set_photograph_colours(int number)
{
    Underpainting& underpainting = get_underpainting();
    const auto& presets = underpainting_presets();
    const bool is_scheme = number >= first_scheme_colours;
    const bool is_preset = !is_scheme && number >= 1 && size_t(number) <= presets.size();
    underpainting.scheme =
        is_scheme ? int16_t(std::min(number - first_scheme_colours + 1, int(colour_scheme_count))) : 0;
    underpainting.values = with_blur(is_preset ? presets[size_t(number) - 1].values : UnderpaintingValues{},
                                     underpainting.values.smart_blur);
}

void reload_underpainting_presets()
{
    known_presets().reset();
    refresh_underpainting_controls();
}

void choose_underpainting_preset(const UnderpaintingValues& values)
{
    Underpainting& underpainting = get_underpainting();
    underpainting.Settle();
    underpainting.values = paints_from_photographs() ? with_blur(values, underpainting.values.smart_blur) : values;
    underpainting.Refresh();
    refresh_underpainting_controls();
}

void add_underpainting_preset()
{
    constexpr int yes = 1;
    const std::optional<std::string> name = name_entry_dialog("", NameKind::Short);
    if (!name || preset_file() == -1)
        return;
    const auto exists = [&name] {
        RenewResFile(preset_file()); // other programs may have saved
        known_presets().reset();
        return std::ranges::count(underpainting_presets(), *name, &UnderpaintingPreset::name) > 0;
    };
    if (exists() && message_box_by_key("Replace Underpainting Preset", MessageBoxType::YesNo) != yes)
        return;
    std::vector<uint8_t> record(record_size);
    for (size_t field = 0; field < std::size(fields); ++field)
        put_native(record, field * sizeof(double), get_underpainting().values.*fields[field]);
    const bool replaces = exists();
    int16_t id = -1;
    if (!put_resource_bytes(preset_file(), record, preset_type, id, *name, false)) {
        show_alert_message(message_library_is_full);
        return;
    }
    if (replaces)
        remove_preset(*name); // the older one comes first
    presets_changed();
}

void delete_underpainting_preset()
{
    constexpr int yes = 2;
    const UnderpaintingPreset* const chosen = chosen_underpainting_preset();
    if (!chosen || message_box_by_key("Delete Underpainting Preset", MessageBoxType::NoYes) != yes)
        return;
    RenewResFile(preset_file());
    remove_preset(chosen->name);
    presets_changed();
}
