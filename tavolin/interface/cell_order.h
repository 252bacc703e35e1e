#pragma once

#include "tavolin/interface/drop_down_list.h"

#include <vector>

// The painter may put the cells of a list into another order, which the workspace keeps.
void arrange_cells(std::vector<CellInfo>& cells, const CellOrder& order);         // what is new to it stands at the end
bool keep_cell_order(const std::vector<CellInfo>& cells, const CellOrder& order); // false: it cannot be written
