#pragma once

#include "nxcore/geometry/rect.h"
#include "nxcore/lists/list_link.h"
#include "nxcore/strings/wide_string.h"
#include "platform/toolbox/types.h"

#include <functional>
#include <memory>
#include <vector>

struct DocumentView;
struct canvas;
struct picture;

// Bits of `frisket::flags`.
namespace frisket_flag
{
inline constexpr uint16_t busy = 0x1;
inline constexpr uint16_t picked = 0x2; // shown with handles, moved and transformed
inline constexpr uint16_t inverted = 0x4;
inline constexpr uint16_t control_points = 0x8; // the outline is the Bezier path
inline constexpr uint16_t hidden = 0x400;
inline constexpr uint16_t winding = 0x800;
inline constexpr uint16_t doomed = 0x1000;
inline constexpr uint16_t active = 0x2000; // part of the picture's selection
inline constexpr uint16_t cp_busy = 0x4000;
inline constexpr uint16_t bezier_closed = 0x8000;
} // namespace frisket_flag

// One anchor of a Bezier path with the segment that leaves it.
struct FrisketControlPoint {
    uint32_t flags = 0; // bits 16 to 19: the kind of segment; 0: none leaves
    TNxPoint anchor;
    TNxPoint c1, c2;
};

// A vector outline, closed polygon or Bezier path, with its holes; or a group of outlines. Coordinates are 16.16
// pixels of the picture.
struct frisket : ListLink {
    uint16_t flags = 0;
    std::vector<TNxPoint> points; // the last one repeats the first
    ListHead children;            // holes, or the members of a group; owned
    TNxRect bounds = {0, 0, 0, 0};
    int16_t group_level = 0;
    std::vector<FrisketControlPoint> control_points;
    Fixed feather_radius = 0;
    uint16_t opacity = 0;
    bool group = false;
    bool open = false; // a group whose members are handled one by one
    TNxStringUTF8 name;
    uint16_t render_mode = 0;
};

void frisket_dispose(frisket* path);
frisket* frisket_clone(const frisket& path);
void frisket_list_dispose(ListLink& list);
void frisket_list_copy(ListLink& target, const ListLink& source);
bool frisket_list_has_flag(const ListLink& list, uint16_t flag);    // any of them, groups searched
void frisket_list_set_flag(ListLink& list, uint16_t flag, bool on); // all of them, and the members of groups

// Owns its members.
struct frisket_list : ListHead {
    ~frisket_list() { frisket_list_dispose(*this); }
};

struct FrisketDisposer {
    void operator()(frisket* path) const { frisket_dispose(path); }
};
using OwnedFrisket = std::unique_ptr<frisket, FrisketDisposer>;

bool frisket_compute_bounds(frisket& path); // with its children; false: there is nothing
bool point_in_frisket(TNxPoint point, const frisket& path);
bool frisket_cp_point_in(TNxPoint point, const frisket& path); // of a Bezier path
// Also where its first point lies on the outline of the other.
bool frisket_begins_in(const frisket& inner, const frisket& outer);

// As seen on the screen. Holes run the other way round than the path that they are in.
bool frisket_is_counterclockwise(const frisket& path);
void frisket_set_winding(frisket& path, bool counterclockwise);

// Every point and control point, those of holes and members too. The bounds stay as they are.
using PointChange = std::function<void(TNxPoint&)>;
void frisket_apply_points(frisket& path, const PointChange& change);
void offset_selected_friskets(ListLink& list, Fixed dh, Fixed dv); // those that are part of the selection
