#pragma once

#include "platform/toolbox/types.h"

struct canvas;

// What the same points become other strokes by: bristles take other ways along straight lines, how fast a hand is
// depends on the painter's own pace, and brushes turn with the page. Scripts tell all that.

Fixed stroke_view_rotation(const canvas* document); // radians; for a script that of its painter

// Before a stroke: the page may have been turned.
void tell_turned_view(const canvas* document);
