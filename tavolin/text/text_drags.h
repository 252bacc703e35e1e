#pragma once

#include <cstdint>

struct EventRecord;
struct canvas;
struct text_cruiser;
enum class ToolKind : int16_t;

// Gestures that change a text as a whole, from a press in its window until the release.

// Handles of the layer's rectangle count from its lower left corner: left, upper left, top, upper right, right, lower
// right, bottom. The caller has opened the undo step and put undo_entry_save_text_style into it. True: they changed
// something.
bool scale_text_drag(text_cruiser& layer, const EventRecord& press, int handle);
bool skew_text_drag(text_cruiser& layer, const EventRecord& press, int handle); // of a side
bool rotate_text_drag(text_cruiser& layer, const EventRecord& press);

// The handles of its curve. With Command or Control, all of the curve can be dragged by the text. These make their own
// undo steps. False: nothing was there.
bool drag_text_curve(text_cruiser& layer, const EventRecord& press);
bool add_curve_point_and_drag(text_cruiser& layer, const EventRecord& press);
bool delete_curve_point_at(text_cruiser& layer, const EventRecord& press);

// The tools for points of shapes work on the curve of a text, too, when that is the current layer.
bool text_curve_click(const canvas& document, ToolKind tool, const EventRecord& press);
