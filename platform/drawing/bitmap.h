#pragma once

#include "platform/screen/surface.h"
#include "platform/windows/handles.h"

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

// A picture of 32-bit premultiplied pixels: native bitmaps, icons, decoded image files.
class NativeBitmap
{
public:
    NativeBitmap() = default;
    NativeBitmap(int32_t width, int32_t height); // all 0

    int32_t Width() const { return m_width; }
    int32_t Height() const { return m_height; }
    bool Empty() const { return m_pixels.empty(); }
    Surface Pixels() { return {m_width, m_height, m_width, m_pixels.data()}; }
    uint32_t* Row(int32_t y) { return m_pixels.data() + ptrdiff_t(y) * m_width; }
    const uint32_t* Row(int32_t y) const { return m_pixels.data() + ptrdiff_t(y) * m_width; }

private:
    int32_t m_width = 0;
    int32_t m_height = 0;
    std::vector<uint32_t> m_pixels;
};

class NativeIcon : public NativeBitmap
{
public:
    explicit NativeIcon(NativeBitmap picture) : NativeBitmap(std::move(picture)) {}
};

// PNG, JPEG or BMP, told apart by their bytes. Null when unreadable.
std::unique_ptr<NativeBitmap> decode_bitmap(std::span<const uint8_t> bytes);
std::unique_ptr<NativeBitmap> load_bitmap(const std::wstring& path);
std::vector<uint8_t> encode_png(const NativeBitmap& bitmap);
bool save_png(const NativeBitmap& bitmap, const std::wstring& path);

// A device-independent bitmap as clipboards hold it: a header of 40 bytes, then the rows. Written with 24 bits.
std::unique_ptr<NativeBitmap> decode_dib(std::span<const uint8_t> bytes);
std::vector<uint8_t> encode_dib(const NativeBitmap& bitmap);

// Rows of straight 0xAARRGGBB, `stride` pixels apart.
std::unique_ptr<NativeBitmap> bitmap_from_straight(int32_t width, int32_t height, const uint32_t* pixels,
                                                   ptrdiff_t stride);
void read_straight(const NativeBitmap& bitmap, uint32_t* pixels, ptrdiff_t stride);

std::unique_ptr<NativeBitmap> scaled_bitmap(const NativeBitmap& bitmap, int32_t width, int32_t height); // bicubic

// Each straight channel, 0 to 1, gets its addition; alpha its factor; then `gamma` applies when it is above 0.
struct ColourChange {
    float red_added = 0, green_added = 0, blue_added = 0;
    float alpha_factor = 1;
    float gamma = 0;
};
std::unique_ptr<NativeBitmap> recoloured_bitmap(const NativeBitmap& bitmap, const ColourChange& change);
