#pragma once

struct ScriptPlaybackNode;

// Scripts that play onto a movie: every so often what was painted becomes a frame, and playing goes on with a copy of
// it. All of it does nothing unless the painter asked for it (PlaybackOptions).

bool begin_played_movie(ScriptPlaybackNode& node); // the document becomes a movie; false, after a message: it cannot
bool step_played_movie(ScriptPlaybackNode& node);  // if it is time; an open stroke goes on there
void finish_played_movie(const ScriptPlaybackNode& node);
