#include "tavolin/shapes/frisket_picking.h"

#include "platform/drawing/theme.h"
#include "tavolin/document/curve_flattening.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/picture.h"

#include <algorithm>
#include <cmath>

namespace
{

bool is_open_group(const frisket& path)
{
    return path.group && path.open;
}

// From the topmost one down.
template <class Visit>
frisket* find_from_top(const ListLink& list, const Visit& is_it)
{
    if (list_is_empty(&list))
        return nullptr;
    for (ListLink* link = list.prev; link != &list; link = link->prev) {
        auto& path = static_cast<frisket&>(*link);
        frisket* const found = is_open_group(path) ? find_from_top(path.children, is_it)
                               : is_it(path)       ? &path
                                                   : nullptr;
        if (found)
            return found;
    }
    return nullptr;
}

bool is_within(const TNxRect& bounds, TNxPoint point)
{
    return point.x >= bounds.left && point.x <= bounds.right && point.y >= bounds.top && point.y <= bounds.bottom;
}

// --- Distances

double distance_to_line(TNxPoint point, TNxPoint from, TNxPoint to)
{
    const double dx = double(to.x) - from.x, dy = double(to.y) - from.y;
    const double px = double(point.x) - from.x, py = double(point.y) - from.y;
    const double square = dx * dx + dy * dy;
    const double along = square > 0 ? std::clamp((px * dx + py * dy) / square, 0.0, 1.0) : 0;
    return std::hypot(px - along * dx, py - along * dy);
}

double distance_to_outline(TNxPoint point, const frisket& path)
{
    double nearest = HUGE_VAL;
    if (path.flags & frisket_flag::control_points) {
        constexpr Fixed quarter_pixel = 0x4000;
        const auto& anchors = path.control_points;
        for (size_t i = 0; i < anchors.size(); ++i) {
            const TNxPoint next = anchors[(i + 1) % anchors.size()].anchor;
            const auto line = flatten_segment({anchors[i].anchor, anchors[i].c1, anchors[i].c2, next}, quarter_pixel);
            for (size_t k = 1; k < line.size(); ++k)
                nearest = std::min(nearest, distance_to_line(point, line[k - 1].point, line[k].point));
        }
    } else if (!path.group) {
        for (size_t i = 1; i < path.points.size(); ++i)
            nearest = std::min(nearest, distance_to_line(point, path.points[i - 1], path.points[i]));
    }
    for (const frisket& child : list_members<frisket>(path.children))
        nearest = std::min(nearest, distance_to_outline(point, child));
    return nearest;
}

// Of equally near ones the first is taken.
void find_nearest(const ListLink& list, TNxPoint point, double& reach, frisket*& nearest)
{
    for (frisket& path : list_members<frisket>(list)) {
        if (is_open_group(path)) {
            find_nearest(path.children, point, reach, nearest);
        } else if (const double distance = distance_to_outline(point, path); distance < reach) {
            reach = distance;
            nearest = &path;
        }
    }
}

void use_all_paths(frisket& path, const std::function<void(frisket&)>& use)
{
    if (!path.group)
        return use(path);
    for (frisket& member : list_members<frisket>(path.children))
        use_all_paths(member, use);
}

} // namespace

frisket* frisket_under_point(const picture& holder, TNxPoint point, Fixed reach)
{
    double distance = reach;
    frisket* nearest = nullptr;
    find_nearest(holder.friskets, point, distance, nearest);
    if (nearest)
        return nearest;
    return find_from_top(holder.friskets, [point](const frisket& path) {
        return is_within(path.bounds, point) && point_in_frisket(point, path);
    });
}

void pick_friskets_in_rect(ListLink& friskets, const TNxRect& area, bool toggle)
{
    for (frisket& path : list_members<frisket>(friskets)) {
        const TNxRect& bounds = path.bounds;
        if (is_open_group(path))
            pick_friskets_in_rect(path.children, area, toggle);
        else if (bounds.left <= area.right && bounds.right >= area.left && bounds.top <= area.bottom &&
                 bounds.bottom >= area.top)
            path.flags = toggle ? path.flags ^ frisket_flag::picked : path.flags | frisket_flag::picked;
    }
}

void unpick_all_friskets(picture& holder)
{
    frisket_list_set_flag(holder.friskets, frisket_flag::picked, false);
}

std::vector<frisket*> selecting_friskets(const ListLink& friskets)
{
    std::vector<frisket*> found;
    for (frisket& path : list_members<frisket>(friskets)) {
        if (path.group)
            std::ranges::copy(selecting_friskets(path.children), std::back_inserter(found));
        else if (path.flags & frisket_flag::active && !(path.flags & frisket_flag::doomed))
            found.push_back(&path);
    }
    return found;
}

void for_each_picked_item(const ListLink& friskets, const std::function<void(frisket&)>& use)
{
    for (frisket& path : list_members<frisket>(friskets)) {
        if (is_open_group(path))
            for_each_picked_item(path.children, use);
        else if (path.flags & frisket_flag::picked)
            use(path);
    }
}

void for_each_picked_frisket(const ListLink& friskets, const std::function<void(frisket&)>& use)
{
    for_each_picked_item(friskets, [&](frisket& item) { use_all_paths(item, use); });
}

TNxRect picked_bounds(const picture& holder)
{
    TNxRect bounds;
    bounds.SetInvalid();
    for_each_picked_item(holder.friskets, [&](const frisket& path) {
        if (path.bounds.Valid())
            bounds = {std::min(bounds.left, path.bounds.left), std::min(bounds.top, path.bounds.top),
                      std::max(bounds.right, path.bounds.right), std::max(bounds.bottom, path.bounds.bottom)};
    });
    return bounds;
}

void duplicate_picked_friskets(ListLink& friskets)
{
    for_each_picked_item(friskets, [](frisket& path) {
        frisket* const copy = frisket_clone(path);
        path.flags &= uint16_t(~frisket_flag::picked);
        list_insert_after(path.prev, copy);
    });
}

void remove_picked_friskets(ListLink& friskets)
{
    for_each_picked_item(friskets, [](frisket& path) {
        list_remove(&path);
        frisket_dispose(&path);
    });
    remove_empty_groups(friskets);
}

void remove_empty_groups(ListLink& friskets)
{
    for (frisket& path : list_members<frisket>(friskets)) {
        if (!path.group)
            continue;
        remove_empty_groups(path.children);
        if (list_is_empty(&path.children)) {
            list_remove(&path);
            frisket_dispose(&path);
        }
    }
}

TNxPoint frisket_handle(const TNxRect& bounds, int handle)
{
    const int32_t middle_x = int32_t((int64_t(bounds.left) + bounds.right) / 2);
    const int32_t middle_y = int32_t((int64_t(bounds.top) + bounds.bottom) / 2);
    const TNxPoint handles[frisket_handle_count] = {
        {bounds.left, bounds.top},  {bounds.left, middle_y},       {bounds.left, bounds.bottom},
        {middle_x, bounds.bottom},  {bounds.right, bounds.bottom}, {bounds.right, middle_y},
        {bounds.right, bounds.top}, {middle_x, bounds.top},
    };
    return handles[handle];
}

std::optional<FrisketHandleHit> hit_frisket_handle(const picture& holder, TNxPoint point, Fixed window_pixel)
{
    std::optional<FrisketHandleHit> hit;
    const int64_t half = int64_t(window_pixel) * theme::scaled(3);
    const auto is_near = [=](int32_t place, int32_t handle) {
        const int64_t beyond = int64_t(place) - handle;
        return beyond > -half && beyond < half + window_pixel;
    };
    const auto away = [point](double x, double y) { return std::hypot(point.x - x, point.y - y); };
    for_each_picked_item(holder.friskets, [&](const frisket& path) { // the topmost one comes last
        const double from_middle = away((double(path.bounds.left) + path.bounds.right) / 2,
                                        (double(path.bounds.top) + path.bounds.bottom) / 2);
        for (int handle = frisket_handle_count - 1; handle >= 0; --handle) {
            const TNxPoint place = frisket_handle(path.bounds, handle);
            if (is_near(point.x, place.x) && is_near(point.y, place.y) && away(place.x, place.y) < from_middle)
                hit = {handle, place};
        }
    });
    return hit;
}
