#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>

// Interface objects by their id. Many objects may have one id; a change goes to all of them. `redraw` draws at once,
// else the object is drawn with its window's next update.

void SetObjectsValue(int16_t id, Fixed value, bool redraw);
void SetObjectsShortValue(int16_t id, int16_t value, bool redraw);
void SetObjectsState(int16_t id, bool on, bool redraw);
void SetObjectsLongValue(int16_t id, uint32_t value, bool redraw); // a colour
void SetObjectsText(int16_t id, ConstPascal text, bool redraw);
void EnableObjects(bool on, int16_t id, bool redraw);
void ShowObjects(int16_t id, bool shown, bool redraw);
void RedrawObjects(int16_t id, bool redraw);

// What only some brushes have.
void EnableBristleObjects(bool on);
void EnableRakeObjects(bool on, bool redraw);
void EnableWaterColorObjects(bool on);
void EnableCloningObjects(bool on, bool with_four_points); // four points: tiling too
