#pragma once

void switch_all_palettes();
