#include "tavolin/io/formats/tiff_rows.h"

#include <algorithm>

namespace
{

constexpr uint32_t separate_planes = 2;
constexpr uint32_t differences = 2;

} // namespace

TiffRows::TiffRows(TiffFile& file, const TiffDirectory& picture)
    : m_file(file),
      m_picture(picture),
      m_planes(picture.planes == separate_planes ? picture.samples : 1),
      m_samples(picture.samples / m_planes),
      m_rows_per_strip(std::min(picture.rows_per_strip, picture.height)),
      m_strips((picture.height + m_rows_per_strip - 1) / m_rows_per_strip),
      m_open(m_planes),
      m_bytes((size_t(picture.width) * m_samples * picture.bits + 7) / 8)
{
    const bool is_palette = picture.colours == TiffColours::palette;
    const bool is_grey = picture.colours <= TiffColours::black_is_zero;
    const int count = 1 << picture.bits;
    for (int i = 0; i < 256; i++) {
        const int level = is_palette || picture.bits == 8 ? i
                          : picture.bits == 1             ? i * 255
                          : is_grey                       ? i * 256 / count
                                                          : i * 255 / (count - 1);
        m_levels[size_t(i)] = uint8_t(std::min(level, 255));
    }
}

std::unique_ptr<TiffStrip> TiffRows::OpenStrip(size_t number)
{
    if (number >= m_picture.strip_offsets.size())
        return nullptr;
    const bool knows_size = number < m_picture.strip_sizes.size() && m_picture.strip_sizes[number] > 0;
    const bool is_plain = m_picture.compression == uint32_t(TiffCompression::none);
    const uint64_t plain_size = uint64_t(m_bytes.size()) * m_rows_per_strip;
    const uint64_t size = is_plain ? plain_size : knows_size ? m_picture.strip_sizes[number] : UINT64_MAX;
    return open_tiff_strip(TiffCompression(m_picture.compression), m_file.Read(m_picture.strip_offsets[number], size),
                           int(m_picture.width));
}

bool TiffRows::Next(std::span<uint8_t> samples)
{
    bool is_sound = true;
    for (size_t plane = 0; plane < m_planes; plane++) {
        if (m_row % m_rows_per_strip == 0)
            m_open[plane] = OpenStrip(plane * m_strips + m_row / m_rows_per_strip);
        is_sound = NextPlane(plane, samples, m_planes) && is_sound;
    }
    m_row++;
    return is_sound;
}

bool TiffRows::NextPlane(size_t plane, std::span<uint8_t> samples, size_t step)
{
    const bool is_sound = m_open[plane] && m_open[plane]->Next(m_bytes);
    if (!is_sound) {
        m_open[plane].reset();
        for (size_t i = plane; i < samples.size(); i += step)
            samples[i] = 0xFF;
        return false;
    }
    if (m_picture.predictor == differences && m_picture.compression == uint32_t(TiffCompression::lzw))
        UndoDifferences(m_samples);
    if (m_picture.colours == TiffColours::white_is_zero)
        std::ranges::transform(m_bytes, m_bytes.begin(), [](uint8_t byte) { return uint8_t(~byte); });
    Unpack(samples.subspan(plane), step);
    return true;
}

void TiffRows::UndoDifferences(size_t step)
{
    for (size_t i = step; i < m_bytes.size(); i++)
        m_bytes[i] = uint8_t(m_bytes[i] + m_bytes[i - step]);
}

void TiffRows::Unpack(std::span<uint8_t> samples, size_t step) const
{
    if (m_picture.bits == 8 && step == 1) {
        std::copy_n(m_bytes.begin(), std::min(samples.size(), m_bytes.size()), samples.begin());
        return;
    }
    const uint32_t bits = m_picture.bits;
    const uint32_t mask = (1u << bits) - 1;
    size_t place = 0; // in bits
    for (size_t i = 0; i < samples.size(); i += step, place += bits) {
        const size_t byte = place / 8;
        const uint32_t two = uint32_t(m_bytes[byte] << 8) | (byte + 1 < m_bytes.size() ? m_bytes[byte + 1] : 0);
        samples[i] = m_levels[two >> (16 - bits - place % 8) & mask];
    }
}
