#include "tavolin/upcalls/quitting.h"

#include "bristlon/engine/engine.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/resources.h"
#include "riplib/tile_manager.h"
#include "tavolin/app/recovery/recovery.h"
#include "tavolin/app/startup/painters_contents.h"
#include "tavolin/base/binding/preference_file.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/binding/string_preference.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/content/preference_record.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/toolbox/resource_records.h"
#include "tavolin/base/windows/program_windows.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/brushes/brush_tracker.h"
#include "tavolin/cloning/painting_styles.h"
#include "tavolin/colour/colour_set_file.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/colour/mixer_files.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/canvas_grid.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/framework/core/item_factory.h"
#include "tavolin/framework/data/palette_visibility.h"
#include "tavolin/io/movies/movie_navigation.h"
#include "tavolin/palettes/custom_palettes.h"
#include "tavolin/palettes/palette_places.h"
#include "tavolin/plugins/host/plugin_host.h"
#include "tavolin/scripts/recordings.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_transport.h"
#include "tavolin/selection/clipboard.h"
#include "tavolin/selection/system_clipboard.h"
#include "tavolin/sketchbook/sketchbook.h"
#include "tavolin/touch/tactiva.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/event_loop.h"
#include "tavolin/upcalls/window_procedures.h"
#include "tavolin/views/closing_question.h"
#include "tavolin/views/document_input.h"
#include "tavolin/views/tools/own_brush_tools.h"

#include <algorithm>
#include <vector>

namespace
{

bool quitting = false; // documents are closed, or close now
bool agreed = false;   // every question was answered, and all is closed: the loop ends
bool allowed = false;  // for the next try only, though the loop does not wait: the Quit command runs inside an event

// The next start goes without a welcome when the user holds Alt.
void note_welcome_choice()
{
    if (current_modifiers() & optionKey)
        preference_record().Set(preference_field::welcome_at_start, false);
}

// Asks about a document while the user sees it.
bool may_close(canvas* document)
{
    if (document->modified)
        set_current_picture(document);
    return confirm_close_document(*document);
}

// Whatever can be cancelled comes first: until every question is answered, nothing closes.
bool close_everything()
{
    const std::vector<canvas*> documents = open_documents();
    const ToolKind tool = current_tool_kind();
    if (save_application_state() && std::ranges::all_of(documents, may_close)) {
        quitting = true; // documents that close now are opened again at the next start
        quitting = close_all_documents(false) && !dropped_files_wait(); // who opened one meanwhile wants to see it
    }
    if (!quitting && current_tool_kind() != tool)
        give_back_tool(tool); // it was put away
    return quitting;
}

} // namespace

bool quit_application()
{
    if ((!loop_is_waiting() && !allowed) || is_document_busy() || movie_is_playing())
        return false;
    if (is_script_playing()) { // ends as by Escape
        playback_end(true);
        show_script_transport();
    }
    if (allowed)
        note_welcome_choice(); // the window manager's Alt+F4 means nothing else
    allowed = false;
    if (!quitting) {
        if (touch_mode_is_on())
            get_tactiva().StopAutoPaintingForQuit();
        finish_script_recording(); // while there is a picture to show for it
        if (!close_everything())
            return false;
        export_clipboard_to_scrap();
        forget_recovery_copies();
        Bristlon_brush_terminate();
    }
    agreed = true;
    return true;
}

void allow_quitting()
{
    allowed = true;
}

bool is_quitting()
{
    return quitting;
}

bool quit_was_agreed()
{
    return agreed;
}

static void save_state_of_work()
{
    renewed_res_file(main_resource_file()); // what other programs have kept there stays
    save_custom_palettes();
    keep_arrangement();
    save_last_brush(Tools::painters_brush());
    save_wet_fringe();
    save_usual_painting_settings();
    write_brush_tracker_lists();
    save_picker_colors();
    mixer_save_on_quit();
    save_undo_max_level();
    save_preference_record();
    keep_main_window_place();
}

bool save_application_state()
{
    constexpr int yes = 2;
    if (!save_current_color_set() && message_box_by_key("Color Set Not Kept", MessageBoxType::NoYes) != yes)
        return false;
    playback_end(true); // one may pause: what is kept now is the painter's
    show_script_transport();
    put_current_tool_away();
    save_state_of_work();
    return true;
}

bool keep_settings()
{
    const bool colours = save_current_color_set();
    save_state_of_work();
    save_grid_settings();
    if (main_resource_file() != -1)
        UpdateResFile(main_resource_file());
    DataBinding::DataSourceRegistry::Instance().WriteAll();
    return DataBinding::DataSourceSerializer::WriteAll() && colours;
}

void keep_settings_at_end()
{
    // What is kept is the painter's. A script cannot end while it plays a record, as when the display is lost during a
    // stroke.
    playback_end(true);
    if (!current_playback())
        keep_settings();
}

void app_shutdown()
{
    end_scripting();
    Drafton::get_sketchbook().Shutdown();
    end_plugins();
    get_clipboard_contents().Clear();
    Framework::ItemFactory::Release();
    palette_visibility_table().RestoreSavedStates();
    DataBinding::release_string_preferences();
    DataBinding::DataSourceRegistry::Instance().StoreAllAndDestroy();
    close_workspace_contents();
    ITileManager::instance().cleanupTiles();
}
