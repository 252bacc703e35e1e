#include "tavolin/masks/mask_commands.h"

#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/mask_values.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/thumbnail_cache.h"
#include "tavolin/masks/channel_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/selection/selection_commands.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_steps.h"

#include "riplib/picture_database.h"

#include <algorithm>
#include <vector>

namespace
{

constexpr BareScriptCommand clear_record = {"clear_the_mask", 142, ScriptNeeds::Picture};
constexpr BareScriptCommand invert_record = {"invert_the_mask", 143, ScriptNeeds::Picture};

bool clear_command(const ScriptCall& call)
{
    return run_bare_script_command(call, clear_record, clear_command, clear_current_mask);
}

bool invert_command(const ScriptCall& call)
{
    return run_bare_script_command(call, invert_record, invert_command, invert_current_mask);
}

const ScriptCommands commands = {clear_command, invert_command};

// False: all was so before, and the painter is told.
bool change_mask(canvas& document, const MaskValues& mask, const Rect& area, uint16_t opcode,
                 const std::function<uint8_t(uint8_t value, int kept)>& changed)
{
    DocumentChange change(document);
    const bool is_changed = change_mask_values(document, mask, area, int16_t(opcode), changed);
    if (!is_changed && !is_script_playing()) {
        message_box_by_key("Nothing Changed");
        return false;
    }
    forget_thumbnails(document.current_channel_item->channel);
    change.Finish();
    return true;
}

} // namespace

void clear_current_mask()
{
    canvas* const document = current_document();
    if (!document)
        return;
    if (const MaskValues mask(*document); mask.Exist()) {
        if (refuse_locked_target(*document))
            return;
        if (!change_mask(*document, mask, mask.Place(), clear_record.opcode, [](uint8_t, int) { return uint8_t(255); }))
            return;
    } else if (picture_has_selection(document)) {
        remove_selection(*document, int16_t(clear_record.opcode));
    }
    record_script_opcode(clear_record.opcode);
}

void invert_current_mask()
{
    canvas* const document = current_document();
    if (!document)
        return;
    const MaskValues mask(*document);
    if (!mask.Exist()) {
        const ScriptRecordingPause one_record;
        invert_selection(*document);
    } else {
        if (refuse_locked_target(*document))
            return;
        bool is_rect = false;
        const bool selected = picture_has_selection(document, &is_rect);
        const Rect area = selected ? common_rect(mask.Place(), document->mask_bounds) : mask.Place();
        if (is_empty_rect(area))
            return;
        const bool merges = selected && !is_rect;
        const auto invert = [merges](uint8_t value, int kept) {
            const int inverted = 255 - value;
            return uint8_t(merges ? inverted + (value - inverted) * kept / 255 : inverted);
        };
        if (!change_mask(*document, mask, area, invert_record.opcode, invert))
            return;
    }
    record_script_opcode(invert_record.opcode);
}
