#include "tavolin/upcalls/workspaces.h"

#include "platform/toolbox/paths.h"
#include "tavolin/app/startup/painters_contents.h"
#include "tavolin/base/binding/preference_file.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/binding/xml_document.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/content/preference_record.h"
#include "tavolin/base/content/zip_archive.h"
#include "tavolin/base/files/file_type_table.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/brushes/brush_tracker.h"
#include "tavolin/cloning/auto_painting_palette.h"
#include "tavolin/cloning/painting_styles.h"
#include "tavolin/cloning/underpainting_presets.h"
#include "tavolin/colour/mixer_files.h"
#include "tavolin/commands/command_items.h"
#include "tavolin/interface/thumb_list_settings.h"
#include "tavolin/io/document_templates.h"
#include "tavolin/materials/image_portfolio.h"
#include "tavolin/painting/saved_strokes.h"
#include "tavolin/palettes/custom_palettes.h"
#include "tavolin/palettes/palette_layouts.h"
#include "tavolin/palettes/palettes.h"
#include "tavolin/scripts/painters_scripts.h"
#include "tavolin/scripts/recordings.h"
#include "tavolin/shapes/shape_preferences.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/quitting.h"
#include "tavolin/views/document_input.h"

#include <algorithm>
#include <filesystem>

namespace fs = std::filesystem;
using DataBinding::DataSourceRegistry;
using DataBinding::DataSourceSerializer;

namespace
{

constexpr wchar_t unfinished_import[] = L".unfinished import"; // not a workspace yet

fs::path workspace_folder(const std::wstring& name)
{
    return to_path(GetContentsManager().GetFolderPath(FolderKind::Workspaces)) / to_path(name);
}

// Saving puts the tool away, and the painter works on with it.
class ToolInHand
{
public:
    ToolInHand() = default;
    ~ToolInHand()
    {
        if (current_tool_kind() != m_kind)
            give_back_tool(m_kind);
    }
    ToolInHand(const ToolInHand&) = delete;
    ToolInHand& operator=(const ToolInHand&) = delete;

private:
    const ToolKind m_kind = current_tool_kind();
};

bool store_everything()
{
    if (!save_application_state())
        return false;
    DataSourceRegistry::Instance().WriteAll();
    return DataSourceSerializer::WriteAll();
}

// As at the start of the program.
void load_everything()
{
    contents_start_check(false);
    DataSourceRegistry::Instance().ReloadAll();
    open_content_libraries();
    load_memory_preferences();
    load_shape_preferences();
    ReloadCommandTables();
    load_thumbnail_settings();
    workspace_palettes();
    build_library_files();
    reload_image_list();
    read_brush_tracker_lists();
    load_custom_palettes();
    show_chosen_palettes();
    refresh_all_document_windows();
    build_strokes_menu();
    reload_usual_painting_settings();
    reload_underpainting_presets();
    refresh_auto_painting_controls();
    build_template_menu();
    build_palette_layouts_menu();
    start_background_session();
}

// A new one takes copies of what is shipped. Without them nobody could work there, nor store anything to leave it.
bool has_room_for(const std::wstring& name)
{
    constexpr uintmax_t needed = 10'000'000; // bytes
    std::error_code error;
    const fs::space_info disk = fs::space(workspace_folder({}), error);
    return fs::exists(workspace_folder(name), error) || disk.available >= needed;
}

std::wstring free_name(const std::wstring& wanted)
{
    std::wstring name = wanted;
    std::error_code error;
    for (int number = 2; fs::exists(workspace_folder(name), error); ++number)
        name = wanted + L" " + std::to_wstring(number);
    return name;
}

} // namespace

std::vector<std::wstring> workspace_names()
{
    std::vector<std::wstring> names;
    std::error_code error;
    for (fs::directory_iterator entry(workspace_folder({}), error), end; !error && entry != end; entry.increment(error))
        if (const std::wstring name = to_wide(entry->path().filename());
            entry->is_directory(error) && name != unfinished_import)
            names.push_back(name);
    std::ranges::sort(names);
    return names;
}

bool switch_workspace(const std::wstring& name)
{
    ContentsManager& contents = GetContentsManager();
    if (name == contents.WorkspaceName())
        return true;
    const ToolInHand tool;
    if (!is_plain_name(name) || is_document_busy() || !has_room_for(name) || !store_everything())
        return false;
    end_scripting();
    close_workspace_contents();
    DataSourceSerializer::DestroyAll();
    const bool switched = contents.SwitchWorkspace(name);
    mixer_reset_for_workspace();
    load_everything();
    return switched;
}

// What the program records by itself stays here, also in a library that was set aside or is not open at the moment.
// The bytes of deleted scripts may still lie in a library, so others get a new one.
class GivenScripts
{
public:
    GivenScripts()
    {
        remove_unfinished_import();
        std::error_code error; // what cannot be written there is not exported
        fs::create_directories(m_folder, error);
    }
    ~GivenScripts() { remove_unfinished_import(); }
    GivenScripts(const GivenScripts&) = delete;

    // As zip_pack_folder asks. A file that does not exist ends the export.
    fs::path InPlaceOf(const fs::path& file)
    {
        if (!IsLibrary(file) && !IsLibrary(file.stem()))
            return file;
        const ScriptPlace own = open_script_place(to_wide(file));
        if (!own.IsOpen())
            return {};
        const fs::path given = m_folder / (std::to_string(++m_count) + ".scripts");
        const ScriptPlace place = open_script_place(to_wide(given));
        return place.IsOpen() && copy_painters_scripts(own, place) ? given : m_folder / "none";
    }

private:
    static bool IsLibrary(const fs::path& file) { return type_of_file_name(TNxStringUTF8(to_wide(file))) == 'Q4SD'; }

    const fs::path m_folder = workspace_folder(unfinished_import);
    int m_count = 0;
};

bool export_workspace(const std::wstring& archive)
{
    const BusyCursor busy;
    const ToolInHand tool;
    if (!store_everything())
        return false;
    GivenScripts scripts;
    return zip_pack_folder(workspace_folder(GetContentsManager().WorkspaceName()), to_path(archive),
                           [&scripts](const fs::path& file) { return scripts.InPlaceOf(file); });
}

// Any archive can be unpacked; one without any of these is something else.
static bool holds_workspace(const fs::path& folder)
{
    constexpr ContentName names[] = {ContentName::MainResourceFile, ContentName::PreferenceFile,
                                     ContentName::BrushesFolder, ContentName::ColourSet, ContentName::PaperLibrary};
    return std::ranges::any_of(names, [&](ContentName name) {
        std::error_code error;
        return fs::exists(folder / to_path(ContentsManager::GetContentName(name)), error);
    });
}

void remove_unfinished_import()
{
    std::error_code error;
    fs::remove_all(workspace_folder(unfinished_import), error);
}

// The giver may have worked with libraries outside of the workspace. Those inside of it have no whole paths.
static void forget_libraries_left_behind(const fs::path& folder)
{
    const std::string file = folder / to_path(ContentsManager::GetContentName(ContentName::PreferenceFile));
    pugi::xml_document preferences;
    if (!DataBinding::read_xml_document(file, preferences))
        return;
    for (pugi::xml_node value : preferences.child("preferences").children("datasource")) {
        const std::string_view name = value.attribute("name").value(), path = value.child_value();
        std::error_code error;
        if (name.starts_with("Daubery/Preferences/UserLibraries/") && path.starts_with('/') && !fs::exists(path, error))
            value.remove_children();
    }
    DataBinding::write_xml_document(file, preferences);
}

std::optional<std::wstring> import_workspace(const std::wstring& archive)
{
    const BusyCursor busy;
    const std::wstring name = free_name(to_wide(to_path(archive).stem()));
    remove_unfinished_import();
    const fs::path folder = workspace_folder(unfinished_import);
    std::error_code error;
    fs::create_directories(folder, error);
    Unpacking result = error ? Unpacking::NoRoom : zip_unpack_archive(to_path(archive), folder);
    if (result == Unpacking::Done && (!is_plain_name(name) || !holds_workspace(folder)))
        result = Unpacking::Damaged;
    if (result == Unpacking::Done) {
        forget_libraries_left_behind(folder);
        fs::rename(folder, workspace_folder(name), error);
    }
    if (result == Unpacking::Done && !error)
        return name;
    remove_unfinished_import();
    message_box_by_key(result == Unpacking::Damaged ? "Workspace Not Imported" : "No Room For Workspace");
    return {};
}
