#pragma once

#include "platform/toolbox/types.h"
#include "tavolin/upcalls/brush_feedback.h"

struct canvas;
struct picture;

// What a stroke paints into, and whether it may.

// Whether a lock keeps the brush out; also true without a document.
bool paint_target_locked();

// Keeps the warning that the current layer's method does not suit the variant.
void check_paint_target();
bool composite_warning();

// The undo step of a stroke; `name_id` is the opcode of the action.
void prepare_stroke_undo(int16_t name_id);
void stroke_prepare_undo_callback();

enum class StrokeCaller { Pen, Script, AlongSelection };

// Everything that may refuse a stroke; the user has been told why. Some reasons concern only the one stroke: a script
// skips it and goes on.
enum class StrokeVerdict { Paint, Skip, Refuse };
StrokeVerdict judge_stroke(StrokeCaller caller);
bool check_stroke_preconditions(StrokeCaller caller); // whether it may paint

// In touch mode nobody can choose a layer. What erases or spreads paint gets the layer that has it near the press,
// until the stroke ends.
void begin_stroke_of_finger(canvas& document, Point press);
void end_stroke_of_finger(canvas& document);
