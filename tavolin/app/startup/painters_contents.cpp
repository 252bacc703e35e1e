#include "tavolin/app/startup/painters_contents.h"

#include "platform/windows/input.h"
#include "platform/windows/window.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/windows/program_windows.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/brushes/brush_tracking.h"
#include "tavolin/colour/colour_set_file.h"
#include "tavolin/colour/colour_sources.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/canvas_grid.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/effects/surface/applied_textures.h"
#include "tavolin/effects/surface/lighting_presets.h"
#include "tavolin/materials/current_pattern.h"
#include "tavolin/materials/gradient_library.h"
#include "tavolin/materials/looks.h"
#include "tavolin/materials/material_libraries.h"
#include "tavolin/materials/paper_library.h"
#include "tavolin/materials/paper_settings.h"
#include "tavolin/materials/path_library.h"
#include "tavolin/materials/weave_library.h"
#include "tavolin/scripts/painters_scripts.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/views/tools/own_brush_tools.h"

bool check_workspace_reset()
{
    if (!IsShiftHeld())
        return false;
    ShowWindow(program_windows().main, SW_SHOWMAXIMIZED); // it holds the question
    return message_box_by_key("Reset Workspace", MessageBoxType::NoYes) == 2;
}

bool open_content_libraries()
{
    const bool settings = open_main_contents();
    load_undo_max_level();
    brush_tracking_load();
    load_wet_fringe();
    load_grid_settings();
    open_last_material_library(MaterialKind::Patterns);
    open_last_material_library(MaterialKind::Nozzles);
    open_last_gradient_library();
    open_last_weave_library();
    open_last_path_library();
    open_last_look_library();
    open_last_lighting_library();
    open_last_script_library();
    open_current_color_set();
    return open_last_paper_library() && settings;
}

bool build_library_files()
{
    rebuild_paper_icons();
    const bool paper = select_start_paper();
    get_applied_texture_previews();
    return select_start_brush() && paper;
}

bool workspace_palettes()
{
    connect_colour_sources();
    reset_colors();
    load_picker_colors();
    return true;
}

void close_workspace_contents()
{
    save_last_brush(Tools::painters_brush());
    save_wet_fringe();
    save_grain_states();
    forget_grain_states();
    save_grid_settings();
    forget_pattern();
    close_material_libraries();
    save_picker_colors();
    save_undo_max_level();
    GetContentsManager().CloseAll();
}
