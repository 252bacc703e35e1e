#pragma once

#include "bristlon/engine/state.h"

namespace bristlon
{

// Which of a picture's databases an undo step's twin belongs to.
using TwinOf = IPictureDatabase* UndoTwins::*;

// What the stroke's undo step keeps, and whether it keeps anything.
struct StrokeUndo {
    bool on = false;
    UndoTwins twins;
};
StrokeUndo stroke_undo();

// Readies a tile for a change. False: it must stay as it is. A step without a twin for the wet or depth database
// began before that database existed; its tiles change without undo.
bool touch_tile(IPictureDatabase* database, int column, int row, const StrokeUndo& undo, TwinOf twin);

} // namespace bristlon
