#include "tavolin/document/layer_walk.h"

#include "tavolin/document/cruiser.h"

#include <algorithm>

cruiser_iterator::cruiser_iterator(ListLink& first_head, bool with_groups, bool from_front) : return_groups(with_groups)
{
    m_head[0] = &first_head;
    m_container[0] = nullptr;
    m_current[0] = from_front ? first_head.next : first_head.prev;
    m_saved[0] = false;
}

// Inside a closed group, and on an image layer's floaters, the state of the container itself stays.
void cruiser_iterator::LookAtSelection(const cruiser& item)
{
    const bool is_floater = level > 0 && m_container[level]->type == CruiserType::Image;
    if (!inside_collapsed && !is_floater)
        effective_selected = item.selected;
}

cruiser* cruiser_iterator::Step(ListLink* ListLink::*onwards)
{
    const bool forwards = onwards == &ListLink::next;
    for (;;) {
        if (m_current[level] == m_head[level]) {
            if (level == 0)
                return nullptr;
            cruiser_group* finished = m_container[level];
            --level;
            inside_collapsed = m_saved[level];
            if (forwards || finished->type == CruiserType::Group)
                continue;
            finished->depth = level + 1;
            return finished;
        }

        auto* item = static_cast<cruiser*>(m_current[level]);
        LookAtSelection(*item);
        m_current[level] = item->*onwards;
        if (!is_container(*item)) {
            if (forwards)
                item->depth = level + 1;
            return item;
        }
        if (level == max_level) {
            if (item->type == CruiserType::Group)
                return nullptr;
            item->depth = level + 1;
            return item;
        }

        auto* group = static_cast<cruiser_group*>(item);
        m_saved[level] = inside_collapsed;
        inside_collapsed = inside_collapsed || (group->type == CruiserType::Group && !group->open);
        ++level;
        m_head[level] = &group->members;
        m_container[level] = group;
        m_current[level] = group->members.*onwards;
        if (return_groups || (forwards && group->type == CruiserType::Image)) {
            group->depth = level;
            return group;
        }
    }
}

cruiser* cruiser_iterator::next()
{
    return Step(&ListLink::next);
}

cruiser* cruiser_iterator::prev()
{
    return Step(&ListLink::prev);
}

cruiser* cruiser_iterator::prev_image_layer()
{
    cruiser* item = prev();
    while (item && item->type != CruiserType::Image)
        item = prev();
    return item;
}

bool cruiser_iterator::is_selected(const cruiser& item) const
{
    return item.selected || std::any_of(m_container + 1, m_container + level + 1,
                                        [](const cruiser_group* around) { return around->selected; });
}

cruiser* cruiser_iterator::shown_item(cruiser* item) const
{
    for (int outer = 1; outer <= level; ++outer)
        if (m_container[outer]->type == CruiserType::Group && !m_container[outer]->open)
            return m_container[outer];
    return item;
}
