#include "tavolin/scripts/recordings.h"

#include "platform/toolbox/text.h"
#include "tavolin/base/binding/data_source.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/selection.h"
#include "tavolin/scripts/held_pictures.h"
#include "tavolin/scripts/held_records.h"
#include "tavolin/scripts/painters_scripts.h"
#include "tavolin/scripts/recording_headers.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_library.h"
#include "tavolin/scripts/script_names.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_storage.h"
#include "tavolin/scripts/script_transport.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/scripted_work.h"

#include <algorithm>
#include <iterator>
#include <map>

namespace
{

struct Recordings {
    std::unique_ptr<ScriptSession> painters;
    std::unique_ptr<ScriptSession> background;
    bool left = false; // for scratch paper
};

Recordings& recordings()
{
    static Recordings all;
    return all;
}

void record_selected_rectangle()
{
    const canvas* const document = current_document();
    bool is_rectangle = false;
    if (!document || !picture_has_selection(document, &is_rectangle) || !is_rectangle)
        return;
    record_reference_rectangle(document->mask_bounds);
    record_drawing_mode(*document);
}

void record_all_in_hand()
{
    record_start_random();
    record_hand();
    tell_color_set_again();
    record_start_random(); // again: brushes take some numbers as they are chosen
}

void set_left(bool left)
{
    write_held_records();
    recordings().left = left;
    for (ScriptSession* const session : {recordings().painters.get(), recordings().background.get()})
        if (session)
            session->live = !left;
}

// In the library that it was written to, whichever is open by now. False: the painter does not want to keep it.
bool name_recording(const StoredScript& recording)
{
    const std::optional<std::string> name = ask_recording_name(recording.place, pictures_in_script(recording));
    if (!name)
        return false;
    const std::optional<StoredScript> replaced = find_script(*name, recording.place);
    if (!rename_script(recording, *name)) {
        show_alert_message(message_not_saved); // it stays, and lists tell its time
        return true;
    }
    if (replaced)
        delete_script(*replaced);
    if (running_playbacks() == 0 && recording.place == current_script_place())
        select_script_by_name(*name); // ready to be played
    return true;
}

void session_save_recording(std::unique_ptr<ScriptSession> session)
{
    {
        const RecordInto only(*session);
        record_end_time();
    }
    session_finish(*session);
    if (session->save_without_name) // nobody has asked for it, so nobody needs to know
        return;
    if (session->write_failed)
        show_alert_message(message_not_saved);
    const StoredScript recording = session->storage->Stored();
    if (!name_recording(recording))
        return session_discard(*session);
    make_script_thumbnail(recording);
    refresh_script_selector();
}

} // namespace

void record_hand()
{
    record_opening_state();
    record_current_colors();
    record_stroke_options();
    record_selection_edges();
    record_mixer_paint();
    record_clone_points();
}

std::unique_ptr<ScriptSession> record_script_start(bool with_opening_state, bool is_painters)
{
    std::unique_ptr<ScriptSession> session = session_create(script_storage_kind(), ScriptContent::Script);
    if (!session)
        return nullptr;
    session->save_without_name = !is_painters;
    {
        const RecordInto only(*session);
        record_script_version();
        record_artist_name();
        record_start_time();
        record_selected_rectangle();
        record_picture_name();
        session->storage->begins_with_all_in_hand = with_opening_state;
        if (with_opening_state)
            record_all_in_hand();
    }
    session->live = !recordings().left;
    if (with_opening_state)
        record_start_random(); // recordings that go on need the new numbers, too
    return session;
}

bool start_script_recording(bool with_opening_state)
{
    write_held_records();
    recordings().painters = record_script_start(with_opening_state);
    if (!recordings().painters)
        show_alert_message(message_out_of_memory);
    set_ui_state(kScriptIsRecorded, is_script_recorded());
    return is_script_recorded();
}

void leave_recordings()
{
    set_left(true);
}

void return_to_recordings()
{
    set_left(false);
    tell_recordings_again();
}

void tell_recordings_again()
{
    if (is_script_recording())
        record_all_in_hand();
}

void finish_script_recording()
{
    if (is_script_recorded()) {
        write_held_records();
        session_save_recording(std::move(recordings().painters));
    }
    set_ui_state(kScriptIsRecorded, false);
}

bool is_script_recorded()
{
    return recordings().painters != nullptr;
}

bool start_background_session()
{
    if (!feature_enabled("Scripting") || !current_script_library())
        return true;
    std::unique_ptr<ScriptSession> session = record_script_start(true, false);
    if (!session) {
        show_alert_message(message_out_of_memory);
        return true;
    }
    const int32_t id = session->storage->Id();
    constexpr uint16_t flags = ScriptLibrary::EntryFlags::Automatic | ScriptLibrary::EntryFlags::BeingWritten;
    current_script_library()->Rename(id, script_time_text(GetDateTime(nullptr)));
    current_script_library()->SetFlags(id, flags);
    recordings().background = std::move(session);
    return true;
}

void purge_old_sessions()
{
    constexpr uint32_t seconds_a_day = 86400;
    static DataBinding::DataSource<int32_t> days("auto-session-keep-days", 1, true);
    const std::shared_ptr<ScriptLibrary>& library = current_script_library();
    const uint32_t kept = uint32_t(std::max(days.GetValue(), 1)) * seconds_a_day, now = GetDateTime(nullptr);
    std::multimap<uint32_t, int> by_beginning;
    for (const int index : library ? library->Entries() : std::vector<int>())
        if (const ScriptLibrary::Entry& entry = *library->Find(index);
            entry.flags & ScriptLibrary::EntryFlags::Automatic)
            by_beginning.emplace(entry.time, index);
    // Nothing tells when one ended, but it had when the next one began.
    for (auto old = by_beginning.begin(); old != by_beginning.end(); ++old)
        if (const auto next = std::next(old); next != by_beginning.end() && next->first < now - kept)
            library->Delete(old->second);
}

void end_scripting()
{
    playback_end(true);
    finish_script_recording();
    if (recordings().background)
        session_save_recording(std::move(recordings().background));
    close_script_library();
}
