#include "bristlon/dynamic/dynamic_brushes.h"

#include "bristlon/dynamic/brush.h"
#include "bristlon/engine/state.h"

namespace
{

// Dab types 5 to 26 in their order, as places in the table.
constexpr int8_t brush_of_dab_type[] = {0, 1, 6, 7, 2, 3, 8, 4, 5, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21};
constexpr int first_dynamic_type = int(DabType::CamelHair);

DynamicBrushShared shared_record;
DynamicBrushTable brush_table;

} // namespace

CBrush* DynamicBrushTable::ForDabType(int dab_type) const
{
    const int place = dab_type - first_dynamic_type;
    return place >= 0 && place < size ? brushes[size_t(brush_of_dab_type[place])].get() : nullptr;
}

namespace bristlon
{

void create_dynamic_brushes()
{
    *context.dynamic_brush_slot = &shared_record;
    *context.dynamic_brush_table = &brush_table;
}

void dispose_dynamic_brushes()
{
    shared_record.current = nullptr;
    brush_table.brushes = {};
}

void reload_dynamic_brush(uint32_t color)
{
    shared_record.color = color;
    if (shared_record.current && !is_classic_dab(variant().dab_type))
        shared_record.current->Reload();
}

} // namespace bristlon
