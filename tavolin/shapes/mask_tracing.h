#pragma once

#include "platform/toolbox/types.h"

struct frisket;
struct picture;

// The outline of a picture's selection mask inside a rectangle as vector paths: a group whose members are part of the
// selection, with holes as their children. Null when nothing is selected there. The caller owns the group.
frisket* trace_mask_to_friskets(const picture& source, Rect area);

// The same of all that is selected, for who goes on with these paths in place of the mask: they are as soft as it is,
// and each can be picked alone.
frisket* trace_selection_to_friskets(const picture& owner);
