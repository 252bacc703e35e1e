#pragma once

class DbryEditArea;
struct DocMouseEvent;

// The pointer on the rulers: it pulls guides out, moves them by their marks and off the picture, opens their dialog
// with a double click, and drags the rulers' zero from the corner.

bool ruler_mouse_down(const DocMouseEvent& event); // true: the press was on a ruler
bool ruler_mouse_move(const DocMouseEvent& event); // true: a drag follows the pointer
bool ruler_mouse_up(const DocMouseEvent& event);
bool ruler_is_dragged();

void draw_dragged_zero(DbryEditArea& area); // a cross over the picture
