#include "tavolin/shapes/path_conversion.h"

#include "tavolin/app/localization/message_boxes.h"
#include "tavolin/document/canvas.h"
#include "tavolin/shapes/frisket.h"
#include "tavolin/shapes/frisket_curves.h"
#include "tavolin/shapes/shape_creation.h"
#include "tavolin/shapes/shape_outline.h"
#include "tavolin/shapes/shape_preferences.h"

#include <vector>

namespace
{

void take_outline(const frisket& path, shape& made)
{
    made.points.clear();
    for (const frisket_control_point& point : path.control_points)
        made.points.push_back({point.flags, point.anchor, point.c1, point.c2});
    for (const frisket& hole : list_members<frisket>(path.children)) {
        if (hole.control_points.empty())
            continue;
        shape* const inner = copy_shape(default_shape());
        take_outline(hole, *inner);
        list_append(&made.children, inner);
    }
}

// The members of closed groups, each by itself.
void collect_paths(ListLink& paths, std::vector<frisket*>& found)
{
    for (frisket& path : list_members<frisket>(paths))
        if (!path.group)
            found.push_back(&path);
        else if (!path.open)
            collect_paths(path.children, found);
}

} // namespace

shape* frisket_to_shape_layer(frisket& path, canvas& document)
{
    if (path.control_points.empty())
        fit_frisket_curves(path, false);
    if (path.control_points.empty() || path.control_points.size() > shape::most_points)
        return nullptr;
    shape* const made = new_shape_layer(document);
    take_outline(path, *made);
    refresh_shape(*made);
    return made;
}

void convert_friskets_for_saving(ListLink& paths, canvas& document)
{
    std::vector<frisket*> found;
    collect_paths(paths, found);
    for (size_t i = found.size(); i-- > 0;) {
        shape* const made = frisket_to_shape_layer(*found[i], document);
        if (!made)
            continue;
        made->flags &= ~(shape_flag::filled | shape_flag::stroked);
        list_append(&document.members, made);
        list_remove(found[i]);
        frisket_dispose(found[i]);
    }
}

PathsAnswer ask_convert_paths_to_shapes()
{
    switch (message_box_by_key("Convert Paths To Shapes", MessageBoxType::YesNoCancel)) {
    case 1:
        return PathsAnswer::Convert;
    case 2:
        return PathsAnswer::Drop;
    default:
        return PathsAnswer::Cancel;
    }
}

PathsAnswer& stored_paths_answer()
{
    static PathsAnswer answer = PathsAnswer::Drop;
    return answer;
}
