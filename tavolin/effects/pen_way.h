#pragma once

#include "bristlon/host/stroke.h"
#include "platform/toolbox/types.h"

#include <functional>

struct canvas;

// Follows the pen from a press in a document's window to its release, without its trembling. `use` gets the press, the
// places on the way, and the last one; after a mere click only the first. Places are those of the picture, 16.16.
enum class PenTrail { None, Shown }; // in the window, until the release
void follow_pen_way(const canvas& document, Point press, const std::function<void(const BrushSavePnt& place)>& use,
                    PenTrail trail = PenTrail::None);
