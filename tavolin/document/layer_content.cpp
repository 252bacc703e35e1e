#include "tavolin/document/layers.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/rects.h"
#include "tavolin/plugins/plugin_layers.h"

#include "riplib/picture_database.h"

#include <algorithm>
#include <optional>
#include <vector>

namespace
{

constexpr uint32_t transparency_bits = 0xFF000000;
constexpr uint32_t all_bits = 0xFFFFFFFF;

struct TileBounds {
    int top, left, bottom, right; // inclusive
};

std::optional<TileBounds> tiles_with_content(const picture_database& plane, uint32_t mask)
{
    TileBounds found;
    if (!database_ref_is_valid(plane) ||
        !plane->FindDatabaseTileBounds(found.top, found.left, found.bottom, found.right, mask))
        return {};
    return found;
}

void unite(std::optional<TileBounds>& all, const std::optional<TileBounds>& more)
{
    if (!more)
        return;
    if (!all)
        all = more;
    all = {std::min(all->top, more->top), std::min(all->left, more->left), std::max(all->bottom, more->bottom),
           std::max(all->right, more->right)};
}

// Reads runs of a database and tells whether they hold content.
class ContentTest
{
public:
    ContentTest(const picture_database& database, uint32_t mask, int longest)
        : database_(database), mask_(mask), constant_(database->GetConstValue() & mask), pixels_(longest)
    {
    }

    bool Row(int row, int left, int right)
    {
        database_->pb_get(row, left, right - left, pixels_.data());
        return Differs(right - left);
    }

    bool Column(int column, int top, int bottom)
    {
        database_->pb_get_column(top, column, bottom - top, pixels_.data());
        return Differs(bottom - top);
    }

private:
    bool Differs(int count) const
    {
        return std::any_of(pixels_.begin(), pixels_.begin() + count,
                           [this](uint32_t pixel) { return (pixel & mask_) != constant_; });
    }

    const picture_database& database_;
    uint32_t mask_;
    uint32_t constant_;
    std::vector<uint32_t> pixels_;
};

// The rectangle of the database around everything that a layer holds.
std::optional<Rect> content_area(const layer& object)
{
    int top, left, bottom, right;
    if (!content_tile_bounds(object, top, left, bottom, right))
        return {};
    const Rect tiles = {to_short(top * tile_size), to_short(left * tile_size), to_short((bottom + 1) * tile_size),
                        to_short((right + 1) * tile_size)};
    std::optional<Rect> content;
    const auto add = [&](const picture_database& plane, uint32_t mask) {
        Rect area = tiles;
        if (database_ref_is_valid(plane) && shrink_to_content(plane, area, mask))
            content = content ? united_rects(*content, area) : area;
    };
    add(object.pixels, transparency_bits);
    add(object.depth_plane, all_bits);
    add(object.digital_wet_plane, all_bits);
    return content;
}

// An empty layer counts as being where the document is.
Rect document_area_in(const layer& object, const Rect& document)
{
    const Rect databases = object.Whole();
    return common_rect(moved_rect(document, -object.origin_h, -object.origin_v), databases);
}

} // namespace

bool content_tile_bounds(const layer& object, int& top, int& left, int& bottom, int& right)
{
    std::optional<TileBounds> all = tiles_with_content(object.pixels, transparency_bits);
    unite(all, tiles_with_content(object.depth_plane, all_bits));
    unite(all, tiles_with_content(object.digital_wet_plane, all_bits));
    if (all) {
        top = all->top;
        left = all->left;
        bottom = all->bottom;
        right = all->right;
    }
    return all.has_value();
}

bool shrink_to_content(picture_database database, Rect& area, uint32_t mask)
{
    if (is_empty_rect(area) || !database_ref_is_valid(database))
        return false;
    ContentTest has_content(database, mask, std::max(rect_height(area), rect_width(area)));

    Rect found = area;
    while (found.top < found.bottom && !has_content.Row(found.top, area.left, area.right))
        ++found.top;
    if (found.top == found.bottom)
        return false;
    while (!has_content.Row(found.bottom - 1, area.left, area.right))
        --found.bottom;
    while (!has_content.Column(found.left, found.top, found.bottom))
        ++found.left;
    while (!has_content.Column(found.right - 1, found.top, found.bottom))
        --found.right;
    area = found;
    return true;
}

void layer_content_bounds(layer* object, bool skip_mask_fitting)
{
    const bool is_painted = object->type == CruiserType::Image || object->type == CruiserType::WaterColor ||
                            object->type == CruiserType::LiquidInk;
    canvas* document = current_document();
    if (!is_painted || object->is_canvas || is_reference_layer(*object) || !document)
        return;
    if (!skip_mask_fitting)
        sync_layer_mask_geometry(object, document->bounds, false);

    const std::optional<Rect> content = content_area(*object);
    const Rect area = content ? *content : document_area_in(*object, document->bounds);
    const Rect bounds = moved_rect(area, object->origin_h, object->origin_v);
    if (bounds != object->bounds) {
        const Rect changed = united_rects(bounds, object->bounds);
        object->bounds = bounds;
        update_plugin_layers_rect(document, nullptr, &changed, true, true);
    }
    sync_layer_mask_geometry(object, document->bounds, false);
    object->mask_fit_suspended = false;
}
