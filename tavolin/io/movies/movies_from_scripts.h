#pragma once

#include <cstdint>

#include "tavolin/upcalls/scripted_work.h"

struct ScriptPlaybackNode;

// Scripts that play onto a movie: every so often what was painted becomes a frame, and playing goes on with a copy of
// it. All of it does nothing unless the painter asked for it (PlaybackOptions).
