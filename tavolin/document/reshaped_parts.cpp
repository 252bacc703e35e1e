#include "tavolin/document/reshaped_parts.h"

#include "bristlon/shared/fixed_math.h"
#include "bristlon/wet/digital_wet.h"
#include "riplib/picture_database.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/picture_databases.h"
#include "tavolin/document/pixels/quad_mapping.h"
#include "tavolin/document/pixels/quad_resampling.h"
#include "tavolin/document/rects.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <vector>

namespace
{

// --- Values of masks, which are packed: they travel as words

using ReadValues = std::function<void(int v, int h, int count, uint8_t* values)>;
using WriteValues = std::function<void(int v, int h, int count, const uint8_t* values)>;

// Rows and columns are those of the document. What the quad covers in part mixes with what is outside in channels. In
// masks it does not: the edge of their layer is soft already, and would shine through where it is hidden.
bool reshape_values(const transform_quad& quad, PlaneKind kind, uint8_t outside, const ReadValues& read, const Rect& to,
                    const WriteValues& write)
{
    const Rect& from = quad.start;
    const uint32_t outside_word = kind == PlaneKind::Layer ? clear_pixel : outside;
    picture_database before, after;
    const bool made = new_database_ref(before, nullptr, rect_width(from), rect_height(from), outside_word) &&
                      new_database_ref(after, nullptr, rect_width(to), rect_height(to), outside_word);
    if (made) {
        std::vector<uint8_t> values(size_t(std::max(rect_width(from), rect_width(to))));
        std::vector<uint32_t> words(values.size());
        for (int v = from.top; v < from.bottom; ++v) {
            read(v, from.left, rect_width(from), values.data());
            std::ranges::transform(values, words.begin(), [](uint8_t value) { return uint32_t(value); });
            before->pb_put(v - from.top, 0, rect_width(from), words.data());
        }
        resample_quad(quad, {kind, before, {}, after, {to.top, to.left}, outside_word}, to);
        for (int v = to.top; v < to.bottom; ++v) {
            after->pb_get(v - to.top, 0, rect_width(to), words.data());
            std::ranges::transform(words, values.begin(),
                                   [outside](uint32_t word) { return word >> 24 == 0xFF ? outside : uint8_t(word); });
            write(v, to.left, rect_width(to), values.data());
        }
    }
    dispose_database_ref(before);
    dispose_database_ref(after);
    return made;
}

// The share of the values along the edges of an area that are 0.
double hidden_at_edges(const layer_mask_channel& mask, const Rect& area)
{
    const auto& [top, left, bottom, right] = area;
    const auto next = [](int16_t start) { return int16_t(start + 1); };
    const auto last = [](int16_t end) { return int16_t(end - 1); };
    std::vector<uint8_t> values;
    double hidden = 0, all = 0;
    for (const Rect& edge : {Rect{top, left, next(top), right}, Rect{last(bottom), left, bottom, right},
                             Rect{top, left, bottom, next(left)}, Rect{top, last(right), bottom, right}}) {
        values.resize(size_t(rect_width(edge)) * size_t(rect_height(edge)));
        read_layer_mask_block(mask, edge, values.data());
        hidden += double(std::ranges::count(values, 0));
        all += double(values.size());
    }
    return hidden / all;
}

// Where a mask hides all around what is reshaped, and most of what is farther away, it goes on to do so.
uint8_t value_beyond(const layer_mask_channel& mask, const Rect& reshaped)
{
    const bool hides = !is_empty_rect(reshaped) && hidden_at_edges(mask, reshaped) == 1 &&
                       hidden_at_edges(mask, mask_channel_get_bounds(mask)) > 0.5;
    return hides ? 0 : mask.outside_value;
}

// What to take of a mask that is pulled as a whole, so that it reaches around an area. Strokes keep their width when
// outlines shrink; and what lies at the edge of what was taken stays away from the area, however often this is done.
Rect part_around(const transform_quad& mask, const Rect& area)
{
    constexpr int room = 32;
    const QuadMapping mapping(mask);
    quad_point first = {double(rect_width(mask.start) - 1), double(rect_height(mask.start) - 1)}, last = {1, 1};
    for (const quad_point corner : quad_init_from_rect(widened_rect(area, room)).corners) {
        const quad_point place = mapping.Find(corner, 1).place;
        first = {std::min(first.x, place.x), std::min(first.y, place.y)};
        last = {std::max(last.x, place.x), std::max(last.y, place.y)};
    }
    const Rect part = {int16_t(first.y), int16_t(first.x), int16_t(std::ceil(last.y)), int16_t(std::ceil(last.x))};
    return moved_rect(part, mask.start.left, mask.start.top);
}

class OutlineReshaping
{
public:
    OutlineReshaping(const transform_quad& quad, Point from_origin, Point to_origin)
        : m_mapping(quad), m_from(from_origin), m_to(to_origin)
    {
    }

    void Apply(ListLink& friskets) const
    {
        for (frisket& path : list_members<frisket>(friskets)) {
            for (TNxPoint& point : path.points)
                Move(point);
            for (FrisketControlPoint& point : path.control_points) {
                Move(point.anchor);
                Move(point.c1);
                Move(point.c2);
            }
            Apply(path.children);
            frisket_compute_bounds(path);
        }
    }

private:
    void Move(TNxPoint& point) const
    {
        const quad_point moved = m_mapping.Map({point.x / 65536.0 + m_from.h, point.y / 65536.0 + m_from.v});
        point = {nearest_fixed(moved.x - m_to.h), nearest_fixed(moved.y - m_to.v)};
    }

    const QuadMapping m_mapping;
    const Point m_from, m_to;
};

} // namespace

Rect within_picture_size(const Rect& bounds, const Rect& around)
{
    const auto limit = [](int16_t& from, int16_t& to, int middle) {
        if (to - from <= max_picture_side)
            return;
        from = int16_t(std::clamp(middle - max_picture_side / 2, int(from), to - max_picture_side));
        to = int16_t(from + max_picture_side);
    };
    Rect limited = bounds;
    limit(limited.top, limited.bottom, around.top + rect_height(around) / 2);
    limit(limited.left, limited.right, around.left + rect_width(around) / 2);
    return limited;
}

Rect within_picture_size(const Rect& bounds)
{
    return within_picture_size(bounds, bounds);
}

bool give_reshaped_mask(const canvas& document, const layer_mask_channel& mask, const transform_quad& quad, cruiser& to)
{
    const Rect area = within_picture_size(quad_bounds(quad), to.bounds);
    const uint8_t outside = value_beyond(mask, quad.start);
    if (!create_layer_mask_channel(&to, area, document.bounds, outside))
        return false;
    layer_mask_channel& made = *to.layer_mask;
    made.stored_flag = mask.stored_flag;
    made.mask_enabled = mask.mask_enabled;
    const Rect place = mask_channel_get_bounds(made);
    return reshape_values(
        quad, PlaneKind::Layer, outside,
        [&mask](int v, int h, int count, uint8_t* values) {
            read_layer_mask_block(mask, {int16_t(v), int16_t(h), int16_t(v + 1), int16_t(h + count)}, values);
        },
        area,
        [&](int v, int h, int count, const uint8_t* values) {
            made.database->pb_put_mask_packed(v - place.top, h - place.left, count, values);
        });
}

bool give_pulled_mask(const canvas& document, const layer_mask_channel& mask, const transform_quad& way,
                      const Rect& area, cruiser& to)
{
    const transform_quad whole = quad_of_rect(way, mask_channel_get_bounds(mask));
    return give_reshaped_mask(document, mask, quad_of_rect(whole, part_around(whole, area)), to);
}

bool reshape_channel_values(const picture_database& from, Point from_origin, const transform_quad& quad, uint8_t beyond,
                            const picture_database& to, const Rect& to_area)
{
    return reshape_values(
        quad, PlaneKind::Document, beyond,
        [&](int v, int h, int count, uint8_t* values) {
            from->pb_get_mask_packed(v - from_origin.v, h - from_origin.h, count, values, false);
        },
        to_area,
        [&](int v, int h, int count, const uint8_t* values) {
            to->pb_put_mask_packed(v - to_area.top, h - to_area.left, count, values);
        });
}

void reshape_outlines(ListLink& friskets, const transform_quad& quad, Point from_origin, Point to_origin)
{
    OutlineReshaping(quad, from_origin, to_origin).Apply(friskets);
}
