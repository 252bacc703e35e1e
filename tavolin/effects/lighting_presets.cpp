#include "tavolin/effects/lighting_presets.h"

#include "tavolin/app/dialogs/name_entry.h"
#include "tavolin/app/localization/message_boxes.h"
#include "tavolin/materials/resource_library.h"

#include <algorithm>

namespace
{

ResourceLibrary& library()
{
    static ResourceLibrary lightings(LibraryKind::Lighting, ContentName::LightingLibrary,
                                     "UserLibraries/lighting_file");
    return lightings;
}

} // namespace

bool open_last_lighting_library()
{
    return library().OpenLast();
}

bool run_open_lighting_library()
{
    const std::optional<std::wstring> path = open_library_dialog(LibraryKind::Lighting);
    return path && library().Open(*path);
}

std::vector<std::string> lighting_names()
{
    return library().ItemNames();
}

std::optional<Lighting> load_lighting(const std::string& name)
{
    return read_lighting(library().Read(name));
}

std::optional<std::string> save_lighting(const Lighting& lighting, const std::string& proposed_name)
{
    const std::optional<std::string> name = name_entry_dialog(proposed_name, NameKind::Short);
    if (!name || (std::ranges::count(lighting_names(), *name) > 0 &&
                  message_box_by_key("Replace Lighting", MessageBoxType::NoYes) != 2))
        return {};
    return library().Write(*name, write_lighting(lighting)) ? name : std::nullopt;
}
