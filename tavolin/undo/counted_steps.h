#pragma once

#include "tavolin/undo/undo_history.h"

// Counts steps as the undo level limit does, one after the other: letters that were typed in a row are one, and so are
// moves of points by keys. Else a line of text would take away all that was done before. Of moves of layers and
// selections ten in a row are one, and no more of them, since each may keep many pixels.
class CountedSteps
{
public:
    int Add(const base_undo_stack_entry& step)
    {
        constexpr int16_t points_moved = 196, typed = 310, deleted = 311;
        constexpr int16_t layers_moved = 32, selection_moved = 291;
        constexpr int moves_a_count = 10;
        const int16_t name = step.name_id;
        const bool is_small = name == points_moved || name == typed || name == deleted;
        const bool is_move = name == layers_moved || name == selection_moved;
        m_moves = is_move ? m_moves % moves_a_count + 1 : 0;
        m_count += is_move ? m_moves == 1 : !(is_small && m_last_is_small);
        m_last_is_small = is_small;
        return m_count;
    }

private:
    int m_count = 0;
    int m_moves = 0; // in a row, from 1 to 10
    bool m_last_is_small = false;
};
