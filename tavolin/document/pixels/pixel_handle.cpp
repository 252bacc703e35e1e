#include "tavolin/document/pixels/pixel_handle.h"

#include "platform/toolbox/memory.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/toolbox/resources.h"
#include "riplib/rip.h"
#include "tavolin/document/memory.h"
#include "tavolin/document/pixels/colour_blending.h"
#include "tavolin/document/pixels/resampling.h"
#include "tavolin/document/rects.h"

#include <algorithm>
#include <cstring>

namespace
{

constexpr int64_t header_size = sizeof(Rect);
constexpr int64_t scratch_size = 314984;
constexpr int64_t smallest_scratch = 10000;

constexpr uint32_t background_colour = 0xFFB9B9B9;

bool make_room(int64_t bytes)
{
    return RIP_instance().GetTileManager().memory_prep(uint64_t(bytes));
}

int64_t size_of(int height, int width)
{
    return int64_t(height) * width * 4 + header_size;
}

// An image in a handle; `Unit` is a pixel or a mask value.
template <class Unit>
struct HandleImage {
    explicit HandleImage(Handle image)
        : bounds(*reinterpret_cast<Rect*>(*image)), units(reinterpret_cast<Unit*>(*image + header_size))
    {
    }

    int Height() const { return rect_height(bounds); }
    int Width() const { return rect_width(bounds); }
    Unit* Row(int v) const { return units + int64_t(v) * Width(); }
    bool Holds(const Rect& rect) const
    {
        return rect.top >= 0 && rect.left >= 0 && rect.bottom <= Height() && rect.right <= Width();
    }

    const Rect& bounds;
    Unit* units;
};
using PixelImage = HandleImage<uint32_t>;

bool has_data(Handle handle)
{
    return handle && *handle;
}

// Hands pairs of rows to `combine` (from, to, count) when both rectangles fit.
template <class Unit, class Combine>
void combine_rects(Handle from, const Rect* from_rect, Handle to, const Rect* to_rect, Combine&& combine)
{
    if (!has_data(from) || !has_data(to) || !from_rect || !to_rect)
        return;
    const HandleImage<Unit> source(from);
    const PixelImage destination(to);
    const int height = rect_height(*from_rect), width = rect_width(*from_rect);
    if (!source.Holds(*from_rect) || !destination.Holds(*to_rect) || height != rect_height(*to_rect) ||
        width != rect_width(*to_rect) || width <= 0)
        return;
    for (int v = 0; v < height; ++v)
        combine(source.Row(from_rect->top + v) + from_rect->left, destination.Row(to_rect->top + v) + to_rect->left,
                width);
}

// `weight` is a fraction of 32768; halves round up. The top byte becomes 0.
uint32_t moved_towards(uint32_t pixel, uint32_t other, int weight)
{
    const auto channel = [&](int shift) {
        const int from = pixel >> shift & 0xFF, to = other >> shift & 0xFF;
        return uint32_t(from + ((weight * (to - from) + 0x4000) >> 15)) << shift;
    };
    return channel(16) | channel(8) | channel(0);
}

int opacity_of(uint32_t pixel)
{
    return int((255 - (pixel >> 24)) * 257 >> 1);
}

struct ScratchImage {
    Handle handle = nullptr;
    int64_t capacity = scratch_size;
    bool lent = false;
};

ScratchImage& scratch_image()
{
    static ScratchImage image;
    return image;
}

bool make_scratch(ScratchImage& scratch)
{
    for (; !scratch.handle && scratch.capacity >= smallest_scratch; scratch.capacity /= 2) {
        free_memory_to_desired_level();
        if (make_room(scratch.capacity))
            scratch.handle = NewHandle(scratch.capacity);
        if (scratch.handle)
            break;
    }
    return scratch.handle != nullptr;
}

} // namespace

Handle new_pixel_handle(int height, int width)
{
    if (height < 0 || width < 0 || height > INT16_MAX || width > INT16_MAX || !make_room(size_of(height, width)))
        return nullptr;
    const Handle image = NewHandle(size_of(height, width));
    if (image)
        *reinterpret_cast<Rect*>(*image) = {0, 0, int16_t(height), int16_t(width)};
    free_memory_to_desired_level();
    return image;
}

Handle resize_pixel_handle(Handle image, int height, int width)
{
    if (!has_data(image))
        return nullptr;
    ResampleJob job;
    job.source_height = PixelImage(image).Height();
    job.source_width = PixelImage(image).Width();
    if (height == job.source_height && width == job.source_width)
        return image;
    const Handle resized = new_pixel_handle(height, width);
    if (!resized)
        return nullptr;
    job.height = height;
    job.width = width;
    int read = 0, written = 0;
    const ResampleResult result = resample_rows(
        job, [&](uint32_t* row) { std::copy_n(PixelImage(image).Row(read++), job.source_width, row); },
        [&](const uint32_t* row) {
            std::copy_n(row, width, PixelImage(resized).Row(written++));
            return true;
        });
    if (result == ResampleResult::Done)
        return resized;
    DisposeHandle(resized);
    return nullptr;
}

void pixel_handle_get_bounds(Handle image, Rect* bounds)
{
    if (has_data(image) && bounds)
        *bounds = PixelImage(image).bounds;
}

void pixel_handle_copy_rect(Handle from, const Rect* from_rect, Handle to, const Rect* to_rect)
{
    combine_rects<uint32_t>(from, from_rect, to, to_rect, [](const uint32_t* source, uint32_t* destination, int count) {
        std::copy_n(source, count, destination);
    });
}

void pixel_handle_blend_rect(Handle from, const Rect* from_rect, Handle to, const Rect* to_rect, uint16_t amount)
{
    combine_rects<uint32_t>(from, from_rect, to, to_rect,
                            [amount](const uint32_t* source, uint32_t* destination, int count) {
                                for (int i = 0; i < count; ++i)
                                    destination[i] = moved_towards(destination[i], source[i], amount >> 1);
                            });
}

void pixel_handle_composite_rect(Handle from, const Rect* from_rect, Handle to, const Rect* to_rect)
{
    combine_rects<uint32_t>(from, from_rect, to, to_rect, [](const uint32_t* source, uint32_t* destination, int count) {
        for (int i = 0; i < count; ++i) {
            const uint32_t transparency = source[i] >> 24;
            if (transparency == 0)
                destination[i] = source[i];
            else if (transparency != 0xFF)
                destination[i] = moved_towards(destination[i], source[i], opacity_of(source[i]));
        }
    });
}

void pixel_handle_composite_rect_amount(Handle from, const Rect* from_rect, Handle to, const Rect* to_rect,
                                        uint16_t amount)
{
    combine_rects<uint32_t>(
        from, from_rect, to, to_rect, [amount](const uint32_t* source, uint32_t* destination, int count) {
            for (int i = 0; i < count; ++i)
                if (source[i] >> 24 != 0xFF)
                    destination[i] = moved_towards(destination[i], source[i], amount * opacity_of(source[i]) >> 16);
        });
}

void pixel_handle_shade_by_mask(Handle mask, const Rect* mask_rect, Handle to, const Rect* to_rect, uint16_t amount)
{
    combine_rects<uint8_t>(mask, mask_rect, to, to_rect,
                           [amount](const uint8_t* values, uint32_t* destination, int count) {
                               for (int i = 0; i < count; ++i) {
                                   if (values[i] == 0xFF)
                                       continue;
                                   const int light = 0x7FFF - amount * ((0xFFFF - values[i] * 257) >> 1) / 65536;
                                   const auto channel = [&](int shift) {
                                       return ((destination[i] >> shift & 0xFF) * light + 0x4000) >> 15 << shift;
                                   };
                                   destination[i] = channel(16) | channel(8) | channel(0);
                               }
                           });
}

void pixel_handle_fill_rect(Handle image, const Rect* rect, uint32_t value)
{
    if (!has_data(image) || !rect || is_empty_rect(*rect) || !PixelImage(image).Holds(*rect))
        return;
    for (int v = rect->top; v < rect->bottom; ++v)
        std::fill_n(PixelImage(image).Row(v) + rect->left, rect_width(*rect), value);
}

void pixel_handle_tint_rect(Handle image, const Rect* rect, uint32_t colour, uint16_t amount)
{
    if (!has_data(image) || !rect || is_empty_rect(*rect) || !PixelImage(image).Holds(*rect))
        return;
    const auto tinted = [colour, amount](uint32_t pixel, int shift) {
        const int from = pixel >> shift & 0xFF, to = colour >> shift & 0xFF;
        return uint32_t(from + (amount * (to - from) >> 16)) << shift;
    };
    for (int v = rect->top; v < rect->bottom; ++v) {
        uint32_t* row = PixelImage(image).Row(v);
        for (int h = rect->left; h < rect->right; ++h)
            row[h] = (row[h] & 0xFF000000) | tinted(row[h], 16) | tinted(row[h], 8) | tinted(row[h], 0);
    }
}

namespace
{

// The pixels stay where they are.
PixMap map_of(Handle image)
{
    const PixelImage pixels(image);
    return {reinterpret_cast<Ptr>(pixels.units),
            pixels.Width() * 4,
            {0, 0, int16_t(pixels.Height()), int16_t(pixels.Width())},
            16,
            32,
            3,
            8,
            nullptr};
}

const PixMap* current_port_map()
{
    GrafPort* port = nullptr;
    GetPort(&port);
    return port && port->portPixMap ? *port->portPixMap : nullptr;
}

} // namespace

void pixel_handle_draw(Handle image, const Rect* to)
{
    const PixMap* port = current_port_map();
    if (!has_data(image) || !port)
        return;
    const PixMap pixels = map_of(image);
    CopyBits(&pixels, port, &pixels.bounds, to, ditherCopy, nullptr);
}

void draw_pixmap_handle_masked(PixMap** image, const Rect* to, Handle mask, bool dispose_mask)
{
    const PixMap* port = current_port_map();
    if (image && port && has_data(mask)) {
        const PixMap mask_pixels = map_of(mask);
        CopyMask(*image, &mask_pixels, port, &(*image)->bounds, &(*image)->bounds, to);
    } else if (image && port)
        CopyBits(*image, port, &(*image)->bounds, to, srcCopy, nullptr);
    if (dispose_mask)
        DisposeHandle(mask);
}

Handle get_scratch_pixel_handle(int height, int width)
{
    ScratchImage& scratch = scratch_image();
    const int64_t size = size_of(height, width);
    if (scratch.lent || height < 0 || width < 0 || size > scratch.capacity || !make_scratch(scratch) ||
        size > scratch.capacity)
        return nullptr;
    *reinterpret_cast<Rect*>(*scratch.handle) = {0, 0, int16_t(height), int16_t(width)};
    scratch.lent = true;
    return scratch.handle;
}

void release_scratch_pixel_handle()
{
    scratch_image().lent = false;
}

Handle duplicate_handle_prepared(Handle original)
{
    if (!has_data(original))
        return nullptr;
    const int64_t size = GetHandleSize(original);
    const Handle copy = make_room(size) ? NewHandle(size) : nullptr;
    if (copy)
        std::memcpy(*copy, *original, size_t(size));
    return copy;
}

bool load_purged_resource(Handle resource)
{
    if (!resource)
        return false;
    if (!*resource && make_room(GetResourceSizeOnDisk(resource)))
        MacLoadResource(resource);
    return *resource != nullptr;
}

uint32_t get_palette_background_color()
{
    return background_colour;
}
