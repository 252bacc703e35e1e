#include "tavolin/base/files/dialog_locations.h"

#include "platform/settings/folders.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/files/string_map.h"

#include <algorithm>
#include <iterator>

namespace
{

using first_folder = file_dialog_location::first_folder;

constexpr wchar_t path_key[] = L"path";

constexpr file_dialog_location locations[] = {
    {"Papers", first_folder::documents}, // stands for whatever is not listed
    {"SketchbookSaveAs", first_folder::documents}, {"SketchbookOpen", first_folder::documents},
    {"FileSaveAs", first_folder::pictures},        {"FileOpen", first_folder::pictures},
    {"Movies", first_folder::documents},           {"DuridAzar", first_folder::documents},
    {"Friskets", first_folder::documents},         {"Sessions", first_folder::documents},
    {"Weavings", first_folder::documents},         {"Gradations", first_folder::documents},
    {"Lightings", first_folder::documents},        {"BrushLibrary", first_folder::documents},
    {"ColorMixerPad", first_folder::documents},    {"CustomPalettes", first_folder::documents},
    {"BrushLooks", first_folder::documents},       {"Nozzles", first_folder::documents},
    {"ImagePortfolio", first_folder::documents},   {"Patterns", first_folder::documents},
    {"KeySets", first_folder::documents},          {"WorkspaceArchives", first_folder::documents},
    {"ColorMixerColors", first_folder::documents}, {"SupportFolder", first_folder::support},
};

std::string value_name(const file_dialog_location& location)
{
    return std::string("Daubery/FileIO/IOLocations/") + location.kind;
}

std::wstring find_first_folder(first_folder first)
{
    if (first == first_folder::support)
        return GetContentsManager().GetFolderPath(FolderKind::Support);
    const std::wstring folder = user_folder(first == first_folder::pictures ? FolderId::pictures : FolderId::documents);
    return folder.empty() ? folder : folder + L'/';
}

} // namespace

std::wstring file_dialog_location::GetPath() const
{
    string_map stored;
    DataBinding::read_preference(value_name(*this), stored);
    const auto path = stored.find(path_key);
    return path == stored.end() ? find_first_folder(first) : path->second.GetWide();
}

void file_dialog_location::SetPath(const std::wstring& folder) const
{
    if (first == first_folder::support)
        return;
    string_map stored;
    DataBinding::read_preference(value_name(*this), stored);
    stored[path_key] = folder;
    DataBinding::write_preference(value_name(*this), stored);
}

const file_dialog_location& dialog_location(const std::string& kind)
{
    const auto* found = std::ranges::find_if(locations, [&](const auto& location) { return kind == location.kind; });
    return found == std::end(locations) ? locations[0] : *found;
}

const file_dialog_location& get_library_location(int16_t library_kind)
{
    static constexpr const char* kinds[] = {"Friskets", "BrushLooks", "Sessions", "ImagePortfolio", "Gradations",
                                            "Weavings", "Lightings",  "Patterns", "Nozzles"};
    constexpr int first = 2;
    const int index = library_kind - first;
    return index >= 0 && index < int(std::size(kinds)) ? dialog_location(kinds[index]) : locations[0];
}
