#include "tavolin/selection/stored_selection.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/marquee.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/shapes/frisket_rendering.h"
#include "tavolin/shapes/mask_tracing.h"

#include <algorithm>

namespace
{

bool is_plain_rectangle(const frisket& path)
{
    const auto& points = path.points;
    if (path.group || points.size() != 5 || path.flags & frisket_flag::inverted || path.feather_radius != 0 ||
        !list_is_empty(&path.children))
        return false;
    for (size_t i = 1; i < points.size(); ++i)
        if (points[i].x != points[i - 1].x && points[i].y != points[i - 1].y)
            return false;
    return std::ranges::all_of(points, [](TNxPoint point) { return ((point.x | point.y) & 0xFFFF) == 0; });
}

// Each trace numbers them anew, and the same picture would give another file.
void take_names_away(frisket& path)
{
    path.name = {};
    for (frisket& inner : list_members<frisket>(path.children))
        take_names_away(inner);
}

} // namespace

void collect_stored_paths(const picture& owner, frisket_list& paths)
{
    if (!owner.is_canvas || (picture_has_selection(&owner) && !owner.selection_is_mask))
        return frisket_list_copy(paths, owner.friskets);
    if (!picture_has_selection(&owner))
        return;
    if (frisket* const traced = trace_mask_to_friskets(owner, owner.mask_bounds)) {
        take_names_away(*traced);
        list_append(&paths, traced);
        frisket_list_set_flag(paths, frisket_flag::active, true);
    }
}

void take_stored_selection(canvas& document)
{
    if (document.selection_is_mask)
        frisket_list_dispose(document.friskets); // they were traced around it
    if (list_is_empty(&document.friskets))
        return;
    const Rect whole = document.Whole();
    frisket_list_set_flag(document.friskets, frisket_flag::active | frisket_flag::picked, true);
    document.selection_active = document.selection_from_paths = true;
    document.selection_is_mask = false;
    if (!document.path_mode && !document.path_mode_alt) // the file tells nothing else
        document.path_mode = document.path_mode_alt = true;
    document.marquee_shown = true;
    trace_marquee_outline(document);
    const auto& first = static_cast<const frisket&>(*document.friskets.next);
    document.selection_is_rect = list_count(&document.friskets) == 1 && is_plain_rectangle(first);
    if (document.selection_is_rect)
        document.op_rect = common_rect(frisket_pixels(first), whole);
}

void take_stored_mask(canvas& document)
{
    document.selection_active = document.selection_is_mask = true;
    document.path_mode = document.path_mode_alt = true;
    document.marquee_shown = true;
    trace_marquee_outline(document);
}
