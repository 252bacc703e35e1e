#include "tavolin/base/pictures/native_picture.h"

#include "nxcore/strings/letter_case.h"
#include "nxcore/strings/wide_string.h"
#include "platform/drawing/graphics.h"

#include <algorithm>
#include <cstring>
#include <filesystem>

namespace
{

std::unique_ptr<NativePicture> picture_of(std::unique_ptr<NativeBitmap> bitmap)
{
    return bitmap ? std::make_unique<NativePicture>(std::move(*bitmap)) : std::make_unique<NativePicture>();
}

ColourChange added_colour(uint32_t colour)
{
    const auto channel = [=](int shift) { return float(colour >> shift & 0xFF) / 255; };
    return {channel(16), channel(8), channel(0)};
}

struct Halo {
    float softness; // it is drawn that small first
    float growth;
    uint32_t colour;
};

std::unique_ptr<NativePicture> with_halo(const NativeBitmap& picture, const Halo& halo)
{
    const float width = float(picture.Width()), height = float(picture.Height());
    const FRect small{(width - width * halo.softness) / 2, (height - height * halo.softness) / 2, width * halo.softness,
                      height * halo.softness};
    NativeBitmap result(int(width * halo.growth), int(height * halo.growth));
    if (picture.Empty() || result.Empty())
        return std::make_unique<NativePicture>();
    NativeBitmap soft(picture.Width(), picture.Height());
    Graphics(soft).DrawBitmap(*recoloured_bitmap(picture, added_colour(halo.colour)), small, {0, 0, width, height});
    Graphics(result).DrawBitmap(soft, {0, 0, float(result.Width()), float(result.Height())}, small);
    return std::make_unique<NativePicture>(std::move(result));
}

std::vector<std::wstring> files_in(const std::filesystem::path& folder)
{
    std::vector<std::wstring> paths;
    std::error_code error;
    for (const auto& entry : std::filesystem::directory_iterator(folder, error))
        if (!entry.is_directory(error))
            paths.push_back(utf8_to_w(entry.path().string()));
    std::ranges::sort(paths, sorts_before);
    return paths;
}

} // namespace

int NativePicture::SelectVariantForSize(int size, bool horizontal)
{
    const auto fits = [=](const Variant& variant) {
        return horizontal ? variant.width >= size : variant.height > size;
    };
    const auto chosen = std::ranges::find_if(m_variants, fits);
    if (chosen != m_variants.end() && chosen->width != Width())
        if (std::unique_ptr<NativeBitmap> bitmap = load_bitmap(chosen->path))
            NativeBitmap::operator=(std::move(*bitmap));
    return horizontal ? Width() : Height();
}

std::unique_ptr<NativePicture> NativePicture::WithOrangeHalo() const
{
    return with_halo(*this, {0.2F, 1.08F, 0xD06505});
}

std::unique_ptr<NativePicture> NativePicture::WithBlueHalo() const
{
    return with_halo(*this, {0.15F, 1.1F, 0x1056EF});
}

std::unique_ptr<NativePicture> NativePicture::WithOpacity(float factor) const
{
    ColourChange change;
    change.alpha_factor = factor;
    return picture_of(recoloured_bitmap(*this, change));
}

std::unique_ptr<NativePicture> NativePicture::Tinted(uint32_t colour) const
{
    return picture_of(recoloured_bitmap(*this, added_colour(colour)));
}

std::unique_ptr<NativePicture> NativePicture::CroppedCentred(int width, int height) const
{
    if (width < 1 || height < 1 || width > Width() || height > Height())
        return nullptr;
    NativeBitmap part(width, height);
    const int left = (Width() - width) / 2, top = (Height() - height) / 2;
    for (int y = 0; y < height; ++y)
        std::copy_n(Row(top + y) + left, width, part.Row(y));
    return std::make_unique<NativePicture>(std::move(part));
}

void NativePicture::DrawCentred(const NativePicture* other, float scale, float opacity)
{
    if (!other || other->Empty() || Empty())
        return;
    const float width = float(Width()) * scale;
    const float height = width * float(other->Height()) / float(other->Width());
    Graphics(*this).DrawBitmap(*other, {(float(Width()) - width) / 2, (float(Height()) - height) / 2, width, height},
                               {0, 0, float(other->Width()), float(other->Height())}, opacity);
}

std::unique_ptr<NativePicture> load_native_picture(const std::wstring& path, int size, bool horizontal)
{
    std::error_code error;
    if (!std::filesystem::is_directory(w_to_utf8(path), error)) {
        std::unique_ptr<NativeBitmap> bitmap = load_bitmap(path);
        return bitmap ? std::make_unique<NativePicture>(std::move(*bitmap)) : nullptr;
    }
    auto picture = std::make_unique<NativePicture>();
    int widest = 0;
    for (const std::wstring& file : files_in(w_to_utf8(path)))
        if (const std::unique_ptr<NativeBitmap> bitmap = load_bitmap(file)) {
            picture->m_variants.push_back({bitmap->Width(), bitmap->Height(), file});
            widest = std::max(widest, bitmap->Width());
        }
    std::ranges::stable_sort(picture->m_variants, {}, &NativePicture::Variant::width);
    picture->SelectVariantForSize(size > 0 ? size : widest, horizontal);
    return picture->Empty() ? nullptr : std::move(picture);
}

std::unique_ptr<NativePicture> picture_from_bytes(std::span<const uint8_t> bytes, int width, int height)
{
    std::unique_ptr<NativeBitmap> bitmap;
    if (width < 1 || height < 1) {
        bitmap = decode_bitmap(bytes);
    } else if (uint64_t(width) * uint64_t(height) * sizeof(uint32_t) <= bytes.size()) {
        std::vector<uint32_t> pixels(size_t(width) * size_t(height));
        std::memcpy(pixels.data(), bytes.data(), pixels.size() * sizeof(uint32_t));
        bitmap = bitmap_from_straight(width, height, pixels.data(), width);
    }
    return bitmap ? std::make_unique<NativePicture>(std::move(*bitmap)) : nullptr;
}
