#include "tavolin/views/current_document.h"

#include "tavolin/cloning/source_image.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/selection.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/io/movies/movie.h"
#include "tavolin/materials/document_paper.h"
#include "tavolin/materials/paper_script.h"
#include "tavolin/scripts/recording_headers.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/string_commands.h"
#include "tavolin/text/text_layers.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/carried_objects.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/tools/tool_holder.h"
#include "tavolin/views/tools/tool_scripts.h"
#include "tavolin/views/view_rotation.h"
#include "tavolin/views/view_zoom.h"

namespace
{

constexpr uint16_t change_file_opcode = 59;

// Without the picture, playback goes on with the present one, or leaves out what was done to it.
void play_change_file(const std::string& name, ScriptPlaybackNode& node)
{
    canvas* document = picture_in_script(name);
    if (!document && (document = open_brought_document(name)))
        node.pictures[name] = document;
    node.missing_picture = document ? std::nullopt : std::optional(name);
    node.works_in_front = node.pictures.empty();
    if (!document)
        return;
    set_current_picture(document);
    take_waiting_tool();
}

bool change_file_command(const ScriptCall& call)
{
    if (call.mode == ScriptMode::Register)
        set_script_opcode_flags(change_file_opcode, ScriptAttributes::SwitchesPicture | ScriptAttributes::FindsPicture);
    return run_name_script_command(call, {"change_file", change_file_opcode}, change_file_command,
                                   [&call](const std::string& name) {
                                       play_change_file(name, *call.node);
                                       return true;
                                   });
}

const ScriptCommands commands = {change_file_command};

// A text that was begun here before another document came in front. Those of files stay: to look at them changes
// nothing.
void end_empty_text(canvas& document)
{
    if (!edits_texts(current_tool_kind()) && !document.history.undo.empty())
        remove_empty_text_layer(document);
}

} // namespace

void install_current_picture(canvas* document)
{
    set_current_edit_area(document ? find_edit_area_for_window(document->window) : nullptr);
    set_current_document(document);
    for (canvas* const other : open_documents()) // only one has marks
        if (DbryEditArea* const area = find_edit_area_for_window(other->window))
            area->RefreshLayerMarks();
    if (document) {
        use_paper_of(*document);
        follow_source_image(*document);
        end_empty_text(*document);
    }
    sync_zoom_preset_index();
    publish_rotation_readout(false);
    RedrawObjects(objects::brush_dab_preview, true);
    RedrawObjects(objects::crop_width, false);
    update_divine_proportion_controls(true);
    update_layout_grid_controls(true);
    invalidate_brush_ghost();
    publish_undo_state();
    rebuild_window_menu();
    show_document_state();
    update_layer_position_readout(true);
    movie_refresh_current_frame();
    if (document) {
        const ScriptRecordingPause pause; // a script that changes the document has the tool do it again
        Tools::current_tool().BeginInDocument(*document);
    }
}

void record_change_of_document(const canvas& document)
{
    if (!is_script_recording()) // nor does it get a name for recordings
        return;
    record_script_pstring(change_file_opcode, told_picture_name(document));
    if (is_script_playing())
        return;
    // What was done to the picture that is left may be passed over when this is played. The paper that was chosen for
    // it then lies on the one in front.
    record_whole_paper();
    record_start_random();
}
