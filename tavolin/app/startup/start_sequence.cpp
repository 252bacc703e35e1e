#include "tavolin/app/startup/start_sequence.h"

#include "platform/not_built.h"
#include "platform/renderer/density_tables.h"
#include "platform/toolbox/dialogs.h"
#include "platform/toolbox/menus.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/toolbox/textedit.h"
#include "platform/toolbox/windows.h"
#include "platform/windows/window.h"
#include "nxcore/memory/globals.h"
#include "riplib/rip.h"
#include "tavolin/app/binding/global_sources.h"
#include "tavolin/app/binding/source_registry.h"
#include "tavolin/app/loop/event_loop.h"
#include "tavolin/app/startup/open_at_start.h"
#include "tavolin/app/startup/quit.h"
#include "tavolin/app/toolbox/alerts.h"
#include "tavolin/app/windows/program_windows.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/commands/program_menus.h"
#include "tavolin/interface/palettes.h"
#include "tavolin/materials/contents_manager.h"
#include "tavolin/materials/paper_library.h"
#include "tavolin/painting/brush_engine_host.h"
#include "tavolin/views/pen_input.h"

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
    InitCursor();
}

bool start_brush_host()
{
    init_brush_engine();
    return true;
}

bool find_contents()
{
    return !contents_start_check(false);
}

bool load_named_sources()
{
    create_global_sources();
    DataBinding::DataSourceRegistry::Instance().LoadAll();
    return true;
}

void report_picture_database_error(int16_t code)
{
    show_alert_message(code);
}

bool prepare_pictures()
{
    IRIP& rip = RIP_instance();
    rip.SetReportRipErrorCallback(report_picture_database_error);
    rip.SetAbsorbtionDensityTables(getAbsorptionTable(), getDensityTable());
    return rip.init();
}

bool choose_first_colours()
{
    reset_colors();
    return true;
}

bool show_main_window()
{
    return ShowWindow(program_windows().main, SW_SHOWMAXIMIZED) || true;
}

bool make_menus()
{
    setup_menus();
    MacDrawMenuBar();
    return true;
}

// In the order in which the subsystems need each other.
struct StartStep {
    bool (*run)();
    int16_t failure_text; // 0: the step has told the user itself
};
constexpr StartStep start_steps[] = {
    {start_brush_host, 0},
    {find_contents, 12},
    {load_named_sources, 0},
    {open_main_contents, 0},
    {prepare_pictures, 0},
    {brush_engine_start, 8},
    {choose_first_colours, 0},
    {make_menus, 0},
    {open_default_paper_library, 0},
    {select_start_paper, 0},
    {select_start_brush, 0},
    {load_classic_palettes, 0},
    {create_pen_tablet, 0},
    {show_main_window, 0},
    {open_first_document, 0},
};

// A step that is not built yet counts as done.
bool run_step(const StartStep& step)
{
    bool done = true;
    run_if_built([&] { done = step.run(); });
    if (!done && step.failure_text)
        alert_ind_string(failure_texts, step.failure_text);
    return done;
}

} // namespace

void AppMain()
{
    starting = true;
    app_pre_init();
    if (AppInit()) {
        starting = false;
        RunEventLoop();
    }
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
