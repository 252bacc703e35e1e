#include "tavolin/document/layer_mask.h"

#include "riplib/picture_database.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/picture_databases.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/thumbnail_cache.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <memory>
#include <utility>
#include <vector>

namespace
{

// Only pictures own databases; shapes and texts have none of their own.
PictureRecord* database_owner(cruiser* object)
{
    return dynamic_cast<PictureRecord*>(object);
}

bool new_mask_database(picture_database& database, PictureRecord* owner, const Rect& area, uint8_t value)
{
    return new_database_ref(database, owner, (rect_width(area) + 3) / 4, rect_height(area), value * 0x01010101u);
}

// What the layer's place in the document is to the mask.
Rect relative_to(const Rect& area, const Rect& origin)
{
    return moved_rect(area, -origin.left, -origin.top);
}

bool covers(const Rect& area, const Rect& part)
{
    return is_empty_rect(part) || united_rects(area, part) == area;
}

bool fits_database(const Rect& area)
{
    return std::max(rect_width(area), rect_height(area)) <= longest_layer_side;
}

// A mask that lies too far away for both stays without the document.
Rect joined_with(const Rect& container, const Rect& area)
{
    const Rect both = united_areas(area, container);
    return fits_database(both) ? both : area;
}

// What differs from the outside value, in coordinates of the database.
Rect painted_part(const layer_mask_channel& mask)
{
    constexpr uint32_t all_bits = 0xFFFFFFFF;
    int top, left, bottom, right;
    if (!mask.database->FindDatabaseTileBounds(top, left, bottom, right, all_bits))
        return {};
    Rect words = {to_short(top * tile_size), to_short(left * tile_size), to_short((bottom + 1) * tile_size),
                  to_short((right + 1) * tile_size)};
    if (!shrink_to_content(mask.database, words, all_bits))
        return {};
    return common_rect({words.top, to_short(words.left * 4), words.bottom, to_short(words.right * 4)},
                       {0, 0, to_short(rect_height(mask.mask_area)), to_short(rect_width(mask.mask_area))});
}

// What is of the outside value needs no memory in a new database. The values go on by (`dh`, `dv`).
void copy_mask_values(const layer_mask_channel& from, int dh, int dv, const picture_database& to, const Rect& to_area)
{
    const Rect part = painted_part(from);
    const int across = from.mask_origin.left + from.mask_area.left + dh - to_area.left;
    const int down = from.mask_origin.top + from.mask_area.top + dv - to_area.top;
    const int left = std::max<int>(part.left, -across), right = std::min(part.right + 0, rect_width(to_area) - across);
    const int top = std::max<int>(part.top, -down), bottom = std::min(part.bottom + 0, rect_height(to_area) - down);
    std::vector<uint8_t> values(size_t(std::max(right - left, 0)));
    for (int v = top; v < bottom && left < right; ++v) {
        from.database->pb_get_mask_packed(v, left, right - left, values.data(), false);
        to->pb_put_mask_packed(v + down, left + across, right - left, values.data());
    }
}

// Gives the mask a database that covers `needed`, with the values that it has now, moved.
bool renew_mask(layer_mask_channel& mask, const Rect& needed, int dh = 0, int dv = 0)
{
    picture_database extended;
    if (!new_mask_database(extended, mask.database.owner, needed, mask.outside_value))
        return false;
    copy_mask_values(mask, dh, dv, extended, needed);
    forget_thumbnails(&mask);
    dispose_database_ref(mask.database);
    mask.database = extended;
    return true;
}

int rounded_up(int length, int step)
{
    return (length + step - 1) / step * step;
}

// A layer that grows will grow again: whole tiles spare the next copies.
Rect in_whole_tiles(Rect area)
{
    area.right = to_short(area.left + rounded_up(rect_width(area), tile_mask_width));
    area.bottom = to_short(area.top + rounded_up(rect_height(area), tile_size));
    return area;
}

} // namespace

Rect mask_channel_get_bounds(const layer_mask_channel& mask)
{
    return moved_rect(mask.mask_area, mask.mask_origin.left, mask.mask_origin.top);
}

Rect layer_mask_painted_area(const layer_mask_channel& mask)
{
    const Rect bounds = mask_channel_get_bounds(mask);
    return moved_rect(painted_part(mask), bounds.left, bounds.top);
}

Rect layer_mask_origin_in_mask(const layer_mask_channel& mask)
{
    return relative_to(mask.mask_origin, mask_channel_get_bounds(mask));
}

void layer_mask_scale_geometry(layer_mask_channel& mask, double horizontal, double vertical)
{
    const auto scaled = [](int16_t value, double factor) { return to_short(int(std::floor(value * factor + 0.5))); };
    const Rect before = mask_channel_get_bounds(mask), origin = mask.mask_origin;
    const Rect corner = {scaled(before.top, vertical), scaled(before.left, horizontal), 0, 0};
    mask.mask_origin = {scaled(origin.top, vertical), scaled(origin.left, horizontal), scaled(origin.bottom, vertical),
                        scaled(origin.right, horizontal)};
    mask.mask_area =
        relative_to({corner.top, corner.left, to_short(corner.top + int(rect_height(before) * vertical + 0.5)),
                     to_short(corner.left + int(rect_width(before) * horizontal + 0.5))},
                    mask.mask_origin);
}

bool sync_layer_mask_geometry(cruiser* owner, const Rect& container, bool force)
{
    layer_mask_channel* mask = owner->layer_mask;
    if (!mask || !database_ref_is_valid(mask->database))
        return false;
    const Rect& now = owner->bounds;
    const Rect& then = mask->mask_origin;
    if (!force && now == then)
        return true;

    const bool has_moved = rect_height(now) == rect_height(then) && rect_width(now) == rect_width(then) && now != then;
    const int dh = has_moved ? now.left - then.left : 0, dv = has_moved ? now.top - then.top : 0;
    const Rect present = mask_channel_get_bounds(*mask);
    Rect needed = present;
    if (has_moved || !covers(present, united_areas(now, container))) {
        const Rect painted = layer_mask_painted_area(*mask), kept = moved_rect(painted, dh, dv);
        needed = joined_with(container, united_areas(kept, now));
        if (rect_width(kept) != rect_width(painted) || rect_height(kept) != rect_height(painted) ||
            !fits_database(needed))
            return false; // and the values lie where they did, until the layer comes back
        if (!has_moved)
            needed = in_whole_tiles(needed);
        if (!renew_mask(*mask, needed, dh, dv))
            return false;
    }
    mask->mask_area = relative_to(needed, now);
    mask->mask_origin = now;
    return true;
}

bool set_layer_mask_area(layer_mask_channel& mask, const Rect& area)
{
    const Rect present = mask_channel_get_bounds(mask);
    if (area != present && !renew_mask(mask, area))
        return false;
    mask.mask_area = relative_to(area, mask.mask_origin);
    return true;
}

void read_layer_mask_block(const layer_mask_channel& mask, const Rect& block, uint8_t* values)
{
    const Rect area = mask_channel_get_bounds(mask);
    const Rect covered = common_rect(area, block);
    const int stride = rect_width(block);
    if (covered != block)
        std::memset(values, mask.outside_value, size_t(stride) * rect_height(block));
    if (is_empty_rect(covered))
        return;
    for (int v = covered.top; v < covered.bottom; ++v)
        mask.database->pb_get_mask_packed(v - area.top, covered.left - area.left, rect_width(covered),
                                          values + (v - block.top) * stride + covered.left - block.left, false);
}

bool is_same_mask(const layer_mask_channel& a, const layer_mask_channel& b, const Rect& area, int rounding)
{
    const auto is_same = [rounding](int one, int other) { return std::abs(one - other) <= rounding; };
    std::vector<uint8_t> of_a(size_t(rect_width(area))), of_b(of_a.size());
    for (int16_t v = area.top; v < area.bottom; ++v) {
        const Rect row = {v, area.left, int16_t(v + 1), area.right};
        read_layer_mask_block(a, row, of_a.data());
        read_layer_mask_block(b, row, of_b.data());
        if (!std::ranges::equal(of_a, of_b, is_same))
            return false;
    }
    return true;
}

bool create_layer_mask_channel(cruiser* owner, const Rect& area, const Rect& container, uint8_t outside_value)
{
    drop_masked_copy(*owner);
    set_layer_panel_flag(*owner, true);
    owner->channels_shown = owner->composite_hidden = owner->channels_overlay = false;
    if (owner->layer_mask)
        return false;

    const Rect covered = joined_with(container, area);
    auto mask = std::make_unique<layer_mask_channel>();
    if (!new_mask_database(mask->database, database_owner(owner), covered, outside_value))
        return false;
    mask->view_masked = true;
    mask->outside_value = outside_value;
    mask->mask_origin = owner->bounds;
    mask->mask_area = relative_to(covered, owner->bounds);
    owner->layer_mask = mask.release();
    return true;
}

bool create_layer_mask_covering(cruiser* owner, const Rect& container, uint8_t outside_value)
{
    return create_layer_mask_channel(owner, owner->bounds, container, outside_value);
}

void free_layer_mask(cruiser* owner)
{
    dispose_detached_layer_mask(owner->layer_mask);
    owner->layer_mask = nullptr;
}

void dispose_detached_layer_mask(layer_mask_channel* mask)
{
    if (!mask)
        return;
    forget_thumbnails(mask);
    dispose_database_ref(mask->database);
    delete mask;
}

layer_mask_channel* duplicate_layer_mask(const layer_mask_channel& mask)
{
    auto copy = std::make_unique<layer_mask_channel>(mask);
    copy->next = copy->prev = nullptr;
    const Rect area = mask_channel_get_bounds(mask);
    picture_database values;
    if (!new_mask_database(values, mask.database.owner, area, mask.outside_value))
        return nullptr;
    copy_mask_values(mask, 0, 0, values, area);
    copy->database = values;
    return copy.release();
}

bool copy_layer_mask(const cruiser* source, cruiser* destination, const Rect& container)
{
    const layer_mask_channel* original = source->layer_mask;
    if (!original)
        return false;
    if (original == destination->layer_mask)
        return true;
    free_layer_mask(destination);
    const Rect area = mask_channel_get_bounds(*original);
    if (!create_layer_mask_channel(destination, area, container, original->outside_value))
        return false;
    layer_mask_channel& copy = *destination->layer_mask;
    const Rect covered = mask_channel_get_bounds(copy);
    copy_mask_values(*original, 0, 0, copy.database, covered);
    copy.stored_flag = original->stored_flag;
    copy.mask_enabled = original->mask_enabled;
    copy.mask_origin = original->mask_origin;
    copy.mask_area = relative_to(covered, copy.mask_origin);
    return true;
}

MaskPutAside::MaskPutAside(cruiser& owner) : m_owner(owner), m_mask(std::exchange(owner.layer_mask, nullptr)) {}

MaskPutAside::~MaskPutAside()
{
    m_owner.layer_mask = m_mask;
}
