#include "tests/end_to_end/replay/recording_of_deed.h"

#include "tavolin/document/rects.h"
#include "tavolin/scripts/held_records.h"
#include "tavolin/scripts/recording_headers.h"
#include "tavolin/scripts/script_files.h"
#include "tavolin/scripts/script_storage.h"
#include "tavolin/upcalls/scripted_work.h"

void RecordingOfDeed::Begin(const Rect& selected)
{
    write_held_records(); // of what was done before
    m_session = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    m_session->live = true;
    record_script_version();
    record_start_time(); // playing a recording gives back what is the painter's
    if (!is_empty_rect(selected))
        record_reference_rectangle(selected);
    record_start_random();
    record_opening_state();
    record_current_colors();
    record_stroke_options();
    record_selection_edges();
    record_mixer_paint();
    tell_color_set_again();
    record_clone_points();
    record_start_random();
    m_begin = Position();
}

ScriptPosition RecordingOfDeed::Position()
{
    write_held_records();
    return m_session->storage->Tell();
}

bool RecordingOfDeed::End()
{
    const bool has_records = Position() != m_begin;
    m_session->live = false;
    session_finish(*m_session);
    return has_records;
}

std::unique_ptr<ScriptSession> RecordingOfDeed::Reopen() const
{
    return session_reopen(*m_session);
}

void RecordingOfDeed::Export(const std::string& file) const
{
    script_export_text(*Reopen(), 0, {file.begin(), file.end()});
}
