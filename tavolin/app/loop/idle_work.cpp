#include "tavolin/app/loop/idle_work.h"

#include "platform/toolbox/events.h"
#include "riplib/tile_manager.h"
#include "tavolin/base/content/preference_record.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/document/memory.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/upcalls/quitting.h"

namespace
{

bool write_one_dirty_tile()
{
    const auto flags = preference_record().Get<uint8_t>(preference_field::general_flags);
    return !(flags & kNoIdleWriting) && ITileManager::instance().write_dirty_buffer();
}

// Computers are shut down, and programs end in other ways, while this one runs.
bool keep_changed_settings(uint32_t last_action)
{
    constexpr uint32_t pause = 20 * 60; // ticks
    static uint32_t action_before = 0, kept_at = 0;
    if (last_action == action_before || TickCount() - kept_at < pause || current_playback()) // whose brush is its own
        return false;
    static bool was_told = false;
    const bool kept = keep_settings();
    if (!kept && !was_told)
        message_box_by_key("Settings Not Kept");
    was_told = !kept;
    action_before = last_action;
    kept_at = TickCount();
    return true;
}

} // namespace

bool do_background_work(uint32_t last_action)
{
    constexpr uint32_t long_rest = 60 * 60; // ticks
    free_memory_to_desired_level();
    if (TickCount() - last_action > long_rest)
        ITileManager::instance().GiveBackFreeTiles();
    return keep_changed_settings(last_action) || write_one_dirty_tile();
}
