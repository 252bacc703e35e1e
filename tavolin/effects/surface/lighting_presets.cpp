#include "tavolin/effects/surface/lighting_presets.h"

#include "platform/drawing/bitmap.h"
#include "tavolin/base/dialogs/name_entry.h"
#include "tavolin/materials/resource_library.h"
#include "tavolin/upcalls/library_kinds.h"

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
    return path && open_lighting_library(*path);
}

bool open_lighting_library(const std::wstring& path)
{
    return library().Open(path);
}

std::vector<std::string> lighting_names()
{
    return library().ItemNames();
}

std::optional<Lighting> load_lighting_preset(const std::string& name)
{
    return read_lighting(library().Read(name));
}

std::optional<std::string> ask_preset_name(const std::string& proposed)
{
    const auto is_taken = [](const std::string& name) { return std::ranges::count(lighting_names(), name) > 0; };
    return ask_item_name(proposed, is_taken, "Replace Lighting");
}

bool save_lighting_preset(const std::string& name, const Lighting& lighting, const NativeBitmap& picture)
{
    return library().Write(name, write_lighting(lighting)) && library().WritePicture(name, 'LITP', picture);
}

std::shared_ptr<const NativeBitmap> lighting_picture(std::span<const uint8_t> record, int16_t side)
{
    const std::optional<Lighting> lighting = read_lighting(record);
    if (!lighting)
        return nullptr;
    const LitArea white(*lighting, {0, 0, side, side});
    auto picture = std::make_shared<NativeBitmap>(side, side);
    for (int v = 0; v < side; ++v) {
        const std::span<uint32_t> row(picture->Row(v), side);
        std::ranges::fill(row, 0xFFFFFFFF);
        white.Light(v, 0, row);
    }
    return picture;
}
