#include "tavolin/scripts/paused_work.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/save_format.h"
#include "tavolin/scripts/held_records.h"
#include "tavolin/scripts/recording_headers.h"
#include "tavolin/scripts/recordings.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_session.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/upcalls/chosen_channel.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/scripted_work.h"

#include <utility>

PausedWork::PausedWork() = default;
PausedWork::~PausedWork() = default;
PausedWork::PausedWork(PausedWork&&) noexcept = default;
PausedWork& PausedWork::operator=(PausedWork&&) noexcept = default;

PausedWork::PausedWork(bool of_recording) : m_picture(current_document())
{
    if (m_picture) {
        m_picture_name = told_picture_name(*m_picture);
        m_page = save_format_of(*m_picture).book_page;
        m_page_name = m_picture->file_name;
        m_frame = frame_of_movie(*m_picture);
        m_layers = ChosenLayers(*m_picture);
        m_channel = remember_channel_item(m_picture);
    }
    if (!of_recording)
        return;
    for (canvas* const document : open_documents())
        m_pictures[told_picture_name(*document)] = document;
    write_held_records(); // of what was done before
    m_hand = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    const RecordInto only(*m_hand);
    record_script_version();
    record_hand();
}

void PausedWork::Forget(const canvas* closed)
{
    if (m_picture == closed)
        m_picture = nullptr;
    std::erase_if(m_pictures, [closed](const auto& known) { return known.second == closed; });
}

// Each time that it is shown, it is another document.
void PausedWork::FindPage()
{
    for (canvas* const document : open_documents())
        if (m_page.Length() > 0 && save_format_of(*document).book_page == m_page &&
            document->file_name == m_page_name) {
            m_picture = document;
            m_layers = ChosenLayers(*document);
            m_channel = remember_channel_item(document);
            go_on_with_document(*document);
        }
}

bool PausedWork::ReturnToPicture()
{
    if (!m_picture)
        FindPage();
    if (!m_picture)
        return true;
    set_current_picture(m_picture);
    if (current_document() != m_picture || !return_to_frame(*m_picture, m_frame))
        return false;
    ReturnToLayers();
    return true;
}

void PausedWork::ReturnToLayers()
{
    const RememberedChannel now = remember_channel_item(m_picture);
    const bool takes_paint = now.kind != ChannelKind::DocumentChannel || now.channel->shown;
    if (ChosenLayers(*m_picture) == m_layers && now.kind == m_channel.kind && now.channel == m_channel.channel &&
        takes_paint)
        return;
    m_layers.Choose(*m_picture);
    record_chosen_layers(*m_picture);
    tell_document_changed(*m_picture);
    return_to_channel(*m_picture, m_channel);
}

std::unique_ptr<ScriptSession> PausedWork::TakeHand()
{
    const std::unique_ptr<ScriptSession> hand = std::move(m_hand);
    if (!hand)
        return nullptr;
    session_finish(*hand);
    return session_reopen(*hand);
}
