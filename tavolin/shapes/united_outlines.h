#pragma once

struct shape;

// Lets a shape cover what another one does, too, and cover it once, whatever its method and opacity: its path then goes
// round both outlines, and the holes of the other become its own. Both are closed and run clockwise; the caller
// refreshes it in the end. False, without a change: they lie apart, or have too many points for one.
bool unite_overlapping_shapes(shape& object, shape& other);
