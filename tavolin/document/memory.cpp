#include "tavolin/document/memory.h"

#include "platform/toolbox/dialogs.h"
#include "platform/toolbox/port.h"
#include "riplib/rip.h"
#include "tavolin/base/toolbox/alerts.h"

#include <string>

namespace
{

constexpr int16_t memory_alert = 109;

struct PascalNumber {
    explicit PascalNumber(uint64_t value) { Qmw_CopyCtoP(std::to_string(value).c_str(), text); }
    uint8_t text[256];
};

} // namespace

bool free_memory_to_desired_level()
{
    ITileManager& tiles = RIP_instance().GetTileManager();
    return tiles.memory_prep(tiles.GetDesiredFreeMem());
}

void show_memory_info()
{
    const RIPInfo info = RIP_instance().GetRIPInfo();
    const PascalNumber used(info.tiles_in_use), locked(info.locked_tiles), free(info.free_tiles),
        budget(RIP_instance().GetTotalMemForApp() / 1024);
    ParamText(used.text, locked.text, free.text, budget.text);
    note_alert(memory_alert);
}
