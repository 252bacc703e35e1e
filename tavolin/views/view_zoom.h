#pragma once

#include "nxcore/geometry/rect.h"
#include "platform/toolbox/types.h"

#include <cstdint>

class DbryEditArea;

// How much of a picture its window shows, and which part.

// Whether a zoom may jump over the usual steps, or stops at the last one on its way.
enum class ZoomJump { Any, ToLastStep };

// `centre`, a point of the picture, comes to the middle of the window; null: what is there stays.
void set_view_scale(Fixed scale, DbryEditArea& area, ZoomJump jump = ZoomJump::Any, const Point* centre = nullptr);

// The same, but a point of the window goes on showing what it shows.
void zoom_view_about(DbryEditArea& area, Point window_point, Fixed scale);
void show_picture_point_at(DbryEditArea& area, TNxPoint picture_point, Point window_point, Fixed scale); // 16.16

Fixed zoom_up_to_step(Fixed from, Fixed to);

void zoom_view_to_fit(DbryEditArea& area, bool allow_enlarging);
void center_view_on_picture(DbryEditArea& area);

// Scrolls by window pixels, and brings the scroll bars along.
void scroll_view(DbryEditArea& area, int dx, int dy);

// `notches` are positive away from the user. With Command or Option the wheel scrolls, with both it turns the view.
void wheel_on_current_document(uint32_t modifiers, int notches);

// --- On the current document; without one they do nothing.
void zoom_current_view(bool in); // to the next step
void zoom_current_view_to_fit();

// The pop-up of zoom factors: 0 to 16, from 5% to 1600%.
void sync_zoom_preset_index();
void apply_zoom_preset(int index);
