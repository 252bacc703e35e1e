#pragma once

#include "tavolin/shapes/outline_drags.h"

#include <optional>

// Drawing a path point by point. Each press adds an anchor behind the selected end of an open path, or begins a new
// one; the drag pulls out its control points. On the first anchor of the path it closes it.
std::unique_ptr<OutlineDrag> begin_pen_drag(canvas& document, TNxPoint start);

// The selected end of an open path, the only selected point of the document.
struct PathEnd {
    shape* path;
    bool is_first;
};
std::optional<PathEnd> continuable_end(canvas& document);

// Takes back the selected end. False: there is none.
bool delete_back_point(canvas& document);
