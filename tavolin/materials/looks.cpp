#include "tavolin/materials/looks.h"

#include "nxcore/strings/wide_string.h"
#include "platform/drawing/bitmap.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/paths.h"
#include "platform/toolbox/pictures.h"
#include "platform/toolbox/resources.h"
#include "platform/windows/services.h"
#include "platform/windows/window.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/files/file_dialogs.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/base/toolbox/resource_records.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/composited_pixels.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/layers/operation_target.h"
#include "tavolin/materials/current_pattern.h"
#include "tavolin/materials/library_icons.h"
#include "tavolin/materials/look_library.h"
#include "tavolin/materials/resource_library.h"
#include "tavolin/scripts/recording_headers.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_files.h"
#include "tavolin/scripts/script_names.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_storage.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/library_kinds.h"
#include "tavolin/upcalls/scripted_work.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>

namespace
{

constexpr OSType session_type = 'BLKS', page_type = 'BLKC', pixels_type = 'PIKT', picture_type = 'PICT';
constexpr int picture_rows = 64, picture_columns = 65;
constexpr size_t bounds_size = 8;

enum LookMessage : int16_t { kNeedsRectangle = 622, kImportTitle = 240, kExportTitle = 500 };

struct Looks {
    ResourceLibrary library{LibraryKind::Looks, ContentName::LookLibrary, "UserLibraries/look_file"};
    std::string current;
    int changes = 0;
};

Looks& looks()
{
    static Looks all;
    return all;
}

struct InLookLibrary : ResFileScope {
    InLookLibrary() : ResFileScope(look_library_refnum()) {}
};

void look_became_current(const std::string& name)
{
    looks().current = name;
    set_ui_state(kHasLook, !name.empty());
    RedrawObjects(objects::current_brush_look, false);
}

int16_t id_of(Handle resource)
{
    int16_t id = -1;
    if (resource)
        GetResInfo(resource, &id, nullptr, nullptr);
    return id;
}

std::unique_ptr<ScriptSession> open_look(const std::string& name)
{
    const InLookLibrary library;
    const int16_t id = id_of(Get1NamedResource(session_type, PascalName(name).text));
    return id < 0 ? nullptr : session_open_look(id);
}

// --- The picture of a look: a part of the document, seen from afar

// What is selected; nothing when it is no rectangle, or when all of the document would be it.
std::optional<Rect> pictured_area(canvas* document)
{
    if (document) {
        const OperationTarget target = get_operation_target(document, true);
        if (target.rect_only && !target.whole)
            return document->op_rect;
    }
    show_alert_message(kNeedsRectangle);
    return {};
}

NativeBitmap picture_of(canvas& document, const Rect& area)
{
    NativeBitmap picture(picture_columns, picture_rows);
    const double height = area.bottom - area.top, width = area.right - area.left;
    const auto radius = Fixed(height / picture_rows / 3 * 65536);
    for (int row = 0; row < picture_rows; ++row) {
        const int v = int(area.top + 0.5 + row * height / picture_rows);
        for (int column = 0; column < picture_columns; ++column) {
            const int h = int(area.left + 0.5 + column * width / picture_columns);
            picture.Row(row)[column] = average_composited_cross(&document, h, v, radius) | 0xFF000000;
        }
    }
    return picture;
}

std::vector<uint8_t> pixel_record(const NativeBitmap& picture)
{
    std::vector<uint8_t> record(bounds_size + size_t(picture_rows * picture_columns) * 4);
    put_native<int16_t>(record, 4, picture_rows);
    put_native<int16_t>(record, 6, picture_columns);
    for (size_t i = 0; i < size_t(picture_rows * picture_columns); ++i)
        put_native<uint32_t>(record, bounds_size + 4 * i, picture.Row(0)[i] & 0xFFFFFF);
    return record;
}

std::unique_ptr<NativeBitmap> read_pixel_record(std::span<const uint8_t> record)
{
    if (record.size() < bounds_size)
        return nullptr;
    const int height = get_native<int16_t>(record, 4), width = get_native<int16_t>(record, 6);
    if (height <= 0 || width <= 0 || (record.size() - bounds_size) / 4 < size_t(height) * size_t(width))
        return nullptr;
    auto picture = std::make_unique<NativeBitmap>(width, height);
    for (size_t i = 0; i < size_t(height) * size_t(width); ++i)
        picture->Row(0)[i] = get_native<uint32_t>(record, bounds_size + 4 * i) | 0xFF000000;
    return picture;
}

// Every resource of that name but those of the kept number.
void delete_parts(OSType type, const std::string& name, int16_t kept)
{
    std::vector<Handle> doomed;
    for (int16_t i = 1; i <= CountResources(type); ++i) {
        const Handle part = Get1IndResource(type, i);
        int16_t id = 0;
        uint8_t text[256] = {};
        GetResInfo(part, &id, nullptr, text);
        if (id != kept && pstring_to_string(text) == name)
            doomed.push_back(part);
    }
    std::ranges::for_each(doomed, delete_resource);
}

// Once the new look is whole, an older one of its name goes.
void delete_session_before(const std::string& name, int16_t kept)
{
    const Handle before = Get1NamedResource(session_type, PascalName(name).text);
    int16_t id = id_of(before);
    if (!before || id == kept)
        return;
    delete_resource(before);
    for (Handle page = Get1Resource(page_type, ++id); page; page = Get1Resource(page_type, ++id))
        delete_resource(page);
}

void store_picture(const std::string& name, const NativeBitmap& picture)
{
    int16_t id = -1;
    if (!put_resource_bytes(look_library_refnum(), pixel_record(picture), pixels_type, id, name, false))
        return;
    if (const PicHandle drawing = picture_from_bitmap(picture))
        put_resource_handle(look_library_refnum(), reinterpret_cast<Handle>(drawing), picture_type, id, name, true);
    const InLookLibrary library;
    delete_parts(pixels_type, name, id);
    delete_parts(picture_type, name, id);
    save_resource_file(look_library_refnum());
}

// A finished script becomes the look of that name.
bool keep_look(ScriptSession& script, const std::string& name)
{
    const auto id = int16_t(script.storage->Id());
    const InLookLibrary library;
    const Handle session = Get1Resource(session_type, id);
    if (script.write_failed || !session)
        return false;
    delete_session_before(name, id);
    SetResInfo(session, id, PascalName(name).text);
    ChangedResource(session);
    if (!save_resource_file(look_library_refnum())) {
        tell_unsaved_library(looks().library.Path());
        return false;
    }
    looks().library.ItemsChanged();
    look_library_changed();
    return true;
}

std::unique_ptr<ScriptSession> new_look()
{
    RenewResFile(look_library_refnum()); // before it has pages of its own
    return session_create(ScriptStorageKind::Resources, ScriptContent::Look);
}

bool import_text_as_look(const std::string& name, const std::wstring& path)
{
    const std::unique_ptr<ScriptSession> script = new_look();
    if (!script)
        return false;
    const bool imported = script_import_text(*script, path);
    session_finish(*script);
    if (imported && keep_look(*script, name))
        return true;
    session_discard(*script);
    return false;
}

bool export_look_text(const std::string& name, const std::wstring& path)
{
    const std::unique_ptr<ScriptSession> look = open_look(name);
    return look && script_export_text(*look, 0, path);
}

std::wstring message_text(int16_t item)
{
    constexpr int16_t messages = 1;
    return indexed_text_w(messages, item);
}

FileChoice text_choice(int16_t title)
{
    FileChoice choice;
    choice.types = {'TEXT'};
    choice.title = message_text(title);
    return choice;
}

// A folder that nobody else can look into, for the time of an edit.
class PrivateFolder
{
public:
    PrivateFolder()
    {
        std::string name = (std::filesystem::temp_directory_path() / "tavolin-XXXXXX").string();
        if (mkdtemp(name.data()))
            m_folder = name;
    }
    ~PrivateFolder()
    {
        std::error_code error;
        if (!m_folder.empty())
            std::filesystem::remove_all(m_folder, error);
    }
    PrivateFolder(const PrivateFolder&) = delete;

    bool Exists() const { return !m_folder.empty(); }
    std::wstring File(const char* name) const { return to_wide(m_folder / name); }

private:
    std::filesystem::path m_folder;
};

} // namespace

int16_t look_library_refnum()
{
    return looks().library.File();
}

std::wstring look_library_path()
{
    return looks().library.Path();
}

bool open_last_look_library()
{
    look_became_current({});
    return looks().library.OpenLast();
}

bool open_look_library(const std::wstring& path)
{
    if (!looks().library.Open(path))
        return false;
    look_became_current({});
    return true;
}

std::vector<std::string> look_names()
{
    std::vector<std::string> names;
    if (look_library_refnum() == -1)
        return names;
    RenewResFile(look_library_refnum());
    const InLookLibrary library;
    for (int16_t i = 1; i <= CountResources(session_type); ++i) {
        uint8_t name[256] = {};
        GetResInfo(Get1IndResource(session_type, i), nullptr, nullptr, name);
        names.push_back(pstring_to_string(name));
    }
    std::ranges::sort(names);
    return names;
}

bool has_look(const std::string& name)
{
    return std::ranges::count(look_names(), name) > 0;
}

std::unique_ptr<NativeBitmap> look_picture(const std::string& name)
{
    return look_picture(look_library_refnum(), name);
}

std::unique_ptr<NativeBitmap> look_picture(int16_t library, const std::string& name)
{
    const ResFileScope scope(library);
    const PascalName text(name);
    if (const Handle pixels = Get1NamedResource(pixels_type, text.text); pixels && *pixels)
        return read_pixel_record({*pixels, size_t(GetHandleSize(pixels))});
    return drawn_picture(Get1NamedResource(picture_type, text.text));
}

void look_library_changed()
{
    ++looks().changes;
    RedrawObjects(objects::current_brush_look, false);
}

void look_renamed(const std::string& before, const std::string& now)
{
    if (looks().current == before)
        look_became_current(now);
}

int look_library_changes()
{
    return looks().changes;
}

const std::string& current_look()
{
    return looks().current;
}

bool apply_look(const std::string& name)
{
    bool applied = false;
    if (std::unique_ptr<ScriptSession> look = open_look(name)) {
        look_became_current(name);
        const ScriptRecordingPause pause;
        applied = play_script_now(std::move(look), PlaybackMode::Look);
        take_up_brush(); // the script begins with the tool that was in use when the look was saved
    }
    // Scripts get what the look did: whoever plays them may not have it.
    record_opening_state();
    record_current_colors();
    return applied;
}

// What a painting is cloned from is no material, unless it is a pattern.
static void record_look()
{
    picture*& source = clone_points().clone_source;
    picture* const cloned = source;
    if (cloned != get_current_pattern())
        source = nullptr;
    record_is_daubery_3();
    record_script_version();
    record_opening_state();
    record_current_colors();
    source = cloned;
}

void save_look_command()
{
    canvas* const document = current_document();
    const std::optional<Rect> area = pictured_area(document);
    const std::optional<std::string> name = area ? ask_look_name({}) : std::nullopt;
    const std::unique_ptr<ScriptSession> script = name ? new_look() : nullptr;
    if (!script)
        return;
    {
        const RecordInto only(*script);
        record_look();
    }
    session_finish(*script);
    if (!keep_look(*script, *name))
        return session_discard(*script);
    store_picture(*name, picture_of(*document, *area));
    look_library_changed();
    look_became_current(*name);
}

void import_look_command()
{
    canvas* const document = current_document();
    const std::optional<Rect> area = pictured_area(document);
    FileChoice choice = text_choice(kImportTitle);
    if (!area || !choose_file_to_open(choice, get_library_location(int16_t(LibraryKind::Looks))))
        return;
    const std::optional<std::string> name = ask_look_name(to_path(choice.name).stem().string());
    if (!name || !import_text_as_look(*name, choice.folder + choice.name))
        return;
    store_picture(*name, picture_of(*document, *area));
    look_library_changed();
}

void export_look_command()
{
    if (current_look().empty())
        return;
    FileChoice choice = text_choice(kExportTitle);
    choice.name = utf8_to_w(current_look()) + L".txt";
    std::ranges::replace(choice.name, L'/', L'-');
    if (choose_file_to_save(choice, get_library_location(int16_t(LibraryKind::Looks))))
        export_look_text(current_look(), choice.folder + choice.name);
}

void edit_look_command()
{
    constexpr int16_t wait_for_editor = 501;
    constexpr intptr_t highest_failure = 32;
    const PrivateFolder folder;
    const std::wstring file = folder.File("EditLook.txt");
    if (current_look().empty() || !folder.Exists() || !export_look_text(current_look(), file))
        return;
    if (ShellExecuteW(nullptr, L"open", file, nullptr, nullptr, SW_SHOW) > highest_failure &&
        caution_alert(wait_for_editor) == 1)
        import_text_as_look(current_look(), file);
}

bool run_open_look_library()
{
    const std::optional<std::wstring> path = open_library_dialog(LibraryKind::Looks);
    return path && open_look_library(*path);
}

void open_default_look_library()
{
    if (message_box_by_key("Restore Looks", MessageBoxType::NoYes) == 2 && looks().library.OpenDefault())
        look_became_current({});
}
