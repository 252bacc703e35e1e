#include "platform/toolbox/port_painter.h"
#include "platform/toolbox/regions.h"

#include <algorithm>
#include <cstring>

// Copying between pixel maps of any depth, scaled by the nearest pixel.

namespace
{
// For each target coordinate the source coordinate, along one axis.
class Scale
{
public:
    Scale(int32_t from, int32_t from_end, int32_t to, int32_t to_end)
        : m_from(from), m_to(to), m_from_size(from_end - from), m_to_size(to_end - to)
    {
    }

    int32_t operator()(int32_t at) const
    {
        return m_from + int32_t((2 * int64_t(at - m_to) + 1) * m_from_size / (2 * int64_t(m_to_size)));
    }

    bool Plain() const { return m_from_size == m_to_size; }

private:
    int32_t m_from, m_to, m_from_size, m_to_size;
};

bool usable(const PixMap* map)
{
    return map && map->baseAddr && map->rowBytes > 0 &&
           (map->pixelSize == 32 || map->pixelSize == 8 || map->pixelSize == 1);
}

// The part of the target that may change: its bounds, the current port's clip when it draws into that map, the mask.
NativeRegion target_region(const PixMap& to, const Rect& rect, RgnHandle mask)
{
    NativeRegion region(intersection(native_rect(rect), native_rect(to.bounds)));
    const GrafPort& port = current_port();
    if (port.portPixMap && (*port.portPixMap)->baseAddr == to.baseAddr)
        region.Intersect(port_clip(port));
    if (mask)
        region.Intersect(*(*mask)->pixels);
    return region;
}

// Narrows to target pixels whose source pixel exists.
void keep_inside(NativeRegion& region, const PixMap& from, const Scale& columns, const Scale& rows)
{
    const RECT box = region.Bounds();
    RECT good = box;
    while (good.left < good.right && columns(good.left) < from.bounds.left)
        ++good.left;
    while (good.right > good.left && columns(good.right - 1) >= from.bounds.right)
        --good.right;
    while (good.top < good.bottom && rows(good.top) < from.bounds.top)
        ++good.top;
    while (good.bottom > good.top && rows(good.bottom - 1) >= from.bounds.bottom)
        --good.bottom;
    region.Intersect(NativeRegion(good));
}

// How a source pixel of many colours meets the one below it; black counts as set.
uint32_t combined(uint32_t old, uint32_t pixel, int16_t mode, uint32_t back)
{
    switch (mode) {
    case srcOr:
        return (old & 0xFF000000) | (old & pixel & 0xFFFFFF);
    case srcXor:
        return old ^ (~pixel & 0xFFFFFF);
    case srcBic:
        return old | (~pixel & 0xFFFFFF);
    case notSrcCopy:
        return pixel ^ 0xFFFFFF;
    case transparentCopy:
        return (pixel & 0xFFFFFF) == back ? old : pixel;
    default:
        return pixel;
    }
}

struct Copy {
    const PixMap& from;
    const PixMap& to;
    Scale columns, rows;
    int16_t mode;
    uint32_t back;

    void OneBit(const RECT& part, const BitChanges& changes) const
    {
        for (int32_t v = part.top; v < part.bottom; ++v)
            for (int32_t h = part.left; h < part.right; ++h) {
                const PixelChange& change = read_pixel(from, columns(h), rows(v)) ? changes.set : changes.clear;
                write_pixel(to, h, v, (read_pixel(to, h, v) & change.keep) ^ change.change);
            }
    }

    bool CopiesWords() const
    {
        return columns.Plain() && from.pixelSize == 32 && to.pixelSize == 32 && (mode == srcCopy || mode == ditherCopy);
    }

    void Words(const RECT& part) const
    {
        for (int32_t v = part.top; v < part.bottom; ++v) {
            const Ptr source = from.baseAddr + ptrdiff_t(rows(v) - from.bounds.top) * from.rowBytes;
            const Ptr target = to.baseAddr + ptrdiff_t(v - to.bounds.top) * to.rowBytes;
            std::memmove(target + 4 * ptrdiff_t(part.left - to.bounds.left),
                         source + 4 * ptrdiff_t(columns(part.left) - from.bounds.left),
                         4 * size_t(part.right - part.left));
        }
    }

    void Colours(const RECT& part) const
    {
        for (int32_t v = part.top; v < part.bottom; ++v)
            for (int32_t h = part.left; h < part.right; ++h) {
                const uint32_t pixel = map_colour(from, read_pixel(from, columns(h), rows(v)));
                const uint32_t old = map_colour(to, read_pixel(to, h, v));
                write_pixel(to, h, v, map_value(to, combined(old, pixel, mode, back)));
            }
    }
};

// A copy of the part of a map that is read, for copying within one buffer.
class Snapshot
{
public:
    Snapshot(const PixMap& map, const Rect& rect) : m_copy(map)
    {
        const int32_t top = std::clamp(rect.top, map.bounds.top, map.bounds.bottom);
        const int32_t bottom = std::clamp<int32_t>(rect.bottom, top, map.bounds.bottom);
        const Ptr start = map.baseAddr + ptrdiff_t(top - map.bounds.top) * map.rowBytes;
        m_bytes.assign(start, start + ptrdiff_t(bottom - top) * map.rowBytes);
        m_copy.baseAddr = m_bytes.data();
        m_copy.bounds.top = int16_t(top);
        m_copy.bounds.bottom = int16_t(bottom);
    }

    const PixMap& Map() const { return m_copy; }

private:
    PixMap m_copy;
    std::vector<uint8_t> m_bytes;
};

void copy_pixels(const PixMap& from, const PixMap& to, const Rect& from_rect, const Rect& to_rect, int16_t mode,
                 RgnHandle mask)
{
    const Scale columns(from_rect.left, from_rect.right, to_rect.left, to_rect.right);
    const Scale rows(from_rect.top, from_rect.bottom, to_rect.top, to_rect.bottom);
    NativeRegion region = target_region(to, to_rect, mask);
    keep_inside(region, from, columns, rows);

    GrafPort& port = current_port();
    const uint32_t back = rgb_word(port.backColor);
    const Copy copy{from, to, columns, rows, mode, back};
    const BitChanges changes =
        bit_changes(to, mode == ditherCopy ? int16_t(srcCopy) : mode, rgb_word(port.foreColor), back);
    for (const RECT& part : region.Rects()) {
        if (from.pixelSize == 1 && mode != transparentCopy)
            copy.OneBit(part, changes);
        else if (copy.CopiesWords())
            copy.Words(part);
        else
            copy.Colours(part);
    }
    if (port.portPixMap && (*port.portPixMap)->baseAddr == to.baseAddr)
        report_drawing(port, region.Bounds());
}
} // namespace

void CopyBits(const PixMap* from, const PixMap* to, const Rect* from_rect, const Rect* to_rect, int16_t mode,
              RgnHandle mask)
{
    if (!usable(from) || is_empty(native_rect(*from_rect)) || is_empty(native_rect(*to_rect)))
        return;
    GrafPort& port = current_port();
    if (port.recorder && port.portPixMap && to == *port.portPixMap) {
        port.recorder->RecordBits(port, *from, *from_rect, *to_rect, mode, mask);
        return;
    }
    if (!usable(to))
        return;
    if (from->baseAddr == to->baseAddr)
        copy_pixels(Snapshot(*from, *from_rect).Map(), *to, *from_rect, *to_rect, mode, mask);
    else
        copy_pixels(*from, *to, *from_rect, *to_rect, mode, mask);
}

namespace
{
// How much of the source a mask's pixel lets through, for each channel: 0 to 255.
uint32_t mask_weights(const PixMap& mask, uint32_t value)
{
    if (mask.pixelSize == 1)
        return value ? 0xFFFFFF : 0;
    return ~map_colour(mask, value) & 0xFFFFFF;
}

uint32_t blended(uint32_t old, uint32_t pixel, uint32_t weights)
{
    uint32_t result = weights == 0xFFFFFF ? pixel & 0xFF000000 : old & 0xFF000000;
    for (const int shift : {0, 8, 16}) {
        const uint32_t weight = weights >> shift & 0xFF;
        result |= ((old >> shift & 0xFF) * (255 - weight) + (pixel >> shift & 0xFF) * weight + 127) / 255 << shift;
    }
    return result;
}
} // namespace

void CopyMask(const PixMap* from, const PixMap* mask, const PixMap* to, const Rect* from_rect, const Rect* mask_rect,
              const Rect* to_rect)
{
    const bool empty =
        is_empty(native_rect(*from_rect)) || is_empty(native_rect(*mask_rect)) || is_empty(native_rect(*to_rect));
    if (!usable(from) || !usable(mask) || !usable(to) || empty)
        return;
    const Scale columns(from_rect->left, from_rect->right, to_rect->left, to_rect->right);
    const Scale rows(from_rect->top, from_rect->bottom, to_rect->top, to_rect->bottom);
    const Scale mask_columns(mask_rect->left, mask_rect->right, to_rect->left, to_rect->right);
    const Scale mask_rows(mask_rect->top, mask_rect->bottom, to_rect->top, to_rect->bottom);
    NativeRegion region = target_region(*to, *to_rect, nullptr);
    keep_inside(region, *from, columns, rows);
    keep_inside(region, *mask, mask_columns, mask_rows);

    for (const RECT& part : region.Rects())
        for (int32_t v = part.top; v < part.bottom; ++v)
            for (int32_t h = part.left; h < part.right; ++h) {
                const uint32_t weights = mask_weights(*mask, read_pixel(*mask, mask_columns(h), mask_rows(v)));
                if (weights == 0)
                    continue;
                const uint32_t pixel = map_colour(*from, read_pixel(*from, columns(h), rows(v)));
                const uint32_t old = map_colour(*to, read_pixel(*to, h, v));
                write_pixel(*to, h, v, map_value(*to, blended(old, pixel, weights)));
            }
    GrafPort& port = current_port();
    if (port.portPixMap && (*port.portPixMap)->baseAddr == to->baseAddr)
        report_drawing(port, region.Bounds());
}
