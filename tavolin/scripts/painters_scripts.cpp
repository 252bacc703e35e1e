#include "tavolin/scripts/painters_scripts.h"

#include "platform/drawing/bitmap.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/paths.h"
#include "platform/toolbox/resources.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/binding/open_library.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/content/damaged_contents.h"
#include "tavolin/base/files/file_type_table.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/base/toolbox/resource_records.h"
#include "tavolin/document/canvas.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/scripts/script_library.h"
#include "tavolin/scripts/script_list.h"
#include "tavolin/scripts/script_storage.h"
#include "tavolin/scripts/script_transport.h"
#include "tavolin/upcalls/document_looks.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <unistd.h>

namespace
{

constexpr OSType script_type = 'RECS', page_type = 'RECC', thumbnail_type = 'SESP';
constexpr uint32_t white = 0xFFFFFF;
constexpr size_t thumbnail_pixels = size_t(script_thumbnail_side) * script_thumbnail_side;
constexpr size_t thumbnail_header = 8; // top, left, bottom, right

OpenLibrary& open_library()
{
    static OpenLibrary library("UserLibraries/scripts_file", ContentName::ScriptLibrary);
    return library;
}

// --- Resource files of older programs

struct NamedResource {
    int16_t id = 0;
    std::string name;
};

NamedResource info_of(Handle resource)
{
    NamedResource info;
    uint8_t name[256] = {};
    GetResInfo(resource, &info.id, nullptr, name);
    info.name = wide_to_utf8(pascal_to_wide(name));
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

std::vector<ScriptListItem> list_resource_scripts(const ScriptPlace& place)
{
    const ResFileScope current(place.file->Number());
    std::vector<ScriptListItem> scripts;
    for (int16_t i = 1; i <= CountResources(script_type); ++i) {
        const NamedResource script = info_of(Get1IndResource(script_type, i));
        int32_t size = 0;
        for (const Handle page : pages_of(script.id))
            size += int32_t(GetHandleSize(page));
        scripts.push_back({{place, script.id, 0}, script.name, size, 0, false, false});
    }
    return scripts;
}

bool delete_resource_script(int16_t file, int16_t id)
{
    const ResFileScope current(file);
    const std::vector<Handle> pages = pages_of(id);
    for (const Handle page : pages)
        delete_resource(page);
    delete_resource(Get1Resource(thumbnail_type, id));
    UpdateResFile(file);
    return !pages.empty();
}

bool rename_resource_script(int16_t file, int16_t id, const std::string& name)
{
    const ResFileScope current(file);
    const Handle script = Get1Resource(script_type, id);
    if (!script)
        return false;
    SetResInfo(script, id, PascalName(name).text);
    ChangedResource(script);
    UpdateResFile(file);
    return ResError() == 0;
}

// Into the pages that there are.
bool fill_pages(int16_t file, const std::vector<Handle>& pages, std::span<const uint8_t> bytes)
{
    for (const Handle page : pages) {
        const std::span<const uint8_t> part = bytes.first(std::min(bytes.size(), size_t(ScriptStorage::page_size)));
        bytes = bytes.subspan(part.size());
        if (part.empty() && page != pages.front()) {
            delete_resource(page);
            continue;
        }
        SetHandleSize(page, int64_t(part.size()));
        if (GetHandleSize(page) != int64_t(part.size()))
            return false;
        std::ranges::copy(part, *page);
        ChangedResource(page);
    }
    UpdateResFile(file);
    return ResError() == 0;
}

// What needs more pages moves behind all others, with its name and picture.
std::optional<StoredScript> rewrite_resource_script(const StoredScript& script, std::span<const uint8_t> bytes)
{
    const int16_t file = script.place.file->Number();
    const ResFileScope current(file);
    const std::vector<Handle> pages = pages_of(int16_t(script.id));
    if (pages.empty())
        return {};
    if (bytes.size() <= pages.size() * size_t(ScriptStorage::page_size))
        return fill_pages(file, pages, bytes) ? std::optional(script) : std::nullopt;
    const std::unique_ptr<ScriptStorage> moved = new_resource_script(script.place.file);
    if (!moved->Write(bytes) || !moved->Finish()) {
        moved->Discard();
        return {};
    }
    const StoredScript result = moved->Stored();
    if (const std::optional<std::vector<uint8_t>> picture =
            read_resource_bytes(file, thumbnail_type, int16_t(script.id))) {
        auto number = int16_t(result.id);
        write_resource_bytes(file, *picture, thumbnail_type, number, {}, true);
    }
    const std::string name = info_of(pages.front()).name;
    delete_resource_script(file, int16_t(script.id));
    return rename_resource_script(file, int16_t(result.id), name) ? std::optional(result) : std::nullopt;
}

// --- Which library is open

bool use_library(ScriptPlace place)
{
    if (!place.IsOpen())
        return false;
    current_script_place() = std::move(place);
    refresh_script_selector();
    check_selected_script();
    return true;
}

ScriptPlace open_resource_file(const std::wstring& path)
{
    const std::shared_ptr<ScriptResourceFile>& present = current_script_place().file;
    const int16_t file = open_res_file_for_change(path);
    if (file == -1)
        return {};
    return {nullptr, present && present->Number() == file ? present : std::make_shared<ScriptResourceFile>(file)};
}

bool is_resource_file(const std::wstring& path)
{
    return type_of_file_name(TNxStringUTF8(path)) == 'QWSE';
}

// --- Thumbnails

std::vector<uint8_t> stored_thumbnail(const StoredScript& script)
{
    if (!script.Exists())
        return {};
    if (script.place.library)
        return script.place.library->ReadThumbnail(script.id);
    return read_resource_bytes(script.place.file->Number(), thumbnail_type, int16_t(script.id))
        .value_or(std::vector<uint8_t>());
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

std::wstring script_library_path()
{
    return open_library().Path().empty() ? open_library().UsualPath() : open_library().Path();
}

ScriptStorageKind script_storage_kind()
{
    return current_script_place().file ? ScriptStorageKind::Resources : ScriptStorageKind::Library;
}

ScriptPlace open_script_place(const std::wstring& path)
{
    return is_resource_file(path) ? open_resource_file(path) : ScriptPlace{ScriptLibrary::Open(path), nullptr};
}

static bool open_library_file(const std::wstring& path)
{
    return use_library(open_script_place(path));
}

bool open_script_library(const std::wstring& path)
{
    return open_library().Choose(path, open_library_file);
}

void close_script_library()
{
    current_script_place() = {};
}

bool open_last_script_library()
{
    if (open_library().UseChosen([](const std::wstring& path) {
            std::error_code error;
            return std::filesystem::exists(to_path(path), error) && open_library_file(path);
        }))
        return true;
    const std::wstring own = open_library().UsualPath();
    std::shared_ptr<ScriptLibrary> library = ScriptLibrary::Open(own);
    const bool is_damaged = !library && access(wide_to_utf8(own).c_str(), R_OK | W_OK) == 0;
    if (is_damaged && set_damaged_aside(own))
        library = ScriptLibrary::Open(own);
    return use_library({library, nullptr});
}

std::string script_time_text(uint32_t seconds)
{
    uint8_t date[256], time[256];
    IUDateString(seconds, kShortDate, date);
    IUTimeString(seconds, false, time);
    return pstring_to_string(date) + " " + pstring_to_string(time);
}

std::string shown_script_name(const ScriptListItem& script)
{
    constexpr int16_t messages = 1, background_name = 533;
    std::wstring text;
    if (script.being_written && script.automatic && get_ind_string_w(text, messages, background_name))
        return wide_to_utf8(text);
    return script.name.empty() ? script_time_text(script.time) : script.name;
}

std::vector<ScriptListItem> list_scripts(const ScriptPlace& place)
{
    if (place.file)
        return list_resource_scripts(place);
    std::vector<ScriptListItem> scripts;
    for (const int index : place.library ? place.library->Entries() : std::vector<int>()) {
        const ScriptLibrary::Entry& entry = *place.library->Find(index);
        using Flags = ScriptLibrary::EntryFlags;
        scripts.push_back({{place, index, entry.serial},
                           entry.name,
                           int32_t(entry.size),
                           entry.time,
                           (entry.flags & Flags::BeingWritten) != 0,
                           (entry.flags & Flags::Automatic) != 0});
    }
    return scripts;
}

std::optional<StoredScript> find_script(const std::string& name, const ScriptPlace& place)
{
    const std::vector<ScriptListItem> scripts = list_scripts(place);
    const auto found = std::ranges::find(scripts, name, &ScriptListItem::name);
    return found == scripts.end() || name.empty() ? std::nullopt : std::optional(found->script);
}

std::unique_ptr<ScriptSession> open_script(const StoredScript& script)
{
    for (ScriptSession* const session : writing_sessions())
        if (session->content == ScriptContent::Script && script.place.IsOpen() && session->storage->Stored() == script)
            return session_open_live(*session);
    return session_open(script);
}

std::unique_ptr<ScriptSession> open_script_named(const std::string& name)
{
    const std::optional<StoredScript> script = find_script(name);
    return script ? open_script(*script) : nullptr;
}

bool rename_script(const StoredScript& script, const std::string& name)
{
    const bool renamed = script.Exists() && (script.place.library ? script.place.library->Rename(script.id, name)
                                                                  : rename_resource_script(script.place.file->Number(),
                                                                                           int16_t(script.id), name));
    refresh_script_selector();
    return renamed;
}

bool delete_script(const StoredScript& script)
{
    const bool deleted = script.Exists() && (script.place.library ? script.place.library->Delete(script.id)
                                                                  : delete_resource_script(script.place.file->Number(),
                                                                                           int16_t(script.id)));
    refresh_script_selector();
    return deleted;
}

bool script_can_be_changed(const StoredScript& script)
{
    const auto is_written = [&script](const ScriptSession* session) {
        return session->content == ScriptContent::Script && session->storage->Stored() == script;
    };
    return script.Exists() && std::ranges::none_of(writing_sessions(), is_written) &&
           (!script.place.library ||
            !(script.place.library->Find(script.id)->flags & ScriptLibrary::EntryFlags::BeingWritten));
}

std::optional<StoredScript> rewrite_script(const StoredScript& script, std::span<const uint8_t> bytes)
{
    if (!script.Exists())
        return {};
    if (script.place.file)
        return rewrite_resource_script(script, bytes);
    return script.place.library->Rewrite(script.id, bytes) ? std::optional(script) : std::nullopt;
}

std::optional<ScriptBytes> read_whole_script(const StoredScript& script)
{
    const std::unique_ptr<ScriptSession> session = session_open(script);
    if (!session)
        return {};
    if (!script.place.library)
        return all_bytes_of(*session);
    ScriptBytes bytes(script.place.library->Find(script.id)->size);
    return session->storage->Read(bytes) ? std::optional(std::move(bytes)) : std::nullopt;
}

std::optional<StoredScript> add_script(const ScriptPlace& place, const std::string& name,
                                       std::span<const uint8_t> bytes)
{
    const std::unique_ptr<ScriptStorage> storage =
        place.library ? place.library->WriteNew({}) : new_resource_script(place.file);
    if (!storage)
        return {};
    if (storage->Write(bytes) && storage->Finish() && rename_script(storage->Stored(), name))
        return storage->Stored();
    storage->Discard();
    return {};
}

bool copy_painters_scripts(const ScriptPlace& from, const ScriptPlace& to)
{
    for (const ScriptListItem& script : list_scripts(from)) {
        if (script.automatic || script.being_written)
            continue;
        const std::optional<ScriptBytes> bytes = read_whole_script(script.script);
        const std::optional<StoredScript> copy = bytes ? add_script(to, script.name, *bytes) : std::nullopt;
        if (!copy)
            return false;
        if (const std::optional<ScriptThumbnail> thumbnail = read_script_thumbnail(script.script))
            write_script_thumbnail(*copy, *thumbnail);
    }
    return true;
}

void refresh_script_selector()
{
    RedrawObjects(objects::current_script, false);
    check_script_list();
}

std::optional<ScriptThumbnail> read_script_thumbnail(const StoredScript& script)
{
    const std::vector<uint8_t> bytes = stored_thumbnail(script);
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

void write_script_thumbnail(const StoredScript& script, const ScriptThumbnail& pixels)
{
    if (!script.Exists())
        return;
    const int16_t bounds[4] = {0, 0, script_thumbnail_side, script_thumbnail_side};
    std::vector<uint8_t> bytes(thumbnail_header + thumbnail_pixels * 4);
    std::memcpy(bytes.data(), bounds, thumbnail_header);
    std::memcpy(bytes.data() + thumbnail_header, pixels.data(), thumbnail_pixels * 4);
    if (script.place.library) {
        script.place.library->WriteThumbnail(script.id, bytes);
        return;
    }
    auto number = int16_t(script.id);
    write_resource_bytes(script.place.file->Number(), bytes, thumbnail_type, number, {}, true);
}

void write_blank_thumbnail(const StoredScript& script)
{
    write_script_thumbnail(script, ScriptThumbnail(thumbnail_pixels, white));
}

void make_script_thumbnail(const StoredScript& script)
{
    canvas* const document = current_document();
    document ? write_script_thumbnail(script, thumbnail_of(*document)) : write_blank_thumbnail(script);
}

void add_missing_thumbnail(const ScriptSession& played_script)
{
    if (played_script.kind != ScriptStorageKind::Library || played_script.content != ScriptContent::Script ||
        !current_document())
        return;
    const StoredScript script = played_script.storage->Stored();
    const std::optional<ScriptThumbnail> present = read_script_thumbnail(script);
    const auto is_white = [](uint32_t pixel) { return (pixel & white) == white; };
    if (present && !std::ranges::all_of(*present, is_white))
        return;
    make_script_thumbnail(script);
    refresh_script_selector();
}
