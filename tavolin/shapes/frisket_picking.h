#pragma once

#include "nxcore/geometry/rect.h"
#include "platform/toolbox/types.h"

#include <functional>
#include <optional>
#include <vector>

struct ListLink;
struct frisket;
struct picture;

// Which paths of a picture are picked, to be moved, reshaped or deleted. A closed group counts as one path, an open one
// as its members. Later paths lie above earlier ones. Coordinates are 16.16 pixels of the picture.

// The one whose outline is nearest to the point, within `reach`; else the topmost one around it. Null: there is none.
frisket* frisket_under_point(const picture& holder, TNxPoint point, Fixed reach);

void pick_friskets_in_rect(ListLink& friskets, const TNxRect& area, bool toggle);
void unpick_all_friskets(picture& holder);

// The paths that the selection is made of, in their order; not groups, but their members.
std::vector<frisket*> selecting_friskets(const ListLink& friskets);

// Paths, not groups: of a picked group, all of its members.
void for_each_picked_frisket(const ListLink& friskets, const std::function<void(frisket&)>& use);

// What has handles: picked groups, and picked paths outside of them.
void for_each_picked_item(const ListLink& friskets, const std::function<void(frisket&)>& use);

TNxRect picked_bounds(const picture& holder); // invalid without picked paths

void duplicate_picked_friskets(ListLink& friskets); // the copies are picked then, and lie below
void remove_picked_friskets(ListLink& friskets);
void remove_empty_groups(ListLink& friskets);

// --- The handles around a path: the corners have even numbers, counted from the top left to the bottom left and on.
inline constexpr int frisket_handle_count = 8;
TNxPoint frisket_handle(const TNxRect& bounds, int handle);

// The handle of a picked path below a point. `window_pixel` is the size of one in the picture.
struct FrisketHandleHit {
    int handle = 0;
    TNxPoint place = {}; // of its middle
};
std::optional<FrisketHandleHit> hit_frisket_handle(const picture& holder, TNxPoint point, Fixed window_pixel);
