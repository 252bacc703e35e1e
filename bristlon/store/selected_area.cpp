#include "bristlon/store/selected_area.h"

#include "bristlon/engine/state.h"
#include "bristlon/host/picture.h"
#include "riplib/picture_database.h"

#include <algorithm>
#include <vector>

namespace bristlon
{

SelectionKind selection_of(const PictureRecord& document)
{
    if (!document.path_mode)
        return SelectionKind::None;
    return document.path_mode_alt ? SelectionKind::ByInverseMask : SelectionKind::ByMask;
}

std::shared_ptr<const uint8_t[]> read_selection(const PictureRecord& document, const TNxRect& area, int h, int v,
                                                SelectionKind kind)
{
    const int width = area.GetWidth();
    const uint8_t turned = kind == SelectionKind::ByMask ? 0 : 255, beside = 255 ^ turned;
    const std::shared_ptr<uint8_t[]> bytes(new uint8_t[size_t(width) * size_t(area.GetHeight())]);
    const int left = std::clamp(-h, area.left, area.right), right = std::clamp(document.width - h, left, area.right);
    std::vector<uint32_t> pixels(size_t(right - left));
    for (int row = area.top; row < area.bottom; ++row) {
        uint8_t* const to = &bytes[size_t(row - area.top) * size_t(width)];
        std::fill_n(to, width, beside);
        if (pixels.empty() || row + v < 0 || row + v >= document.height)
            continue;
        document.pixels->pb_get(row + v, left + h, right - left, pixels.data());
        std::ranges::transform(pixels, to + (left - area.left),
                               [=](uint32_t pixel) { return uint8_t((pixel >> 24) ^ turned); });
    }
    const bool is_free = std::all_of(&bytes[0], &bytes[size_t(width) * size_t(area.GetHeight())],
                                     [](uint8_t byte) { return byte == 255; });
    return is_free ? nullptr : bytes;
}

bool is_in_reach(int h, int v)
{
    const SelectionKind kind = brush_state().selection_kind;
    if (kind == SelectionKind::None)
        return true;
    const Point origin = painted_origin();
    const uint32_t pixel = host.get_database_pixel(context.stroke_document(), kPixelDatabase, int16_t(h + origin.h),
                                                   int16_t(v + origin.v));
    return pixel >> 24 != (kind == SelectionKind::ByMask ? 0u : 0xFFu);
}

} // namespace bristlon
