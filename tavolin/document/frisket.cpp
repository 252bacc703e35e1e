#include "tavolin/document/frisket.h"

#include <algorithm>

namespace
{

TNxRect active_bounds(ListLink& list)
{
    TNxRect bounds = TNxRect::kInvalid;
    for (const frisket& path : list_members<frisket>(list))
        if (path.flags & frisket_flag::active)
            bounds.Union(path.bounds);
    return bounds;
}

} // namespace

void frisket_dispose(frisket* path)
{
    frisket_list_dispose(path->children);
    delete path;
}

frisket* frisket_clone(const frisket& path)
{
    OwnedFrisket copy(new frisket);
    copy->flags = path.flags & ~frisket_flag::busy;
    copy->points = path.points;
    copy->bounds = path.bounds;
    copy->group_level = path.group_level;
    copy->control_points = path.control_points;
    copy->feather_radius = path.feather_radius;
    copy->opacity = path.opacity;
    copy->group = path.group;
    copy->open = path.open;
    copy->name = path.name;
    copy->render_mode = path.render_mode;
    frisket_list_copy(copy->children, path.children);
    return copy.release();
}

void frisket_list_dispose(ListLink& list)
{
    while (!list_is_empty(&list)) {
        auto* first = static_cast<frisket*>(list.next);
        list_remove(first);
        frisket_dispose(first);
    }
}

void frisket_list_copy(ListLink& target, const ListLink& source)
{
    for (const frisket& path : list_members<frisket>(source))
        list_append(&target, frisket_clone(path));
}

bool frisket_list_has_flag(const ListLink& list, uint16_t flag)
{
    return std::ranges::any_of(list_members<frisket>(list), [flag](const frisket& path) {
        return path.flags & flag || (path.group && frisket_list_has_flag(path.children, flag));
    });
}

void frisket_list_set_flag(ListLink& list, uint16_t flag, bool on)
{
    for (frisket& path : list_members<frisket>(list)) {
        path.flags = uint16_t(on ? path.flags | flag : path.flags & ~flag);
        if (path.group)
            frisket_list_set_flag(path.children, flag, on);
    }
}

void frisket_apply_points(frisket& path, const PointChange& change)
{
    if (!path.group)
        std::ranges::for_each(path.points, change);
    for (FrisketControlPoint& point : path.control_points) {
        change(point.anchor);
        change(point.c1);
        change(point.c2);
    }
    for (frisket& child : list_members<frisket>(path.children))
        frisket_apply_points(child, change);
}

void offset_selected_friskets(ListLink& list, Fixed dh, Fixed dv)
{
    for (frisket& path : list_members<frisket>(list)) {
        if (path.group) {
            offset_selected_friskets(path.children, dh, dv);
            if (const TNxRect bounds = active_bounds(path.children); bounds.Valid())
                path.bounds = bounds;
        } else if (path.flags & frisket_flag::active) {
            frisket_apply_points(path, [=](TNxPoint& point) { point = {point.x + dh, point.y + dv}; });
            path.bounds.Offset(dh, dv);
        }
    }
}
