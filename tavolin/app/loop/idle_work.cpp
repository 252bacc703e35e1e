#include "tavolin/app/loop/idle_work.h"

#include "riplib/tile_manager.h"
#include "tavolin/app/recovery/recovery.h"
#include "tavolin/base/content/preference_record.h"
#include "tavolin/document/memory.h"

namespace
{

bool write_one_dirty_tile()
{
    const auto flags = preference_record().Get<uint8_t>(preference_field::general_flags);
    return !(flags & kNoIdleWriting) && ITileManager::instance().write_dirty_buffer();
}

} // namespace

bool do_background_work()
{
    free_memory_to_desired_level();
    return write_recovery_copy() || write_one_dirty_tile();
}
