#include "tavolin/io/formats/tiff_rows.h"

#include <algorithm>

namespace
{

constexpr uint32_t separate_planes = 2;
constexpr uint32_t differences = 2;

} // namespace

tiff_rows::tiff_rows(tiff_file& file, const tiff_directory& picture)
    : file_(file),
      picture_(picture),
      planes_(picture.planes == separate_planes ? picture.samples : 1),
      samples_(picture.samples / planes_),
      rows_per_strip_(std::min(picture.rows_per_strip, picture.height)),
      strips_((picture.height + rows_per_strip_ - 1) / rows_per_strip_),
      open_(planes_),
      bytes_((size_t(picture.width) * samples_ * picture.bits + 7) / 8)
{
    const bool is_palette = picture.colours == tiff_colours::palette;
    const bool is_grey = picture.colours <= tiff_colours::black_is_zero;
    const int count = 1 << picture.bits;
    for (int i = 0; i < 256; i++) {
        const int level = is_palette || picture.bits == 8 ? i
                          : picture.bits == 1             ? i * 255
                          : is_grey                       ? i * 256 / count
                                                          : i * 255 / (count - 1);
        levels_[size_t(i)] = uint8_t(std::min(level, 255));
    }
}

std::unique_ptr<tiff_strip> tiff_rows::OpenStrip(size_t number)
{
    if (number >= picture_.strip_offsets.size())
        return nullptr;
    const bool knows_size = number < picture_.strip_sizes.size() && picture_.strip_sizes[number] > 0;
    const bool is_plain = picture_.compression == uint32_t(tiff_compression::none);
    const uint64_t plain_size = uint64_t(bytes_.size()) * rows_per_strip_;
    const uint64_t size = is_plain ? plain_size : knows_size ? picture_.strip_sizes[number] : UINT64_MAX;
    return open_tiff_strip(tiff_compression(picture_.compression), file_.Read(picture_.strip_offsets[number], size),
                           int(picture_.width));
}

bool tiff_rows::Next(std::span<uint8_t> samples)
{
    bool is_sound = true;
    for (size_t plane = 0; plane < planes_; plane++) {
        if (row_ % rows_per_strip_ == 0)
            open_[plane] = OpenStrip(plane * strips_ + row_ / rows_per_strip_);
        is_sound = NextPlane(plane, samples, planes_) && is_sound;
    }
    row_++;
    return is_sound;
}

bool tiff_rows::NextPlane(size_t plane, std::span<uint8_t> samples, size_t step)
{
    const bool is_sound = open_[plane] && open_[plane]->Next(bytes_);
    if (!is_sound) {
        open_[plane].reset();
        for (size_t i = plane; i < samples.size(); i += step)
            samples[i] = 0xFF;
        return false;
    }
    if (picture_.predictor == differences && picture_.compression == uint32_t(tiff_compression::lzw))
        UndoDifferences(samples_);
    if (picture_.colours == tiff_colours::white_is_zero)
        std::ranges::transform(bytes_, bytes_.begin(), [](uint8_t byte) { return uint8_t(~byte); });
    Unpack(samples.subspan(plane), step);
    return true;
}

void tiff_rows::UndoDifferences(size_t step)
{
    for (size_t i = step; i < bytes_.size(); i++)
        bytes_[i] = uint8_t(bytes_[i] + bytes_[i - step]);
}

void tiff_rows::Unpack(std::span<uint8_t> samples, size_t step) const
{
    if (picture_.bits == 8 && step == 1) {
        std::copy_n(bytes_.begin(), std::min(samples.size(), bytes_.size()), samples.begin());
        return;
    }
    const uint32_t bits = picture_.bits;
    const uint32_t mask = (1u << bits) - 1;
    size_t place = 0; // in bits
    for (size_t i = 0; i < samples.size(); i += step, place += bits) {
        const size_t byte = place / 8;
        const uint32_t two = uint32_t(bytes_[byte] << 8) | (byte + 1 < bytes_.size() ? bytes_[byte + 1] : 0);
        samples[i] = levels_[two >> (16 - bits - place % 8) & mask];
    }
}
