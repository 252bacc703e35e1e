#include "tavolin/app/loop/picture_errors.h"

#include "nxcore/memory/allocator.h"
#include "riplib/tile_manager.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/undo/memory_shortage.h"

#include <atomic>
#include <string>
#include <utility>

namespace
{

constexpr int16_t disk_error_message = 75;

std::atomic<int16_t> waiting_error = 0;

} // namespace

void report_picture_database_error(int16_t code)
{
    waiting_error = code;
}

void tell_picture_errors()
{
    ITileManager& tiles = ITileManager::instance();
    if (const int16_t code = waiting_error.exchange(0))
        message_box_by_key("Str#|1_" + std::to_string(code));
    const bool memory_ran_short = NxMemoryRanShort();
    if (std::exchange(memory_ran_out(), false))
        show_alert_message(message_out_of_memory);
    else if (memory_ran_short)
        message_box_by_key("Memory Short");
    if (tiles.GetDiskError()) {
        tiles.SetDiskError(false);
        show_alert_message(disk_error_message);
    }
    const bool overflow = tiles.GetTempFileOverflow();
    tiles.SetTempFileOverflow(false);
    if (tiles.GetPixelsLost()) {
        tiles.SetPixelsLost(false);
        message_box_by_key("Pixels Lost");
    } else if (overflow) {
        show_alert_message(message_temporary_disk_full);
    }
}
