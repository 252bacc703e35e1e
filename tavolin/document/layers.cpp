#include "tavolin/document/layers.h"

#include "bristlon/host/channel.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/picture_databases.h"
#include "tavolin/document/rects.h"

#include "riplib/picture_database.h"

#include <algorithm>
#include <new>
#include <vector>

namespace
{

constexpr int margin = layer_margin;

// Whoever moves a layer far away in both directions would fill memory and disk.
constexpr int64_t most_pixels = int64_t(1) << 29;

bool is_room_for(int height, int width)
{
    return std::max(height, width) <= longest_layer_side && int64_t(height) * width <= most_pixels;
}

Rect grown_by_margin(const Rect& rect)
{
    return {to_short(rect.top - margin), to_short(rect.left - margin), to_short(rect.bottom + margin),
            to_short(rect.right + margin)};
}

// For a layer that lies too far from its document to reach it. The longest ones have less of a margin.
Rect around_alone(const Rect& area)
{
    const int across = std::clamp((longest_layer_side - rect_width(area)) / 2, 0, margin);
    const int down = std::clamp((longest_layer_side - rect_height(area)) / 2, 0, margin);
    return {to_short(area.top - down), to_short(area.left - across), to_short(area.bottom + down),
            to_short(area.right + across)};
}

// Tiles to add where so many pixels are missing. Where there are too many, it is the tiles to remove, as a negative
// number, of which `free_tiles` hold nothing.
int tiles_for(int missing, int free_tiles)
{
    return missing > 0 ? (missing - 1) / tile_size + 1 : -std::min(free_tiles, -missing / tile_size);
}

struct TileChange {
    int top, left, bottom, right;

    bool IsNone() const { return !top && !left && !bottom && !right; }
    TileChange Reversed() const { return {-top, -left, -bottom, -right}; }
};

// So that the databases cover an area of the document.
TileChange wanted_tiles(const layer& object, const Rect& area)
{
    const int columns = object.pixels->GetXTiles();
    const int rows = object.pixels->GetYTiles();
    int top = rows - 1, left = columns - 1, bottom = 0, right = 0;
    content_tile_bounds(object, top, left, bottom, right);
    return {tiles_for(object.origin_v - area.top, top), tiles_for(object.origin_h - area.left, left),
            tiles_for(area.bottom - object.origin_v - object.height, rows - bottom - 1),
            tiles_for(area.right - object.origin_h - object.width, columns - right - 1)};
}

bool resize_planes(layer& object, const TileChange& change)
{
    picture_database* planes[] = {&object.pixels, &object.wet_plane, &object.digital_wet_plane,
                                  &object.digital_wet_plane2, &object.depth_plane};
    const auto resize = [](picture_database& plane, const TileChange& by) {
        return !database_ref_is_valid(plane) || plane->resize_database(by.top, by.left, by.bottom, by.right);
    };
    for (size_t done = 0; done < std::size(planes); ++done) {
        if (resize(*planes[done], change))
            continue;
        while (done-- > 0)
            resize(*planes[done], change.Reversed());
        return false;
    }
    return true;
}

// The values of a channel in a database of the layer's new size. Nothing is selected in what is new.
bool copy_resized_channel(const mask_channel& channel, const layer& object, const TileChange& change,
                          picture_database& resized)
{
    const int height = object.height + (change.top + change.bottom) * tile_size;
    const int width = object.width + (change.left + change.right) * tile_size;
    const uint32_t unselected = channel.view_masked ? 0xFFFFFFFF : 0;
    if (!new_database_ref(resized, channel.database.owner, (width + 3) / 4, height, unselected))
        return false;
    const int down = change.top * tile_size, across = change.left * tile_size;
    const int left = std::max(0, -across), right = std::min<int>(object.width, width - across);
    std::vector<uint8_t> values(size_t(std::max(0, right - left)));
    for (int v = std::max(0, -down); v < std::min<int>(object.height, height - down); ++v) {
        channel.database->pb_get_mask_packed(v, left, int(values.size()), values.data(), false);
        resized->pb_put_mask_packed(v + down, left + across, int(values.size()), values.data());
    }
    return true;
}

// Channels lie over the databases and are resized with them; all or nothing.
bool resize_databases(layer& object, const TileChange& change)
{
    std::vector<picture_database> resized;
    bool complete = true;
    for (const mask_channel& channel : list_members<mask_channel>(object.mask_channels))
        complete = complete && copy_resized_channel(channel, object, change, resized.emplace_back());
    complete = complete && resize_planes(object, change);
    if (complete)
        for (size_t i = 0; mask_channel & channel : list_members<mask_channel>(object.mask_channels))
            std::swap(channel.database, resized[i++]);
    for (picture_database& unused : resized)
        dispose_database_ref(unused);
    return complete;
}

// The databases begin further left and up by that much: everything in their coordinates moves on.
void move_database_origin(layer& object, int dh, int dv)
{
    object.origin_h = int16_t(object.origin_h - dh);
    object.origin_v = int16_t(object.origin_v - dv);
    object.content_h = int16_t(object.content_h + dh);
    object.content_v = int16_t(object.content_v + dv);
    if (!list_is_empty(&object.friskets))
        offset_selected_friskets(object.friskets, dh * 65536, dv * 65536);
    for (annotation& note : list_members<annotation>(object.annotations))
        MacOffsetRect(&note.area, int16_t(dh), int16_t(dv));
    if (!is_empty_rect(object.mask_bounds))
        MacOffsetRect(&object.mask_bounds, int16_t(dh), int16_t(dv));
    object.DatabasesGrew(dh, dv);
}

void clip_bounds_to_databases(layer& object)
{
    Rect& bounds = object.bounds;
    bounds.top = std::max(bounds.top, object.origin_v);
    bounds.left = std::max(bounds.left, object.origin_h);
    bounds.bottom = std::min<int>(bounds.bottom, object.origin_v + object.height);
    bounds.right = std::min<int>(bounds.right, object.origin_h + object.width);
}

bool has_growing_databases(const layer& object)
{
    return is_painted_layer(object) && object.extendable && !is_reference_layer(object);
}

bool change_tiles(layer& object, const TileChange& change)
{
    const int height = object.height + (change.top + change.bottom) * tile_size;
    const int width = object.width + (change.left + change.right) * tile_size;
    if (!is_room_for(height, width) || !resize_databases(object, change))
        return false;
    object.height = int16_t(height);
    object.width = int16_t(width);
    move_database_origin(object, change.left * tile_size, change.top * tile_size);
    return true;
}

void place_content(layer& object, const Rect& area)
{
    object.bounds = area;
    object.origin_h = to_short(area.left - object.content_h);
    object.origin_v = to_short(area.top - object.content_v);
}

} // namespace

LayerPlace top_of(cruiser_group& holder)
{
    return {&holder, holder.members.prev};
}

LayerPlace bottom_of(cruiser_group& holder)
{
    return {&holder, &holder.members};
}

LayerPlace right_above(cruiser& item)
{
    return {item.holder, &item};
}

LayerPlace place_of(const cruiser& item)
{
    return {item.holder, item.prev};
}

void put_layer(cruiser& item, const LayerPlace& place)
{
    if (place.below == &item)
        return; // it stands there
    take_layer_out(item);
    list_insert_after(place.below, &item);
    item.holder = place.holder;
}

void take_layer_out(cruiser& item)
{
    list_remove(&item);
    item.next = item.prev = nullptr;
    item.holder = nullptr;
}

bool init_layer_size(layer* object, int height, int width, uint32_t fill)
{
    object->height = int16_t(height);
    object->width = int16_t(width);
    if (!new_database_ref(object->pixels, object, width, height, fill)) {
        release_cruiser(object);
        return false;
    }
    object->resolution = 72;
    object->width_unit = 2;
    object->height_unit = 2;
    object->resolution_display_unit = 1;
    return true;
}

layer* new_layer(int height, int width, uint32_t fill)
{
    if (height <= 0 || width <= 0 || height > INT16_MAX || width > INT16_MAX)
        return nullptr;
    const BusyCursor busy;
    auto* made = new (std::nothrow) layer;
    return made && init_layer_size(made, height, width, fill) ? made : nullptr;
}

bool init_layer_for_rect(layer* object, const picture& document, const Rect& area, uint32_t fill)
{
    // The paint of a pattern goes on around it as far as its layers do.
    Rect extent = united_rects(document.wrap_on ? area : grown_by_margin(area), grown_by_margin(document.bounds));
    if (!is_room_for(rect_height(extent), rect_width(extent)))
        extent = around_alone(area);
    if (!init_layer_size(object, rect_height(extent), rect_width(extent), fill))
        return false;
    object->content_h = int16_t(area.left - extent.left);
    object->content_v = int16_t(area.top - extent.top);
    object->extendable = true;
    object->height = int16_t(object->pixels->GetYTiles() * tile_size);
    object->width = int16_t(object->pixels->GetXTiles() * tile_size);
    place_content(*object, area);
    return true;
}

layer* new_layer_for_rect(picture* document, const Rect& area, uint32_t fill)
{
    if (!document) {
        layer* const made = new_layer(area.bottom - area.top, area.right - area.left, fill);
        if (made)
            place_content(*made, area);
        return made;
    }
    const BusyCursor busy;
    auto* made = new (std::nothrow) layer;
    return made && init_layer_for_rect(made, *document, area, fill) ? made : nullptr;
}

bool grow_layer_databases(layer* object, int document_height, int document_width)
{
    if (!has_growing_databases(*object))
        return true;
    object->content_h = int16_t(object->bounds.left - object->origin_h);
    object->content_v = int16_t(object->bounds.top - object->origin_v);
    const Rect document = grown_by_margin({0, 0, int16_t(document_height), int16_t(document_width)});
    const TileChange change = wanted_tiles(*object, united_areas(document, object->bounds));
    if (change.IsNone())
        return true;
    // Without all of its extent, a layer goes further.
    if (!change_tiles(*object, change) && !change_tiles(*object, wanted_tiles(*object, document)))
        return false;
    clip_bounds_to_databases(*object);
    return true;
}

void drop_tiles_before_layer(layer* object)
{
    if (!has_growing_databases(*object))
        return;
    int top = object->pixels->GetYTiles() - 1, left = object->pixels->GetXTiles() - 1, bottom = 0, right = 0;
    content_tile_bounds(*object, top, left, bottom, right);
    top = std::clamp((object->bounds.top - object->origin_v) / tile_size, 0, top);
    left = std::clamp((object->bounds.left - object->origin_h) / tile_size, 0, left);
    if (top > 0 || left > 0)
        change_tiles(*object, {-top, -left, 0, 0});
}

void give_databases_place(layer& object, Point corner, int height, int width)
{
    const int above = object.origin_v - corner.v, before = object.origin_h - corner.h;
    const int below = height - object.height - above, after = width - object.width - before;
    const auto is_whole = [](int pixels) { return pixels % tile_size == 0; };
    if (!has_growing_databases(object) || !is_whole(above) || !is_whole(before) || !is_whole(below) || !is_whole(after))
        return;
    const TileChange change = {above / tile_size, before / tile_size, below / tile_size, after / tile_size};
    if (!change.IsNone())
        change_tiles(object, change);
}

void grow_layer_to_document(layer* object)
{
    if (const canvas* const document = document_of(*object))
        grow_layer_databases(object, document->height, document->width);
}
