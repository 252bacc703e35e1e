#pragma once

#include "tavolin/brushes/brush_folders.h"
#include "tests/end_to_end/replay/chance.h"

#include <string>

// Materials that the painter made: different ones each time under the same names.
namespace own
{
inline const std::string paper = "Бумага 紙", gradient = "Закат 夕焼け", pattern = "Узор 模様", weave = "Ткань 布",
                         nozzle = "Листья 葉", image = "Картинка 絵", selection = "Звезда 星";
inline const BrushName brush = {"Мои 筆 Brushes", "Мазки 塗り", "Кисть 筆"};
} // namespace own

void make_own_materials(Chance& chance);
