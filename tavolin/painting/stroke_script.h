#pragma once

#include "bristlon/host/stroke.h"

struct ScriptPlaybackNode;

// Strokes in scripts. Points are in pixels of what is painted on.

// --- While a stroke is painted; points gather and go out in runs. The stroke has to paint with the points that it gets
// back: they are those that the script will play.
BrushSavePnt record_stroke_start(const BrushSavePnt& point);
BrushSavePnt record_stroke_point(const BrushSavePnt& point);
void record_stroke_end();

// Ends the stroke that a playback has begun; also for a playback that stops in the middle.
void stroke_end_playback(ScriptPlaybackNode& node);
