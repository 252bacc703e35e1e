#include "tavolin/layers/part_masks.h"

#include "riplib/picture_database.h"
#include "tavolin/document/compositing/layer_combine.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/rects.h"

#include <algorithm>
#include <vector>

void hide_below(ByteArea& cover, cruiser& below)
{
    change_masks(below, cover.bounds, [&](int v, int h, int shown) {
        const int hidden = cover.Row(v)[h - cover.bounds.left];
        const bool shines_through = shown * hidden != 0 && shown != 255;
        return uint8_t(shines_through ? shown * (255 - hidden) * 255 / (255 * 255 - shown * hidden) : shown);
    });
}

ByteArea cover_of_layer(const layer& above)
{
    const Rect& area = above.bounds;
    ByteArea cover(area, 0);
    std::vector<uint32_t> row(size_t(std::max(rect_width(area), 0)));
    for (int v = area.top; v < area.bottom; ++v) {
        above.pixels->pb_get(v - above.origin_v, area.left - above.origin_h, int(row.size()), row.data());
        std::ranges::transform(row, cover.Row(v), [&](uint32_t pixel) {
            return uint8_t(((255 - (pixel >> 24)) * above.opacity + 0x7FFF) / 0xFFFF);
        });
    }
    return cover;
}

void hide_below(layer& above, layer& below)
{
    if (!below.layer_mask || !is_normal_method(below.composite_method) || !is_normal_method(above.composite_method))
        return;
    ByteArea cover = cover_of_layer(above);
    hide_below(cover, below);
}

void change_masks(cruiser& item, const Rect& changed, const MaskChange& change)
{
    if (item.type == CruiserType::Group)
        for (cruiser& member : list_members<cruiser>(static_cast<cruiser_group&>(item).members))
            change_masks(member, changed, change);
    if (!item.layer_mask)
        return;
    const Rect place = mask_channel_get_bounds(*item.layer_mask), area = common_rect(place, changed);
    std::vector<uint8_t> values(size_t(std::max(rect_width(area), 0)));
    picture_database& mask = item.layer_mask->database;
    for (int v = area.top; v < area.bottom; ++v) {
        const int row = v - place.top, column = area.left - place.left;
        mask->pb_get_mask_packed(row, column, rect_width(area), values.data(), false);
        for (size_t i = 0; i < values.size(); ++i)
            values[i] = change(v, area.left + int(i), values[i]);
        mask->pb_put_mask_packed(row, column, rect_width(area), values.data());
    }
    drop_masked_copy(item);
}
