#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_walk.h"

namespace
{

// Groups and layers with floaters stand for all that they hold; the latter have pixels besides.
void collect_members(const cruiser_group& holder, bool all, std::vector<cruiser*>& found)
{
    for (cruiser& member : list_members<cruiser>(holder.members)) {
        const bool taken = all || member.selected;
        if (taken && member.type != CruiserType::Group)
            found.push_back(&member);
        if (is_container(member))
            collect_members(static_cast<const cruiser_group&>(member), taken, found);
    }
}

} // namespace

const std::vector<cruiser*>& canvas::CollectSelectedLayers()
{
    selected_layers.clear();
    collect_members(*this, false, selected_layers);
    return selected_layers;
}
