#pragma once

#include <cstdint>

// Classic brushes paint with dabs that are drawn ahead of the stroke, whenever the variant's shape has changed.

bool brush_dab_is_stale();

// 0 when the dab is good now, 1 while rebuilding is suspended, else the engine's result.
int16_t rebuild_brush_dab_if_stale(bool show_progress);

// The command of the brush menu: builds in any case.
void rebuild_brush_dab();

// While the size steps with a held key the dab waits for the last step. Whoever needs the dab or the brush before does
// not wait: `finish` ends the steps, and is called at most once.
void suspend_dab_rebuild(void (*finish)());
void finish_suspended_dab();
bool is_dab_rebuild_enabled();

// The painter's wish, which menus show. Dabs are built when they are needed, whatever it says.
bool builds_dabs_automatically();
void toggle_auto_build_brush();

int16_t build_variant_dab(bool show_progress);

// Whether the outline that was last noted no longer shows the variant's shape.
bool brush_outline_differs();
void note_brush_outline();
