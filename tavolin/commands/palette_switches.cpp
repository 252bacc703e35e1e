#include "tavolin/commands/palette_switches.h"

#include "tavolin/base/binding/source_registry.h"

void switch_palette(ClassicPalette palette)
{
    show_palette(palette, !is_palette_shown(palette));
}

void switch_all_palettes()
{
    hide_palettes(!palettes_are_hidden());
    DataBinding::set_source_value<bool>("show-hide-panels", !palettes_are_hidden());
}
