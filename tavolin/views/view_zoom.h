#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>

class DbryEditArea;

// How much of a picture its window shows.

// `centre`, a point of the picture, comes to the middle of the window; null: what is there stays.
void set_view_scale(Fixed scale, DbryEditArea& area, const Point* centre = nullptr);
void zoom_view_to_fit(DbryEditArea& area, bool allow_enlarging);
void center_view_on_picture(DbryEditArea& area);

// `notches` are positive away from the user. With Command or Option the wheel scrolls, with both it turns the view.
void wheel_on_current_document(uint32_t modifiers, int notches);
