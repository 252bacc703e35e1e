#pragma once

#include "tavolin/document/cruiser.h"
#include "tavolin/document/layer_walk.h"

#include <vector>

// Lets an item and all that it holds show for a while, if that is wanted.
class ShownItem
{
public:
    ShownItem(cruiser& item, bool wanted)
    {
        if (!wanted)
            return;
        Show(item);
        if (is_container(item))
            for_each_layer_and_group_in(static_cast<cruiser_group&>(item), [this](cruiser& member) { Show(member); });
    }
    ~ShownItem()
    {
        for (cruiser* const item : hidden_)
            item->flags |= cruiser_flag::hidden;
    }
    ShownItem(const ShownItem&) = delete;
    ShownItem& operator=(const ShownItem&) = delete;

private:
    void Show(cruiser& item)
    {
        if (!item.IsHidden())
            return;
        item.flags &= ~cruiser_flag::hidden;
        hidden_.push_back(&item);
    }

    std::vector<cruiser*> hidden_;
};
