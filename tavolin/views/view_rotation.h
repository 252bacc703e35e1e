#pragma once

#include "platform/toolbox/types.h"

class DbryEditArea;

// A view may show its picture turned, like paper on a desk; the picture stays as it is. Angles are in radians.

void set_view_rotation(DbryEditArea& area, double angle);
void set_current_view_rotation(double angle);

// The angle as its readout shows it: from 0 to a full turn.
void publish_rotation_readout(bool redraw);

// What a drag may end at: close to upright becomes upright, and with `quarters` only whole quarters remain.
double settled_rotation(double angle, bool quarters);
