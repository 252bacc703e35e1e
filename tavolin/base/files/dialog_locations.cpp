#include "tavolin/base/files/dialog_locations.h"

#include "platform/settings/folders.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/files/string_map.h"

#include <algorithm>
#include <iterator>

namespace
{

using FirstFolder = FileDialogLocation::FirstFolder;

constexpr wchar_t path_key[] = L"path";

constexpr FileDialogLocation locations[] = {
    {"Papers", FirstFolder::documents}, // stands for whatever is not listed
    {"SketchbookSaveAs", FirstFolder::documents}, {"SketchbookOpen", FirstFolder::documents},
    {"FileSaveAs", FirstFolder::pictures},        {"FileOpen", FirstFolder::pictures},
    {"Movies", FirstFolder::documents},           {"DuridAzar", FirstFolder::documents},
    {"Friskets", FirstFolder::documents},         {"Sessions", FirstFolder::documents},
    {"Weavings", FirstFolder::documents},         {"Gradations", FirstFolder::documents},
    {"Lightings", FirstFolder::documents},        {"BrushLibrary", FirstFolder::documents},
    {"ColorMixerPad", FirstFolder::documents},    {"CustomPalettes", FirstFolder::documents},
    {"BrushLooks", FirstFolder::documents},       {"Nozzles", FirstFolder::documents},
    {"ImagePortfolio", FirstFolder::documents},   {"Patterns", FirstFolder::documents},
    {"KeySets", FirstFolder::documents},          {"WorkspaceArchives", FirstFolder::documents},
    {"ColorMixerColors", FirstFolder::documents}, {"SupportFolder", FirstFolder::support},
};

std::string value_name(const FileDialogLocation& location)
{
    return std::string("Daubery/FileIO/IOLocations/") + location.kind;
}

std::wstring find_first_folder(FirstFolder first)
{
    if (first == FirstFolder::support)
        return GetContentsManager().GetFolderPath(FolderKind::Support);
    const std::wstring folder = user_folder(first == FirstFolder::pictures ? FolderId::pictures : FolderId::documents);
    return folder.empty() ? folder : folder + L'/';
}

} // namespace

std::wstring FileDialogLocation::GetPath() const
{
    StringMap stored;
    DataBinding::read_preference(value_name(*this), stored);
    const auto path = stored.find(path_key);
    return path == stored.end() ? find_first_folder(first) : path->second.GetWide();
}

void FileDialogLocation::SetPath(const std::wstring& folder) const
{
    const std::wstring support = find_first_folder(FirstFolder::support);
    const bool is_own_folder = !support.empty() && folder.starts_with(support);
    if (first == FirstFolder::support || (first == FirstFolder::pictures && is_own_folder))
        return;
    StringMap stored;
    DataBinding::read_preference(value_name(*this), stored);
    stored[path_key] = folder;
    DataBinding::write_preference(value_name(*this), stored);
}

const FileDialogLocation& dialog_location(std::string_view kind)
{
    const auto* found = std::ranges::find_if(locations, [&](const auto& location) { return kind == location.kind; });
    return found == std::end(locations) ? locations[0] : *found;
}

const FileDialogLocation& get_library_location(int16_t library_kind)
{
    static constexpr const char* kinds[] = {"Friskets", "BrushLooks", "Sessions", "ImagePortfolio", "Gradations",
                                            "Weavings", "Lightings",  "Patterns", "Nozzles"};
    constexpr int first = 2;
    const int index = library_kind - first;
    return index >= 0 && index < int(std::size(kinds)) ? dialog_location(kinds[index]) : locations[0];
}
