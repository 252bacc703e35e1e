#include "tavolin/commands/palette_switches.h"

void switch_palette(ClassicPalette palette)
{
    show_palette(palette, !is_palette_shown(palette));
}

void switch_all_palettes()
{
    hide_palettes(!palettes_are_hidden());
}
