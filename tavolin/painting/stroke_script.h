#pragma once

#include "bristlon/host/stroke.h"

#include "tavolin/upcalls/scripted_work.h"

struct ScriptPlaybackNode;
struct ScriptSession;

// Strokes in scripts. Points are in pixels of what is painted on.

// --- While a stroke is painted; points gather and go out in runs. The stroke has to paint with the points that it gets
// back: they are those that the script will play.
BrushSavePnt record_stroke_start(const BrushSavePnt& point);
BrushSavePnt record_stroke_point(const BrushSavePnt& point);
void record_stroke_end();
void record_stroke_without_change(); // after its end: it left no step of Undo

// A script is read from text: the points so far, before a record that stands among them.
void put_waiting_points(ScriptSession& session);
