#include "tavolin/commands/palette_switches.h"

#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/content/features.h"
#include "tavolin/framework/data/palette_visibility.h"
#include "tavolin/upcalls/palettes.h"

void switch_all_palettes()
{
    if (feature_enabled("Drafton-UI")) {
        PaletteVisibilityTable& panels = palette_visibility_table();
        return panels.AnyVisible() ? panels.HideAll() : panels.ShowAll();
    }
    hide_palettes(!palettes_are_hidden());
    DataBinding::set_source_value<bool>("show-hide-panels", !palettes_are_hidden());
}
