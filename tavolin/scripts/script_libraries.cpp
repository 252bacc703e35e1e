#include "tavolin/scripts/script_libraries.h"

#include "platform/drawing/bitmap.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/paths.h"
#include "platform/toolbox/resources.h"
#include "tavolin/base/binding/preference_values.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/base/toolbox/resource_records.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/thumbnail_cache.h"
#include "tavolin/interface/objects.h"
#include "tavolin/io/file_type_table.h"
#include "tavolin/scripts/script_library.h"
#include "tavolin/scripts/script_storage.h"

#include <algorithm>
#include <cstring>
#include <filesystem>

namespace
{

constexpr OSType script_type = 'RECS', page_type = 'RECC', thumbnail_type = 'SESP';
constexpr char library_preference[] = "UserLibraries/scripts_file"; // empty: the painter's own
constexpr int16_t selector_object = 146, list_object = 286;
constexpr uint32_t white = 0xFFFFFF;
constexpr size_t thumbnail_pixels = size_t(script_thumbnail_side) * script_thumbnail_side;
constexpr size_t thumbnail_header = 8; // top, left, bottom, right

std::wstring& library_path()
{
    static std::wstring path;
    return path;
}

// --- Resource files of older programs

struct InScriptFile : ResFileScope {
    InScriptFile() : ResFileScope(script_resource_file()) {}
};

struct NamedResource {
    int16_t id = 0;
    std::string name;
};

NamedResource info_of(Handle resource)
{
    NamedResource info;
    uint8_t name[256] = {};
    GetResInfo(resource, &info.id, nullptr, name);
    info.name = pstring_to_string(name);
    return info;
}

// The first page and those that follow it without a gap.
std::vector<Handle> pages_of(int16_t id)
{
    std::vector<Handle> pages;
    for (Handle page = Get1Resource(script_type, id); page; page = Get1Resource(page_type, ++id))
        pages.push_back(page);
    return pages;
}

std::vector<ScriptListItem> list_resource_scripts()
{
    const InScriptFile file;
    std::vector<ScriptListItem> scripts;
    for (int16_t i = 1; i <= CountResources(script_type); ++i) {
        const NamedResource script = info_of(Get1IndResource(script_type, i));
        int32_t size = 0;
        for (const Handle page : pages_of(script.id))
            size += int32_t(GetHandleSize(page));
        scripts.push_back({script.id, script.name, size, false, false});
    }
    return scripts;
}

bool delete_resource_script(int16_t id)
{
    const InScriptFile file;
    const std::vector<Handle> pages = pages_of(id);
    for (const Handle page : pages)
        delete_resource(page);
    delete_resource(Get1Resource(thumbnail_type, id));
    UpdateResFile(script_resource_file());
    return !pages.empty();
}

bool rename_resource_script(int16_t id, const std::string& name)
{
    const InScriptFile file;
    const Handle script = Get1Resource(script_type, id);
    if (!script)
        return false;
    SetResInfo(script, id, PascalName(name).text);
    ChangedResource(script);
    UpdateResFile(script_resource_file());
    return ResError() == 0;
}

// --- Which library is open

bool use_library(const std::shared_ptr<ScriptLibrary>& library, int16_t file, const std::wstring& path)
{
    if (!library && file == -1)
        return false;
    if (script_resource_file() != -1 && script_resource_file() != file)
        CloseResFile(script_resource_file());
    current_script_library() = library;
    set_script_resource_file(file);
    library_path() = path;
    refresh_script_selector();
    return true;
}

bool is_resource_file(const std::wstring& path)
{
    return type_of_file_name(TNxStringUTF8(path)) != 'D4SD';
}

// --- Thumbnails

std::vector<uint8_t> stored_thumbnail(int32_t id)
{
    if (script_storage_kind() == ScriptStorageKind::Library)
        return current_script_library() ? current_script_library()->ReadThumbnail(id) : std::vector<uint8_t>();
    return read_resource_bytes(script_resource_file(), thumbnail_type, int16_t(id)).value_or(std::vector<uint8_t>());
}

void store_thumbnail(int32_t id, const ScriptThumbnail& pixels)
{
    const int16_t bounds[4] = {0, 0, script_thumbnail_side, script_thumbnail_side};
    std::vector<uint8_t> bytes(thumbnail_header + thumbnail_pixels * 4);
    std::memcpy(bytes.data(), bounds, thumbnail_header);
    std::memcpy(bytes.data() + thumbnail_header, pixels.data(), thumbnail_pixels * 4);
    if (script_storage_kind() == ScriptStorageKind::Library) {
        if (current_script_library())
            current_script_library()->WriteThumbnail(id, bytes);
        return;
    }
    auto number = int16_t(id);
    write_resource_bytes(script_resource_file(), bytes, thumbnail_type, number, {}, true);
}

// Five bits a colour.
uint32_t widened(uint16_t pixel)
{
    const auto channel = [pixel](int shift) { return uint32_t((pixel >> shift & 31) * 33) >> 2; };
    return channel(10) << 16 | channel(5) << 8 | channel(0);
}

ScriptThumbnail thumbnail_of(canvas& document)
{
    ScriptThumbnail pixels(thumbnail_pixels, white);
    const NativeBitmap* const picture = get_document_thumbnail(document, script_thumbnail_side);
    if (!picture)
        return pixels;
    const int rows = std::min(picture->Height(), script_thumbnail_side);
    const int columns = std::min(picture->Width(), script_thumbnail_side);
    for (int row = 0; row < rows; ++row)
        std::transform(picture->Row(row), picture->Row(row) + columns, &pixels[size_t(row) * script_thumbnail_side],
                       [](uint32_t pixel) { return pixel & 0xFFFFFF; });
    return pixels;
}

} // namespace

const std::wstring& script_library_path()
{
    return library_path();
}

ScriptStorageKind script_storage_kind()
{
    return script_resource_file() != -1 ? ScriptStorageKind::Resources : ScriptStorageKind::Library;
}

bool open_script_library(const std::wstring& path)
{
    const bool opened = is_resource_file(path) ? use_library(nullptr, open_res_file_for_change(path), path)
                                               : use_library(ScriptLibrary::Open(path), -1, path);
    if (opened)
        DataBinding::write_preference_text(library_preference, path);
    return opened;
}

void close_script_library()
{
    if (script_resource_file() != -1)
        CloseResFile(script_resource_file());
    set_script_resource_file(-1);
    current_script_library() = nullptr;
}

bool open_last_script_library()
{
    const std::optional<std::wstring> path = DataBinding::read_preference_text(library_preference);
    std::error_code error;
    if (path && !path->empty() && std::filesystem::exists(to_path(*path), error) && open_script_library(*path))
        return true;
    const std::wstring own = GetContentsManager().GetFolderPath(FolderKind::User) +
                             ContentsManager::GetContentName(ContentName::ScriptLibrary);
    return use_library(ScriptLibrary::Open(own), -1, own);
}

std::vector<ScriptListItem> list_scripts()
{
    if (script_storage_kind() == ScriptStorageKind::Resources)
        return list_resource_scripts();
    std::vector<ScriptListItem> scripts;
    const std::shared_ptr<ScriptLibrary>& library = current_script_library();
    for (const int index : library ? library->Entries() : std::vector<int>()) {
        const ScriptLibrary::Entry& entry = *library->Find(index);
        using Flags = ScriptLibrary::EntryFlags;
        scripts.push_back({index, entry.name, int32_t(entry.size), (entry.flags & Flags::BeingWritten) != 0,
                           (entry.flags & Flags::Automatic) != 0});
    }
    return scripts;
}

std::optional<int32_t> find_script(const std::string& name)
{
    const std::vector<ScriptListItem> scripts = list_scripts();
    const auto found = std::ranges::find(scripts, name, &ScriptListItem::name);
    return found == scripts.end() ? std::nullopt : std::optional(found->id);
}

std::unique_ptr<ScriptSession> open_script(int32_t id)
{
    const ScriptStorageKind kind = script_storage_kind();
    for (ScriptSession* const session : writing_sessions())
        if (session->kind == kind && session->content == ScriptContent::Script && session->storage->Id() == id)
            return session_open_live(*session);
    return session_open(kind, id, ScriptContent::Script);
}

std::unique_ptr<ScriptSession> open_script_named(const std::string& name)
{
    const std::optional<int32_t> id = find_script(name);
    return id ? open_script(*id) : nullptr;
}

bool rename_script(int32_t id, const std::string& name)
{
    const bool renamed = script_storage_kind() == ScriptStorageKind::Resources
                             ? rename_resource_script(int16_t(id), name)
                             : current_script_library() && current_script_library()->Rename(id, name);
    refresh_script_selector();
    return renamed;
}

bool delete_script(int32_t id)
{
    const bool deleted = script_storage_kind() == ScriptStorageKind::Resources
                             ? delete_resource_script(int16_t(id))
                             : current_script_library() && current_script_library()->Delete(id);
    refresh_script_selector();
    return deleted;
}

void refresh_script_selector()
{
    RedrawObjects(selector_object, false);
    RedrawObjects(list_object, false);
}

std::optional<ScriptThumbnail> read_script_thumbnail(int32_t id)
{
    const std::vector<uint8_t> bytes = stored_thumbnail(id);
    const bool is_old = bytes.size() < thumbnail_header + thumbnail_pixels * 4;
    if (bytes.size() < thumbnail_header + thumbnail_pixels * 2)
        return {};
    ScriptThumbnail pixels(thumbnail_pixels);
    const uint8_t* const stored = bytes.data() + thumbnail_header;
    if (!is_old) {
        std::memcpy(pixels.data(), stored, thumbnail_pixels * 4);
    } else {
        for (size_t i = 0; i < thumbnail_pixels; ++i)
            pixels[i] = widened(uint16_t(stored[2 * i] << 8 | stored[2 * i + 1]));
    }
    return pixels;
}

void write_blank_thumbnail(int32_t id)
{
    store_thumbnail(id, ScriptThumbnail(thumbnail_pixels, white));
}

void make_script_thumbnail(int32_t id)
{
    canvas* const document = current_document();
    document ? store_thumbnail(id, thumbnail_of(*document)) : write_blank_thumbnail(id);
}

void add_missing_thumbnail(const ScriptSession& played_script)
{
    if (played_script.kind != ScriptStorageKind::Library || played_script.content != ScriptContent::Script ||
        !current_document())
        return;
    const int32_t id = played_script.storage->Id();
    const std::optional<ScriptThumbnail> present = read_script_thumbnail(id);
    const auto is_white = [](uint32_t pixel) { return (pixel & white) == white; };
    if (present && !std::ranges::all_of(*present, is_white))
        return;
    make_script_thumbnail(id);
    refresh_script_selector();
}
