#include "tavolin/scripts/paused_work.h"

#include "tavolin/document/canvas.h"
#include "tavolin/scripts/held_records.h"
#include "tavolin/scripts/recording_headers.h"
#include "tavolin/scripts/recordings.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_session.h"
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
        m_layers = ChosenLayers(*m_picture);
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

bool PausedWork::ReturnToPicture() const
{
    if (!m_picture)
        return true;
    set_current_picture(m_picture);
    if (current_document() != m_picture)
        return false;
    if (ChosenLayers(*m_picture) != m_layers) {
        m_layers.Choose(*m_picture);
        record_chosen_layers(*m_picture);
    }
    return true;
}

std::unique_ptr<ScriptSession> PausedWork::TakeHand()
{
    const std::unique_ptr<ScriptSession> hand = std::move(m_hand);
    if (!hand)
        return nullptr;
    session_finish(*hand);
    return session_reopen(*hand);
}
