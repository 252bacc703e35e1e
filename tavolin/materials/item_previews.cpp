#include "tavolin/materials/item_previews.h"

#include "bristlon/shared/pixels.h"
#include "riplib/picture_database.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/rects.h"
#include "tavolin/layers/layer_flattening.h"
#include "tavolin/materials/library_items.h"

#include <algorithm>

namespace
{

constexpr uint32_t white = 0x00FFFFFF;

uint32_t over_white(uint32_t pixel)
{
    const OverWhite seen = split_pixel_over_white(pixel);
    return pack_pixel(0, seen.red, seen.green, seen.blue);
}

// Squares of the picture, averaged, in the middle of a white one.
std::vector<uint8_t> make_item_thumbnail(const picture& saved)
{
    const Rect content = content_of(saved);
    const double step = std::max(rect_width(content), rect_height(content)) / double(item_preview_side);
    const auto shown = [step](int side) { return std::clamp(int(side / step + 0.5), 1, item_preview_side); };
    const int width = shown(rect_width(content)), height = shown(rect_height(content));
    const int left = (item_preview_side - width) / 2, top = (item_preview_side - height) / 2;
    constexpr int samples = 4; // each way

    BigEndianWriter bytes;
    for (int v = 0; v < item_preview_side; ++v) {
        for (int h = 0; h < item_preview_side; ++h) {
            if (h < left || v < top || h >= left + width || v >= top + height) {
                bytes.Add(white);
                continue;
            }
            int32_t red = 0, green = 0, blue = 0;
            for (int i = 0; i < samples * samples; ++i) {
                const double x = (h - left + (i % samples + 0.5) / samples) * rect_width(content) / width;
                const double y = (v - top + (i / samples + 0.5) / samples) * rect_height(content) / height;
                const uint32_t pixel = over_white(saved.pixels->GetPixel(content.top + int(y), content.left + int(x)) &
                                                  (saved.is_canvas ? white : 0xFFFFFFFF));
                red += red_of(pixel);
                green += green_of(pixel);
                blue += blue_of(pixel);
            }
            constexpr int count = samples * samples;
            bytes.Add(pack_pixel(0, red / count, green / count, blue / count));
        }
    }
    return bytes.bytes();
}

} // namespace

Rect content_of(const picture& saved)
{
    return saved.is_canvas ? saved.Whole() : moved_rect(saved.bounds, -saved.origin_h, -saved.origin_v);
}

std::vector<uint8_t> make_item_preview(const AttrLibrary& library, const cruiser& saved, canvas* document)
{
    const auto* const pixels = dynamic_cast<const picture*>(&saved);
    if (document && document != &saved && (!pixels || library.GetType() == AttrLibrary::portfolio_type)) {
        cruiser* const item = const_cast<cruiser*>(&saved); // which stays as it is
        if (layer* const shown = flatten_to_layer(*document, {&item, 1})) {
            make_plain_paint(*shown);
            std::vector<uint8_t> thumbnail = make_item_thumbnail(*shown);
            release_cruiser(shown);
            return thumbnail;
        }
    }
    return pixels ? make_item_thumbnail(*pixels) : std::vector<uint8_t>();
}
