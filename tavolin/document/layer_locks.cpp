#include "tavolin/document/layer_locks.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/scripts/script_playback.h"

#include <algorithm>

namespace
{

constexpr int16_t group_chosen = 219; // messages

bool holds_lock(const cruiser& item)
{
    return item.flags & cruiser_flag::locked ||
           (is_container(item) &&
            std::ranges::any_of(list_members<cruiser>(static_cast<const cruiser_group&>(item).members), holds_lock));
}

} // namespace

bool layer_is_locked(const cruiser& item)
{
    if (holds_lock(item))
        return true;
    for (const cruiser* around = group_around(item); around; around = group_around(*around))
        if (around->flags & cruiser_flag::locked)
            return true;
    return false;
}

bool refuse_locked_layer(const cruiser* changed)
{
    if (!changed || changed->is_canvas || !layer_is_locked(*changed))
        return false;
    show_alert_message(message_no_paint_target);
    return true;
}

static const cruiser* owner_of(const canvas& document, const channel_item& item)
{
    if (item.kind == ChannelKind::DocumentChannel)
        return nullptr;
    return item.kind == ChannelKind::LayerChannel ? item.layer : document.current_layer;
}

static const cruiser* edited_layer(const canvas& document)
{
    const channel_item* const edited = document.current_channel_item;
    return edited ? owner_of(document, *edited) : document.current_layer;
}

bool refuse_locked_channel(canvas& document, const channel_item& changed)
{
    return refuse_locked_layer(owner_of(document, changed));
}

bool refuse_locked_target(canvas& document)
{
    return refuse_locked_layer(edited_layer(document));
}

bool target_is_locked(canvas& document)
{
    const cruiser* const edited = edited_layer(document);
    return edited && layer_is_locked(*edited);
}

cruiser& place_outside_locks(cruiser& below)
{
    cruiser* place = &below;
    for (cruiser* around = group_around(below); around; around = group_around(*around))
        if (around->flags & cruiser_flag::locked)
            place = around;
    return *place;
}

bool refuse_group(const cruiser& changed)
{
    if (changed.type != CruiserType::Group)
        return false;
    if (!is_script_playing())
        show_alert_message(group_chosen);
    return true;
}

void spread_locks(cruiser_group& holder)
{
    for (cruiser& member : list_members<cruiser>(holder.members)) {
        if (!holder.is_canvas)
            member.flags |= holder.flags & cruiser_flag::locked;
        if (is_container(member))
            spread_locks(static_cast<cruiser_group&>(member));
    }
}

bool refuse_any_lock(canvas& document)
{
    return std::ranges::any_of(list_members<cruiser>(document.members),
                               [](const cruiser& item) { return refuse_locked_layer(&item); });
}

bool leave_out_locked_layers(std::vector<cruiser*>& changed)
{
    const cruiser* const first = changed.empty() ? nullptr : changed.front();
    std::erase_if(changed, [](const cruiser* item) { return layer_is_locked(*item); });
    if (changed.empty())
        refuse_locked_layer(first);
    return !changed.empty();
}
