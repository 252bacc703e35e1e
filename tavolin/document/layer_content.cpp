#include "tavolin/document/layers.h"
#include "tavolin/upcalls/drawn_layers.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/fitted_bounds.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/rects.h"

#include "riplib/picture_database.h"

#include <algorithm>
#include <iterator>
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

// Wet paint thins out to white, which nobody sees.
enum class Content { Values, WetPaint };

// Reads runs of a database and tells whether they hold content.
class ContentTest
{
public:
    ContentTest(const picture_database& database, uint32_t mask, Content kind, int longest)
        : m_database(database), m_is_content{mask, database->GetConstValue() & mask, kind}, m_pixels(longest)
    {
    }

    bool Row(int row, int left, int right)
    {
        m_database->pb_get(row, left, right - left, m_pixels.data());
        return Differs(right - left);
    }

    // The first column with content from `left` on, or `right`; the last one likewise, or `left` - 1. Rows are read in
    // parts as wide as a tile: going down column by column would read every tile over and over.
    int FirstColumn(int top, int left, int bottom, int right)
    {
        for (int part = left; part < right; part += tile_size) {
            int first = std::min(part + tile_size, right);
            for (int row = top; row < bottom && first > part; ++row) {
                m_database->pb_get(row, part, first - part, m_pixels.data());
                first = part + int(std::find_if(m_pixels.begin(), m_pixels.begin() + (first - part), m_is_content) -
                                   m_pixels.begin());
            }
            if (first < std::min(part + tile_size, right))
                return first;
        }
        return right;
    }

    int LastColumn(int top, int left, int bottom, int right)
    {
        for (int end = right; end > left; end -= tile_size) {
            const int part = std::max(end - tile_size, left);
            int last = part - 1;
            for (int row = top; row < bottom && last < end - 1; ++row) {
                const int from = last + 1, count = end - from;
                m_database->pb_get(row, from, count, m_pixels.data());
                const auto found =
                    std::find_if(std::make_reverse_iterator(m_pixels.begin() + count), m_pixels.rend(), m_is_content);
                last = from + int(found.base() - m_pixels.begin()) - 1;
            }
            if (last >= part)
                return last;
        }
        return left - 1;
    }

private:
    bool Differs(int count) const { return std::any_of(m_pixels.begin(), m_pixels.begin() + count, m_is_content); }

    struct IsContent {
        uint32_t mask, constant;
        Content kind;
        bool operator()(uint32_t pixel) const
        {
            constexpr uint32_t white = 0xFFFFFF;
            return (pixel & mask) != constant && (kind != Content::WetPaint || (pixel & white) != white);
        }
    };

    const picture_database& m_database;
    const IsContent m_is_content;
    std::vector<uint32_t> m_pixels;
};

bool narrow(const picture_database& database, Rect& area, uint32_t mask, Content kind)
{
    if (is_empty_rect(area) || !database_ref_is_valid(database))
        return false;
    ContentTest has_content(database, mask, kind, rect_width(area));

    Rect found = area;
    while (found.top < found.bottom && !has_content.Row(found.top, area.left, area.right))
        ++found.top;
    if (found.top == found.bottom)
        return false;
    while (!has_content.Row(found.bottom - 1, area.left, area.right))
        --found.bottom;
    found.left = int16_t(has_content.FirstColumn(found.top, found.left, found.bottom, found.right));
    found.right = int16_t(has_content.LastColumn(found.top, found.left, found.bottom, found.right) + 1);
    area = found;
    return true;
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
    return narrow(database, area, mask, Content::Values);
}

std::optional<Rect> content_area(const layer& object)
{
    return content_area(object, {0, 0, INT16_MAX, INT16_MAX});
}

std::optional<Rect> content_area(const layer& object, const Rect& within)
{
    int top, left, bottom, right;
    if (!content_tile_bounds(object, top, left, bottom, right))
        return {};
    const Rect tiles = {to_short(top * tile_size), to_short(left * tile_size), to_short((bottom + 1) * tile_size),
                        to_short((right + 1) * tile_size)};
    std::optional<Rect> content;
    const auto add = [&](const picture_database& plane, uint32_t mask, Content kind = Content::Values) {
        Rect area = common_rect(tiles, within);
        if (narrow(plane, area, mask, kind))
            content = content ? united_rects(*content, area) : area;
    };
    add(object.pixels, transparency_bits);
    add(object.depth_plane, all_bits);
    add(object.digital_wet_plane, all_bits, Content::WetPaint);
    return content;
}

static void fit_layer(canvas& document, layer& object, bool skip_mask_fitting)
{
    if (!has_content_bounds(object))
        return;
    if (!skip_mask_fitting)
        sync_layer_mask_geometry(&object, document.bounds, false);
    set_layer_bounds(document, object, fitted_bounds(object, document));
}

void layer_content_bounds(layer* object, bool skip_mask_fitting)
{
    if (canvas* const document = document_of(*object))
        fit_layer(*document, *object, skip_mask_fitting);
}

void fit_new_layer(canvas& document, layer& made)
{
    fit_layer(document, made, false);
}

void include_layer_content(layer& object)
{
    const canvas* const document = document_of(object);
    if (!document || !has_content_bounds(object))
        return;
    const bool is_cleared = !is_empty_rect(object.bounds) && !content_area(object);
    extend_layer(object, is_cleared ? object.bounds : fitted_bounds(object, *document));
}
