#pragma once

#include "tavolin/document/compositing/masked_copy.h"
#include "tavolin/document/cruiser.h"
#include "tavolin/document/layer_walk.h"

#include <algorithm>
#include <vector>

// A hidden group may hold what is shown, and one that is shown only what is hidden.
inline bool shows_something(const cruiser& item)
{
    return item.type == CruiserType::Group
               ? std::ranges::any_of(list_members<cruiser>(static_cast<const cruiser_group&>(item).members),
                                     shows_something)
               : !item.IsHidden();
}

// Calls `visit` for an item and all that it holds, from the bottom up, without hidden ones. These may hold shown ones.
template <class Visit>
void for_each_shown(cruiser& item, const Visit& visit, bool is_shown = true)
{
    if (is_shown)
        visit(item);
    if (!is_container(item))
        return;
    for (cruiser& member : list_members<cruiser>(static_cast<cruiser_group&>(item).members))
        for_each_shown(member, visit, !member.IsHidden());
}

// Copies of masked drawings are made when they are first needed, and not by several threads at once.
inline bool may_read_on_threads(const cruiser& item)
{
    bool may = true;
    for_each_shown(const_cast<cruiser&>(item), [&may](const cruiser& part) { may = may && !needs_masked_copy(part); });
    return may;
}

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
        for (cruiser* const item : m_hidden)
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
        m_hidden.push_back(&item);
    }

    std::vector<cruiser*> m_hidden;
};

// Hides what floats on a layer for a while.
class HiddenFloaters
{
public:
    explicit HiddenFloaters(cruiser& item)
    {
        if (item.type == CruiserType::Image)
            for (cruiser& floater : list_members<cruiser>(static_cast<cruiser_group&>(item).members))
                if (!floater.IsHidden()) {
                    floater.flags |= cruiser_flag::hidden;
                    m_shown.push_back(&floater);
                }
    }
    ~HiddenFloaters()
    {
        for (cruiser* const floater : m_shown)
            floater->flags &= ~cruiser_flag::hidden;
    }
    HiddenFloaters(const HiddenFloaters&) = delete;
    HiddenFloaters& operator=(const HiddenFloaters&) = delete;

private:
    std::vector<cruiser*> m_shown;
};
