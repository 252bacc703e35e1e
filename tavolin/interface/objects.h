#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>

// Interface objects by their id. Many objects may have one id; a change goes to all of them. `redraw` draws at once,
// else the object is drawn with its window's next update.

void SetObjectsValue(int16_t id, Fixed value, bool redraw);
void SetObjectsShortValue(int16_t id, int16_t value, bool redraw);
void SetObjectsState(int16_t id, bool on, bool redraw);
void SetObjectsText(int16_t id, ConstPascal text, bool redraw);
void EnableObjects(bool on, int16_t id, bool redraw);
void RedrawObjects(int16_t id, bool redraw);

// Everything that shows the current colours.
void redraw_color_objects();

// The corners that the selection and layer tools show.
void UpdateInfoForMarqueeTools(Point top_left, Point bottom_right, bool redraw);
void UpdateInfoForMoveTools(Point top_left, Point bottom_right, bool redraw);
