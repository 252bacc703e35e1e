#pragma once

#include <cstdint>

#include "tavolin/upcalls/scripted_work.h"

struct ScriptPlaybackNode;

// Scripts that play onto a movie: every so often what was painted becomes a frame, and playing goes on with a copy of
// it. All of it does nothing unless the painter asked for it (PlaybackOptions).

// After a point of a stroke, with its time. Strokes take as long as they took the painter, however fast they are
// played, and go on in the next frame.
bool paint_played_movie(ScriptPlaybackNode& node, int32_t point_ticks);
