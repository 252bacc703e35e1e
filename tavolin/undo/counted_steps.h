#pragma once

#include "tavolin/undo/undo_history.h"

// Counts steps as the undo level limit does, one after the other: letters that were typed in a row are one, and so are
// moves of points by keys. Else a line of text would take away all that was done before.
class CountedSteps
{
public:
    int Add(const base_undo_stack_entry& step)
    {
        constexpr int16_t points_moved = 196, typed = 310, deleted = 311;
        const int16_t name = step.name_id;
        const bool is_small = name == points_moved || name == typed || name == deleted;
        m_count += !(is_small && m_last_is_small);
        m_last_is_small = is_small;
        return m_count;
    }

private:
    int m_count = 0;
    bool m_last_is_small = false;
};
