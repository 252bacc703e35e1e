#pragma once

#include "platform/windows/input.h"

class DbryEditArea;

// Two fingers on a document: they push it, spread it and turn it.
void follow_view_gesture(DbryEditArea& area, const Gesture& gesture);

// What turning by fingers may end at: close to upright becomes upright. Radians.
double rotation_by_fingers(double start, double by);
