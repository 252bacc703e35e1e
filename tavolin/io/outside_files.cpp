#include "tavolin/base/files/file_messages.h"
#include "tavolin/base/files/file_type_table.h"
#include "tavolin/brushes/old_libraries.h"
#include "tavolin/colour/mixer_files.h"
#include "tavolin/effects/surface/lighting_presets.h"
#include "tavolin/io/document_opening.h"
#include "tavolin/materials/gradient_library.h"
#include "tavolin/materials/image_portfolio.h"
#include "tavolin/materials/looks.h"
#include "tavolin/materials/material_libraries.h"
#include "tavolin/materials/paper_library.h"
#include "tavolin/materials/path_library.h"
#include "tavolin/materials/weave_library.h"
#include "tavolin/scripts/painters_scripts.h"
#include "tavolin/upcalls/custom_palettes.h"
#include "tavolin/upcalls/workspaces.h"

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
bool open_library_of(const std::wstring& path)
{
    return open_material_library(kind, path);
}

constexpr struct {
    OSType type;
    bool (*open)(const std::wstring& path);
} owners[] = {
    {'QWPP', open_paper_library},
    {'QWPF', open_path_library},
    {'QWGZ', open_gradient_library},
    {'QWWZ', open_weave_library},
    {'QWLZ', open_lighting_library},
    {'QWPB', open_old_brush_library},
    {'QWBL', open_look_library},
    {'Q4SD', open_or_tell<open_script_library>},
    {'QWSE', open_or_tell<open_script_library>},
    {'PICD', open_portfolio_file},
    {'PATL', open_library_of<MaterialKind::Patterns>},
    {'NOZL', open_library_of<MaterialKind::Nozzles>},
    {'MSWT', open_or_tell<ReadMixerColorsFile>},
    {'SCRT', open_or_tell<ReadMixerPadFile>},
    {'PWS ', open_workspace_archive},
    {'PALF', open_custom_palette_file},
};

} // namespace

bool open_outside_file(const std::wstring& path)
{
    const auto* owner = std::ranges::find(owners, type_of_file_name(path), [](const auto& row) { return row.type; });
    return owner == std::end(owners) ? open_document_by_path(path) : owner->open(path);
}
