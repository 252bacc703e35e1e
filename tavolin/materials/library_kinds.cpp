#include "tavolin/upcalls/library_kinds.h"

#include "platform/toolbox/paths.h"
#include "platform/toolbox/resources.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/files/file_dialogs.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/materials/attribute_library.h"
#include "tavolin/scripts/painters_scripts.h"
#include "tavolin/scripts/script_library.h"
#include "tavolin/scripts/script_playback.h"

#include "nxcore/strings/wide_string.h"

#include <algorithm>
#include <filesystem>

namespace
{

constexpr int16_t cannot_be_opened = 19; // message

using enum LibraryKind;
constexpr LibraryStorage resources = LibraryStorage::Resources, attributes = LibraryStorage::Attributes;

constexpr LibraryKindRow kinds[] = {
    {Papers, L"Paper", L".papers", 'QWPP', 0, resources, 'QWPG'},
    {Selections, L"Selection", L".selections", 'QWPF', 0, resources, 'QWKT'},
    {Looks, L"Look", L".BLK", 'QWBL', 0, resources, 'BLKS'},
    {Scripts, L"Script", L".scripts", 'Q4SD', 'QWSE', LibraryStorage::Scripts, 'RECS'},
    {Portfolio, L"Image", L".portfolio", 'PICD', 0, attributes, 0},
    {Gradients, L"Gradient", L".GRD", 'QWGZ', 0, resources, 'QWRA'},
    {Weaves, L"Weave", L".WEV", 'QWWZ', 0, resources, 'WEAV'},
    {Lighting, L"Lighting", L".LIT", 'QWLZ', 0, resources, 'LITE'},
    {Patterns, L"Pattern", L".patterns", 'PATL', 0, attributes, 0},
    {Nozzles, L"Nozzle", L".nozzles", 'NOZL', 0, attributes, 0},
    {BrushLibrary, L"Brush Library", L"", 0, 0, resources, 0},
    {BrushVariant, L"Brush", L"", 0, 0, resources, 0},
};

std::wstring text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Material Libraries", key);
}

// Where the library lies that is open as long as the painter chooses no other one.
std::wstring folder_of_painters(LibraryKind kind)
{
    const std::wstring folder = GetContentsManager().GetFolderPath(FolderKind::User);
    if (kind != Patterns && kind != Nozzles)
        return folder;
    return folder +
           ContentsManager::GetContentName(kind == Patterns ? ContentName::PatternFolder : ContentName::NozzleFolder);
}

FileChoice choice_for(const LibraryKindRow& kind)
{
    FileChoice choice;
    choice.types = {kind.type};
    if (kind.older_type)
        choice.types.push_back(kind.older_type);
    choice.places = {{text(L"My Libraries"), folder_of_painters(kind.kind)}};
    return choice;
}

// Of the others an empty one is of no use.
bool can_start_empty(LibraryKind kind)
{
    return kind == Selections || kind == Scripts || kind == Portfolio || kind == Lighting || kind == Nozzles;
}

// What has the name goes once the new file is there.
template <class Create>
bool create_in_place(const std::wstring& path, const Create& create)
{
    const std::filesystem::path place = to_path(path), before = place.native() + ".before";
    std::error_code error;
    const bool replaces = std::filesystem::exists(place, error);
    if (replaces)
        std::filesystem::rename(place, before, error);
    const bool created = !error && create();
    if (replaces && created)
        std::filesystem::remove(before, error);
    else if (replaces)
        std::filesystem::rename(before, place, error);
    return created;
}

// Their place is not free for a new one.
bool is_in_use(const std::wstring& path)
{
    std::error_code error;
    return AttrLibrary::IsOpen(path) || ResourceFileAlreadyOpenW(path) != -1 ||
           std::filesystem::equivalent(to_path(path), to_path(script_library_path()), error);
}

bool create_library(const LibraryKindRow& kind, const std::wstring& path)
{
    if (is_in_use(path))
        return false;
    switch (kind.storage) {
    case LibraryStorage::Attributes:
        return AttrLibrary::Create(path, kind.type);
    case LibraryStorage::Scripts:
        return create_in_place(path, [&path] { return ScriptLibrary::Open(path) != nullptr; });
    case LibraryStorage::Resources:
        return create_in_place(path, [&path] {
            CreateResFileW(path);
            return ResError() == 0;
        });
    }
    return false;
}

} // namespace

const LibraryKindRow& library_kind(LibraryKind kind)
{
    return kinds[size_t(kind) - 1];
}

std::optional<std::wstring> open_library_dialog(LibraryKind kind)
{
    const LibraryKindRow& row = library_kind(kind);
    FileChoice choice = choice_for(row);
    choice.title = text(L"Open Library");
    if (can_start_empty(kind))
        choice.extra_buttons = {text(L"New")};
    if (row.type != 0 && choose_file_to_open(choice, get_library_location(int16_t(kind))))
        return choice.folder + choice.name;
    return choice.extra_pressed >= 0 ? create_library_file(kind) : std::nullopt;
}

std::optional<std::wstring> create_library_file(LibraryKind kind)
{
    const LibraryKindRow& row = library_kind(kind);
    FileChoice choice = choice_for(row);
    choice.types.resize(1);
    choice.title = text(L"New Library");
    choice.name = text(L"Untitled Library") + row.extension;
    if (row.type == 0 || !choose_file_to_save(choice, get_library_location(int16_t(kind))))
        return {};
    const std::wstring path = choice.folder + choice.name;
    if (create_library(row, path))
        return path;
    show_alert_message(cannot_be_opened);
    return {};
}

bool confirm_missing_library_item(LibraryKind kind, const std::string& name)
{
    std::wstring question = text(kind == LibraryKind::BrushLibrary ? L"Missing Library" : L"Missing Item");
    const auto fill_in = [&question](const std::wstring& place, const std::wstring& words) {
        if (const size_t at = question.find(place); at != std::wstring::npos)
            question.replace(at, place.size(), words);
    };
    fill_in(L"{kind}", text(library_kind(kind).name));
    fill_in(L"{name}", utf8_to_w(name));
    if (show_message_box(question, MessageBoxType::YesNo) == 1)
        return true;
    request_playback_stop();
    return false;
}
