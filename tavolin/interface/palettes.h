#pragma once

// Opens the palette windows where they were.
bool load_classic_palettes();
