#include "tavolin/app/startup/start_sequence.h"
#include "tavolin/cloning/auto_painting.h"
#include "tavolin/cloning/painting_presets.h"
#include "tavolin/cloning/photograph_panel.h"

#include "nxcore/memory/globals.h"
#include "nxcore/strings/ascii_translation.h"
#include "platform/renderer/density_tables.h"
#include "platform/toolbox/dialog_updates.h"
#include "platform/toolbox/dialogs.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/menus.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/toolbox/resources.h"
#include "platform/toolbox/textedit.h"
#include "platform/toolbox/windows.h"
#include "platform/windows/modal.h"
#include "platform/windows/services.h"
#include "platform/windows/services/failure.h"
#include "platform/windows/window.h"
#include "riplib/rip.h"
#include "tavolin/app/loop/picture_errors.h"
#include "tavolin/app/preferences/general_preferences.h"
#include "tavolin/app/recovery/recovery.h"
#include "tavolin/app/startup/painters_contents.h"
#include "tavolin/base/binding/global_sources.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/content/preference_record.h"
#include "tavolin/base/messages/messaging.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/windows/monitor_manager.h"
#include "tavolin/base/windows/program_windows.h"
#include "tavolin/brushes/brush_sources.h"
#include "tavolin/commands/program_menus.h"
#include "tavolin/framework/core/item_factory.h"
#include "tavolin/framework/core/layout_loader.h"
#include "tavolin/framework/data/merge_mode.h"
#include "tavolin/framework/data/palette_visibility.h"
#include "tavolin/framework/services/timer.h"
#include "tavolin/framework/widgets/image_list.h"
#include "tavolin/painting/brush_engine_host.h"
#include "tavolin/palettes/layer_pictures.h"
#include "tavolin/palettes/palette_layouts.h"
#include "tavolin/palettes/palettes.h"
#include "tavolin/plugins/host/plugin_host.h"
#include "tavolin/scripts/recordings.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/shapes/shape_attributes.h"
#include "tavolin/shapes/shape_preferences.h"
#include "tavolin/sketchbook/sketchbook.h"
#include "tavolin/touch/media_buttons.h"
#include "tavolin/touch/tactiva.h"
#include "tavolin/undo/memory_shortage.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/event_loop.h"
#include "tavolin/upcalls/first_document.h"
#include "tavolin/upcalls/quitting.h"
#include "tavolin/upcalls/workspaces.h"
#include "tavolin/views/pen_input.h"
#include "tavolin/views/toolbox_buttons.h"
#include "tavolin/welcome/splash_screen.h"

#include <algorithm>
#include <cstdio>

namespace
{

constexpr int16_t failure_texts = 9876; // string list
bool starting = false;

void app_pre_init()
{
    TWIN_NxGlobals::ghMainFrame = program_windows().main;
    InitGraf(&qd);
    InitFonts();
    InitWindows();
    TEInit();
    InitMenus();
    InitDialogs(nullptr);
    update_behind_dialogs() = update_window;
    modal_follower() = follow_waiting;
    InitCursor();
    MonitorManager::Instance().Refresh();
}

bool start_brush_host()
{
    init_brush_engine();
    return true;
}

bool find_contents()
{
    if (contents_start_check(check_workspace_reset()))
        return false;
    remove_unfinished_import();
    return true;
}

// Resource data may come in another character set than the system's.
bool load_character_table()
{
    constexpr int16_t table_id = 10000;
    const Handle table = GetResource('TRSL', table_id);
    if (table && *table)
        InitAsciiTranslationTable(*table, uint32_t(GetHandleSize(table)));
    return true;
}

bool load_named_sources()
{
    create_global_sources();
    create_painting_presets();
    create_photograph_panel();
    Layers::Instance(); // has sources
    Framework::ImageListControl::SetBadgeSource(
        [](const std::wstring& key) { return Layers::Instance().GetVisibleSource(key); });
    Drafton::get_sketchbook(); // has sources, too
    create_double_click_responders();
    create_merge_mode_source();
    create_palette_visibility_sources();
    DataBinding::DataSourceRegistry::Instance().LoadAll();
    follow_cursor_preference();
    return true;
}

bool prepare_pictures()
{
    IRIP& rip = RIP_instance();
    rip.SetFreeMemoryRequestCallback(free_memory_for_tiles);
    rip.SetReportRipErrorCallback(report_picture_database_error);
    rip.SetAbsorbtionDensityTables(getAbsorptionTable(), getDensityTable());
    return rip.init();
}

bool make_menus()
{
    if (!setup_menus())
        return false;
    build_palette_layouts_menu();
    MacDrawMenuBar();
    return true;
}

bool finish_interface()
{
    if (touch_mode_is_on())
        return true; // it has layouts of its own, and loads them when it knows its size
    Framework::set_layout_loading(true);
    load_all_layouts();
    DataBinding::run_general_initializers();
    Framework::set_layout_loading(false);
    return true;
}

bool tell_interface()
{
    publish_current_variant(); // layouts have controls of the brush, too
    Framework::ItemFactory::Instance().BroadcastNotification("application-loaded");
    arrange_palette_windows(); // some elements have an edge of the window for themselves
    return true;
}

bool start_touch_mode()
{
    if (touch_mode_is_on())
        get_tactiva().ActivateWithoutShell();
    return true;
}

bool start_background_recording()
{
    purge_old_sessions();
    return start_background_session();
}

bool show_program()
{
    show_main_window();
    update_all_windows();
    return true;
}

bool show_splash_screen()
{
    constexpr int16_t titles = 400, starting_text = 222;
    const std::wstring message = indexed_text_w(titles, starting_text);
    show_within_memory([&] {
        splash_open();
        splash_set_messages(message, {});
    });
    return true;
}

// What is missing there was told, and the program is of use without it.
template <bool (*step)()>
bool go_on_after()
{
    step();
    return true;
}

// The program is of use without a picture that memory does not hold. The window stands by now: whoever waits for the
// picture sees how far it is, and can stop it.
bool open_first_picture()
{
    starting = false;
    run_event_within_memory([] { open_first_document(); });
    starting = true;
    return true;
}

// In the order in which the subsystems need each other.
struct StartStep {
    bool (*run)();
    int16_t failure_text = 0;             // 0: the step has told the user itself
    const wchar_t* splash_text = nullptr; // for what takes its time
};
constexpr StartStep start_steps[] = {
    {show_splash_screen},
    {start_brush_host},
    {find_contents, 12},
    {session_init},
    {load_character_table},
    {load_named_sources},
    {prepare_pictures, 13},
    {go_on_after<open_content_libraries>, 0, L"Contents"},
    {load_memory_preferences},
    {load_shape_preferences},
    {follow_painters_colours},
    {LoadAllPlugins, 0, L"Plug-ins"},
    {brush_engine_start, 8},
    {make_menus, 12},
    {go_on_after<workspace_palettes>},
    {go_on_after<build_library_files>, 0, L"Papers"},
    {load_classic_palettes},
    {prepare_photographs},
    {finish_interface},
    {restore_medium},
    {create_pen_tablet},
    {show_program},
    {tell_refused_plugins},
    {tell_interface},
    {start_messaging},
    {start_background_recording},
    {open_first_picture},
    {start_touch_mode},
};

// On stderr too, for whoever started the program from a terminal.
void tell_failure(int16_t text)
{
    std::fprintf(stderr, "tavolin: %s\n", indexed_text(failure_texts, text).c_str());
    alert_ind_string(failure_texts, text);
}

bool run_step(const StartStep& step)
{
    if (step.splash_text)
        splash_set_messages({}, StringTable::Instance().Lookup(L"Splash Screen", step.splash_text));
    const bool done = step.run();
    if (!done && step.failure_text)
        tell_failure(step.failure_text);
    return done;
}

} // namespace

void AppMain()
{
    starting = true;
    app_pre_init();
    if (!AppInit()) { // and stores nothing: the settings stay as they were
        if (open_documents().empty())
            forget_recovery_copies();
        return;
    }
    starting = false;
    receive_files_of_later_starts(program_windows().main);
    expect_no_exit();
    RunEventLoop();
    app_shutdown();
}

bool AppInit()
{
    return std::ranges::all_of(start_steps, run_step);
}

bool start_up_in_progress()
{
    return starting;
}
