#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/brushes/old_libraries.h"
#include "tavolin/colour/mixer_files.h"
#include "tavolin/commands/workspace_menu.h"
#include "tavolin/effects/surface/lighting_presets.h"
#include "tavolin/io/document_opening.h"
#include "tavolin/io/file_messages.h"
#include "tavolin/io/file_type_table.h"
#include "tavolin/materials/gradient_library.h"
#include "tavolin/materials/look_library.h"
#include "tavolin/materials/material_libraries.h"
#include "tavolin/materials/paper_library.h"
#include "tavolin/materials/path_library.h"
#include "tavolin/materials/weave_library.h"
#include "tavolin/scripts/script_libraries.h"

#include <algorithm>

namespace
{

template <bool (*read)(const std::wstring&)>
bool open_or_tell(const std::wstring& path)
{
    const bool good = read(path);
    if (!good)
        tell_file_problem(L"File could not be opened", path);
    return good;
}

template <MaterialKind kind>
bool use_library_of(const std::wstring& path)
{
    return use_library_file(kind, path);
}

constexpr struct {
    OSType type;
    bool (*open)(const std::wstring& path);
} owners[] = {
    {'QWPP', use_paper_library},
    {'QWPF', open_chosen_path_library},
    {'QWGZ', use_gradient_library},
    {'QWWZ', use_weave_library},
    {'QWLZ', use_lighting_library},
    {'QWPB', open_old_brush_library},
    {'QWBL', open_or_tell<use_look_library>},
    {'D4SD', open_or_tell<open_script_library>},
    {'QWSE', open_or_tell<open_script_library>},
    {'PATL', open_or_tell<use_library_of<MaterialKind::Patterns>>},
    {'NOZL', open_or_tell<use_library_of<MaterialKind::Nozzles>>},
    {'MSWT', open_or_tell<ReadMixerColorsFile>},
    {'SCRT', open_or_tell<ReadMixerPadFile>},
    {'PWS ', open_workspace_archive},
};

} // namespace

bool open_outside_file(const std::wstring& path)
{
    const auto* owner = std::ranges::find(owners, type_of_file_name(path), [](const auto& row) { return row.type; });
    return owner == std::end(owners) ? open_document_by_path(path) : owner->open(path);
}
