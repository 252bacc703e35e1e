#include "tavolin/cloning/clone_documents.h"

#include "riplib/picture_database.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/content/preference_record.h"
#include "tavolin/base/files/file_messages.h"
#include "tavolin/base/files/file_paths.h"
#include "tavolin/base/files/file_types.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/brushes/brush_steps.h"
#include "tavolin/brushes/variant_swap.h"
#include "tavolin/colour/document_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/save_format.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/materials/tracing_paper.h"
#include "tavolin/scripts/recording_headers.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/scripts/settings_commands.h"
#include "tavolin/scripts/string_commands.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/upcalls/command_request.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/interface_state.h"

namespace
{

constexpr int16_t messages = 1;
constexpr uint16_t clone_opcode = 58, clone_open_opcode = 56;

TNxStringUTF8 title_of_clone(const canvas& source)
{
    constexpr int16_t title = 5;
    constexpr uint32_t longest = 63;
    constexpr char place[] = "%s";
    std::string text = indexed_text(messages, title);
    if (const size_t at = text.find(place); at != std::string::npos)
        text.replace(at, std::size(place) - 1, source.file_name.GetUTF8());
    return shorten_middle(text, longest);
}

// Every place of the source lies under the same place of what is painted next.
void paint_from(canvas& source)
{
    toggle_tracing_paper(false);
    clone_points().clone_source = &source;
    reset_clone_point_state();
    reset_clone_points();
    clone_source_is_movie() = false;
    rebuild_window_menu();
}

void copy_look(canvas& source, canvas& clone)
{
    constexpr int16_t copying = 23;
    const BusyCursor busy;
    progress_begin(indexed_text(messages, copying).c_str());
    reset_impasto_row_cache();
    std::vector<uint32_t> row(size_t(clone.width));
    for (int v = 0; v < clone.height; ++v) {
        composite_row(&source, v, 0, clone.width, row.data());
        set_transparency_bytes(row.data(), 0, clone.width); // nothing is selected
        clone.pixels->pb_put(v, 0, clone.width, row.data());
        progress_update(float(v) / float(clone.height), false);
    }
    progress_end();
}

// The clone of the current document has become current; false: there is none.
bool open_clone(bool with_look)
{
    canvas* const source = current_document();
    canvas* const clone = source ? make_clone_document(*source, with_look) : nullptr;
    if (!clone || !open_document_window(clone))
        return false;
    if (with_look)
        tell_document_changed(*clone);
    paint_from(*source);
    return true;
}

void take_clone_brush(const QuickClone& options)
{
    if (options.switch_brush)
        new_tool(ToolKind::Cloner);
    else if (options.clone_color && !brush_in_hand().clone_sample)
        toggle_clone_color();
}

// Null: what was cloned is missing, and the source stays as it is.
void open_as_clone(const std::string& name, canvas* source)
{
    const canvas* const before = current_document();
    const canvas* opened = nullptr;
    record_picture_name();
    {
        const ScriptRecordingPause pause;
        DocumentOpening opening;
        if (!name.empty())
            opening.path = make_new_document_path(name);
        open_and_show_document(opening);
        opened = current_document();
        if (!opened || opened == before)
            return;
        if (source)
            paint_from(*source);
    }
    record_script_pstring(clone_open_opcode, opened->file_name.GetUTF8());
}

// --- In scripts

bool clone_command(const ScriptCall& call)
{
    if (call.mode == ScriptMode::Register)
        set_script_opcode_flags(clone_opcode, ScriptAttributes::SwitchesPicture);
    return run_bare_script_command(call, {"clone", clone_opcode, ScriptNeeds::Picture}, clone_command, [] {
        if (!leave_out_for_missing_picture())
            do_clone();
    });
}

constexpr SettingsCommand quick_clone_record = {"quick_clone", 336};

std::vector<ScriptSetting> settings_of(QuickClone& options)
{
    constexpr SettingLimits yes_or_no = {0, 1};
    return {short_setting("clear_image", options.clear_image, yes_or_no),
            short_setting("tracing_paper", options.tracing_paper, yes_or_no),
            short_setting("switch_brush", options.switch_brush, yes_or_no),
            short_setting("clone_color", options.clone_color, yes_or_no)};
}

bool quick_clone_command(const ScriptCall& call)
{
    if (call.mode == ScriptMode::Register)
        set_script_opcode_flags(quick_clone_record.opcode, ScriptAttributes::SwitchesPicture);
    QuickClone options;
    return run_settings_command(call, quick_clone_record, quick_clone_command, settings_of(options), [&] {
        leave_out_for_missing_picture() ? take_clone_brush(options) : quick_clone(options);
    });
}

// Scripts come from anywhere: only the last part of a name counts.
std::string plain_name(const std::string& recorded)
{
    const std::string name = recorded.substr(recorded.find_last_of("/\\:") + 1);
    return is_plain_name(utf8_to_wide(name)) ? name : "";
}

bool clone_open_command(const ScriptCall& call)
{
    if (call.mode == ScriptMode::Register)
        set_script_opcode_flags(clone_open_opcode, ScriptAttributes::SwitchesPicture);
    return run_name_script_command(
        call, {"clone_open", clone_open_opcode, ScriptNeeds::Picture}, clone_open_command, [](const std::string& told) {
            if (const std::string name = plain_name(told); !name.empty())
                open_as_clone(name, leave_out_for_missing_picture() ? nullptr : current_document());
            return true;
        });
}

const ScriptCommands commands = {clone_command, quick_clone_command, clone_open_command};

} // namespace

canvas* make_clone_document(canvas& source, bool with_look)
{
    canvas* const clone = new_document(source.height, source.width, source.GetFolder() + title_of_clone(source),
                                       source.paper_color & 0xFFFFFF, true);
    if (!clone) {
        show_alert_message(message_no_new_document);
        return nullptr;
    }
    clone->resolution = source.resolution;
    clone->resolution_unit = source.resolution_unit;
    clone->resolution_display_unit = source.resolution_display_unit;
    clone->width_unit = source.width_unit;
    clone->height_unit = source.height_unit;
    save_format_of(*clone).SetType(save_format_of(source).format);
    colours_of(*clone).CopySettingsFrom(colours_of(source));
    if (with_look)
        copy_look(source, *clone);
    return clone;
}

void do_clone()
{
    record_picture_name(); // scripts come back to it by this name
    {
        const ScriptRecordingPause pause;
        if (!open_clone(true))
            return;
    }
    record_script_opcode(clone_opcode);
}

void quick_clone(QuickClone options)
{
    record_picture_name();
    {
        const ScriptRecordingPause pause;
        if (!open_clone(!options.clear_image))
            return;
        take_clone_brush(options);
    }
    record_settings(quick_clone_record, settings_of(options));
    // The new picture is as large as its source. Scripts may go on with points of their own.
    if (!is_script_playing() && current_variant().clone_type > CloneType::NormalClone1)
        set_clone_type(uint8_t(CloneType::NoOffsetClone0), false, true);
    if (options.tracing_paper)
        toggle_tracing_paper(true);
}

void quick_clone_from_preferences()
{
    const auto chosen = preference_record().Get<uint8_t>(preference_field::clone_options);
    const auto option = [chosen](int bit) { return int16_t(chosen >> bit & 1); };
    quick_clone({option(0), option(1), option(2), option(3)});
}

void clone_open_file(const std::string& name)
{
    if (canvas* const source = current_document())
        open_as_clone(name, source);
}

void clone_menu_command(const CommandRequest& request)
{
    if (request.modifiers & cmdKey)
        clone_open_file();
    else
        do_clone();
}

void clone_forwarding_command()
{
    clone_open_file();
}
