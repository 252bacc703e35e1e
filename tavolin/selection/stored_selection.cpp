#include "tavolin/selection/stored_selection.h"

#include "riplib/picture_database.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/marquee.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/shapes/frisket_rendering.h"
#include "tavolin/shapes/mask_tracing.h"

#include <algorithm>
#include <vector>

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

} // namespace

void collect_stored_paths(const picture& owner, frisket_list& paths)
{
    if (!owner.is_canvas || (picture_has_selection(&owner) && !owner.selection_is_mask))
        return frisket_list_copy(paths, owner.friskets);
    if (!picture_has_selection(&owner))
        return;
    if (frisket* const traced = trace_mask_to_friskets(owner, owner.mask_bounds)) {
        list_append(&paths, traced);
        frisket_list_set_flag(paths, frisket_flag::active, true);
    }
}

bool selection_has_no_outline(const canvas& document)
{
    constexpr uint32_t half = 0x80000000; // what is selected by more is less
    if (!picture_has_selection(&document) || !document.selection_is_mask)
        return false;
    const Rect area = common_rect(document.mask_bounds, document.Whole());
    std::vector<uint32_t> row(size_t(std::max(rect_width(area), 0)));
    for (int v = area.top; v < area.bottom && !row.empty(); v++) {
        document.pixels->pb_get(v, area.left, rect_width(area), row.data());
        if (std::ranges::any_of(row, [](uint32_t pixel) { return pixel < half; }))
            return false;
    }
    return true;
}

void take_stored_selection(canvas& document)
{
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
