#include "platform/toolbox/port_painter.h"
#include "platform/toolbox/regions.h"

#include <algorithm>

RECT native_rect(const Rect& rect)
{
    return {rect.left, rect.top, rect.right, rect.bottom};
}

Rect toolbox_rect(const RECT& rect)
{
    const auto cut = [](int32_t value) { return int16_t(std::clamp(value, -32768, 32767)); };
    return {cut(rect.top), cut(rect.left), cut(rect.bottom), cut(rect.right)};
}

NativeRegion port_clip(const GrafPort& port)
{
    if (!port.portPixMap || !(*port.portPixMap)->baseAddr)
        return {};
    NativeRegion clip(intersection(native_rect((*port.portPixMap)->bounds), native_rect(port.portRect)));
    for (const RgnHandle region : {port.visRgn, port.clipRgn})
        if (region)
            clip.Intersect(*(*region)->pixels);
    return clip;
}

void report_drawing(GrafPort& port, const RECT& changed)
{
    if (port.drawn && !is_empty(changed)) {
        const Rect rect = toolbox_rect(changed);
        port.drawn(&port, &rect);
    }
}

uint32_t rgb_word(const RGBColor& colour)
{
    return uint32_t(colour.red >> 8) << 16 | uint32_t(colour.green >> 8) << 8 | uint32_t(colour.blue >> 8);
}

RGBColor rgb_colour(uint32_t word)
{
    return {uint16_t((word >> 16 & 0xFF) * 257), uint16_t((word >> 8 & 0xFF) * 257), uint16_t((word & 0xFF) * 257)};
}

namespace
{
uint32_t grey_of(uint32_t colour)
{
    return ((colour >> 16 & 0xFF) * 77 + (colour >> 8 & 0xFF) * 151 + (colour & 0xFF) * 28) >> 8;
}

int distance(uint32_t a, uint32_t b)
{
    int sum = 0;
    for (const int shift : {0, 8, 16}) {
        const int difference = int(a >> shift & 0xFF) - int(b >> shift & 0xFF);
        sum += difference * difference;
    }
    return sum;
}

uint32_t nearest_entry(const ColorTable& table, uint32_t colour)
{
    int best = 0;
    for (int i = 1; i <= table.size; ++i)
        if (distance(rgb_word(table.table[i].rgb), colour) < distance(rgb_word(table.table[best].rgb), colour))
            best = i;
    return uint32_t(best);
}

uint32_t colour_bits(const PixMap& map)
{
    return map.pixelSize == 32 ? 0xFFFFFF : map.pixelSize == 8 ? 0xFF : 1;
}
} // namespace

uint32_t map_value(const PixMap& map, uint32_t colour)
{
    if (map.pixelSize == 32)
        return colour;
    if (map.pixelSize == 1)
        return grey_of(colour) < 128;
    return map.pmTable ? nearest_entry(**map.pmTable, colour & 0xFFFFFF) : grey_of(colour);
}

uint32_t map_colour(const PixMap& map, uint32_t value)
{
    if (map.pixelSize == 32)
        return value;
    if (map.pixelSize == 1)
        return value ? 0 : 0xFFFFFF;
    if (!map.pmTable)
        return value * 0x010101;
    const ColorTable& table = **map.pmTable;
    return int(value) <= table.size ? rgb_word(table.table[value].rgb) : 0;
}

uint32_t read_pixel(const PixMap& map, int32_t h, int32_t v)
{
    const uint8_t* row = map.baseAddr + ptrdiff_t(v - map.bounds.top) * map.rowBytes;
    const int32_t x = h - map.bounds.left;
    if (map.pixelSize == 32)
        return reinterpret_cast<const uint32_t*>(row)[x];
    return map.pixelSize == 8 ? row[x] : row[x >> 3] >> (7 - (x & 7)) & 1;
}

void write_pixel(const PixMap& map, int32_t h, int32_t v, uint32_t value)
{
    uint8_t* row = map.baseAddr + ptrdiff_t(v - map.bounds.top) * map.rowBytes;
    const int32_t x = h - map.bounds.left;
    if (map.pixelSize == 32)
        reinterpret_cast<uint32_t*>(row)[x] = value;
    else if (map.pixelSize == 8)
        row[x] = uint8_t(value);
    else
        row[x >> 3] = uint8_t((row[x >> 3] & ~(0x80 >> (x & 7))) | (value & 1) << (7 - (x & 7)));
}

BitChanges bit_changes(const PixMap& map, int16_t mode, uint32_t fore, uint32_t back)
{
    const uint32_t bits = colour_bits(map);
    const PixelChange nothing;
    const PixelChange invert{~0u, bits};
    const PixelChange to_fore{~bits, map_value(map, fore) & bits}, to_back{~bits, map_value(map, back) & bits};
    BitChanges changes;
    switch (mode & 3) {
    case 0:
        changes = {to_back, to_fore};
        break;
    case 1:
        changes = {nothing, to_fore};
        break;
    case 2:
        changes = {nothing, invert};
        break;
    default:
        changes = {nothing, to_back};
    }
    if (mode & 4)
        std::swap(changes.clear, changes.set);
    return changes;
}

namespace
{
template <class Pixel>
void fill_run(Pixel* to, int32_t count, int32_t h, uint8_t bits, const BitChanges& changes)
{
    if (bits == 0 || bits == 0xFF) {
        const PixelChange change = bits ? changes.set : changes.clear;
        for (int32_t i = 0; i < count; ++i)
            to[i] = Pixel((to[i] & change.keep) ^ change.change);
        return;
    }
    for (int32_t i = 0; i < count; ++i) {
        const PixelChange& change = bits >> (7 - ((h + i) & 7)) & 1 ? changes.set : changes.clear;
        to[i] = Pixel((to[i] & change.keep) ^ change.change);
    }
}

void fill_rect(const PixMap& map, const RECT& rect, const Pattern& pattern, const BitChanges& changes)
{
    const int32_t count = rect.right - rect.left, x = rect.left - map.bounds.left;
    for (int32_t v = rect.top; v < rect.bottom; ++v) {
        uint8_t* row = map.baseAddr + ptrdiff_t(v - map.bounds.top) * map.rowBytes;
        const uint8_t bits = pattern.rows[v & 7];
        if (map.pixelSize == 32) {
            fill_run(reinterpret_cast<uint32_t*>(row) + x, count, rect.left, bits, changes);
        } else if (map.pixelSize == 8) {
            fill_run(row + x, count, rect.left, bits, changes);
        } else {
            for (int32_t h = rect.left; h < rect.right; ++h) {
                const PixelChange& change = bits >> (7 - (h & 7)) & 1 ? changes.set : changes.clear;
                write_pixel(map, h, v, (read_pixel(map, h, v) & change.keep) ^ change.change);
            }
        }
    }
}

// What most ports let through; nothing when it is more than a rectangle.
std::optional<RECT> plain_clip(const GrafPort& port)
{
    if (!port.portPixMap || !(*port.portPixMap)->baseAddr)
        return RECT{};
    RECT clip = intersection(native_rect((*port.portPixMap)->bounds), native_rect(port.portRect));
    for (const RgnHandle region : {port.visRgn, port.clipRgn}) {
        const std::span<const RECT> rects = region ? (*region)->pixels->Rects() : std::span(&clip, 1);
        if (rects.size() > 1)
            return std::nullopt;
        clip = rects.empty() ? RECT{} : intersection(clip, rects[0]);
    }
    return clip;
}

void fill_within(GrafPort& port, std::span<const RECT> clip, std::span<const RECT> apart, int16_t mode,
                 const Pattern& pattern)
{
    std::optional<BitChanges> changes;
    RECT drawn = {};
    for (const RECT& limit : clip)
        for (const RECT& rect : apart) {
            const RECT part = intersection(limit, rect);
            if (is_empty(part))
                continue;
            const PixMap& map = **port.portPixMap;
            if (!changes)
                changes = bit_changes(map, mode, rgb_word(port.foreColor), rgb_word(port.backColor));
            fill_rect(map, part, pattern, *changes);
            drawn = bounding_box(drawn, part);
        }
    report_drawing(port, drawn);
}
} // namespace

void fill_region(GrafPort& port, const NativeRegion& shape, int16_t mode, const Pattern& pattern)
{
    if (const std::optional<RECT> clip = plain_clip(port))
        return fill_within(port, {&*clip, 1}, shape.Rects(), mode, pattern);
    NativeRegion part = port_clip(port);
    part.Intersect(shape);
    const RECT all = part.Bounds();
    fill_within(port, {&all, 1}, part.Rects(), mode, pattern);
}

void fill_rects(GrafPort& port, std::span<const RECT> apart, int16_t mode, const Pattern& pattern)
{
    if (const std::optional<RECT> clip = plain_clip(port))
        fill_within(port, {&*clip, 1}, apart, mode, pattern);
    else
        fill_within(port, port_clip(port).Rects(), apart, mode, pattern);
}
