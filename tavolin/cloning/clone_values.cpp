#include "tavolin/brushes/variant_swap.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/value_commands.h"
#include "tavolin/materials/clone_source.h"

// What interface objects set for cloning.

namespace
{

const ObjectValues values = {
    {objects::four_point_tiling, holds_state,
     [](const palette_obj& sender) { set_four_point_tiling(sender.GetState()); }},
    {objects::clone_type, holds_short,
     [](const palette_obj& sender) {
         const ToolVariantInUse in_use;
         set_clone_type(uint8_t(sender.GetShortValue()), false, false);
     }},
    {objects::copy_source_selection, holds_state,
     [](const palette_obj& sender) { set_copy_source_selection(sender.GetState()); }},
    {objects::obey_source_selection, holds_state,
     [](const palette_obj& sender) { set_obey_source_selection(sender.GetState()); }},
};

} // namespace
