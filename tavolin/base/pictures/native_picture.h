#pragma once

#include "platform/drawing/bitmap.h"

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

// A picture that the interface shows. One that comes from a folder is there in several sizes and shows one of them.
class NativePicture : public NativeBitmap
{
public:
    NativePicture() = default;
    explicit NativePicture(NativeBitmap bitmap) : NativeBitmap(std::move(bitmap)) {}

    // The smallest one that is wide enough, or else the first that is higher than `size`; without one the picture
    // stays. Returns the width or height that it has now.
    int SelectVariantForSize(int size, bool horizontal);

    // Others made of this one; of an empty picture they are empty.
    std::unique_ptr<NativePicture> WithOrangeHalo() const; // soft and larger: under the pointer
    std::unique_ptr<NativePicture> WithBlueHalo() const;   // chosen
    std::unique_ptr<NativePicture> WithOpacity(float factor) const;
    std::unique_ptr<NativePicture> Tinted(uint32_t colour) const;               // 0xRRGGBB, added to each pixel
    std::unique_ptr<NativePicture> CroppedCentred(int width, int height) const; // null: it is smaller than that

    // Over the middle of this one, as wide as `scale` of it.
    void DrawCentred(const NativePicture* other, float scale, float opacity);

private:
    friend std::unique_ptr<NativePicture> load_native_picture(const std::wstring& path, int size, bool horizontal);

    struct Variant {
        int width = 0, height = 0;
        std::wstring path;
    };
    std::vector<Variant> m_variants; // by width
};

// From a file, or from a folder with the same picture in several sizes; 0 takes the largest. Null: unreadable.
std::unique_ptr<NativePicture> load_native_picture(const std::wstring& path, int size = 0, bool horizontal = true);

// An image file in memory, or with a size rows of straight 0xAARRGGBB. Null: unreadable, or too short for the size.
std::unique_ptr<NativePicture> picture_from_bytes(std::span<const uint8_t> bytes, int width = 0, int height = 0);
