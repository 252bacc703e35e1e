#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_walk.h"

namespace
{

// Groups and layers with floaters stand for all that they hold.
void collect_members(const cruiser_group& holder, bool all, std::vector<cruiser*>& found)
{
    for (cruiser& member : list_members<cruiser>(holder.members)) {
        const bool taken = all || member.selected;
        if (is_container(member))
            collect_members(static_cast<const cruiser_group&>(member), taken, found);
        else if (taken)
            found.push_back(&member);
    }
}

} // namespace

const std::vector<cruiser*>& canvas::CollectSelectedLayers()
{
    selected_layers.clear();
    collect_members(*this, false, selected_layers);
    return selected_layers;
}
