#pragma once

#include <cstdint>

struct ScriptPlaybackNode;

// Scripts that play onto a movie: every so often what was painted becomes a frame, and playing goes on with a copy of
// it. All of it does nothing unless the painter asked for it (PlaybackOptions).

bool begin_played_movie(ScriptPlaybackNode& node); // the document becomes a movie; false, after a message: it cannot
bool step_played_movie(ScriptPlaybackNode& node);  // if it is time
// After a point of a stroke, with its time. Strokes take as long as they took the painter, however fast they are
// played, and go on in the next frame.
bool paint_played_movie(ScriptPlaybackNode& node, int32_t point_ticks);
void finish_played_movie(const ScriptPlaybackNode& node);
