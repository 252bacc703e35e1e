#include "tavolin/layers/layer_locks.h"

#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/scripts/script_playback.h"

#include <algorithm>

namespace
{

constexpr int16_t no_paint_target = 606, group_chosen = 219; // messages

bool holds_lock(const cruiser& item)
{
    return item.flags & cruiser_flag::locked ||
           (is_container(item) &&
            std::ranges::any_of(list_members<cruiser>(static_cast<const cruiser_group&>(item).members), holds_lock));
}

} // namespace

bool layer_is_locked(canvas& document, const cruiser& item)
{
    if (holds_lock(item))
        return true;
    for (const cruiser* around = find_parent_group(document, &item); around && around != &document;
         around = find_parent_group(document, around))
        if (around->flags & cruiser_flag::locked)
            return true;
    return false;
}

bool refuse_locked_layer(canvas& document, const cruiser* changed)
{
    if (!changed || changed == &document || !layer_is_locked(document, *changed))
        return false;
    show_alert_message(no_paint_target);
    return true;
}

bool refuse_group(const cruiser& changed)
{
    if (changed.type != CruiserType::Group)
        return false;
    if (!is_script_playing())
        show_alert_message(group_chosen);
    return true;
}

bool leave_out_locked_layers(canvas& document, std::vector<cruiser*>& changed)
{
    const cruiser* const first = changed.empty() ? nullptr : changed.front();
    std::erase_if(changed, [&document](const cruiser* item) { return layer_is_locked(document, *item); });
    if (changed.empty())
        refuse_locked_layer(document, first);
    return !changed.empty();
}
