#include "tavolin/io/formats/tiff_directory.h"

#include <algorithm>
#include <cstring>
#include <istream>
#include <utility>

namespace
{

enum Tag : uint32_t {
    new_subfile_type = 254,
    subfile_type = 255,
    image_width = 256,
    image_length = 257,
    bits_per_sample = 258,
    compression = 259,
    photometric = 262,
    strip_offsets = 273,
    orientation = 274,
    samples_per_pixel = 277,
    rows_per_strip = 278,
    strip_byte_counts = 279,
    x_resolution = 282,
    planar_configuration = 284,
    resolution_unit = 296,
    predictor = 317,
    color_map = 320,
    tile_width = 322,
    extra_samples = 338,
    icc_profile = 34675,
    layers_of_others = 37724,
};

constexpr uint32_t reduced_size = 1, is_mask = 4; // of the new subfile type
constexpr uint32_t rational = 5;
constexpr uint32_t centimetres = 3;
constexpr uint32_t alpha_of_multiplied = 1; // what the first extra sample is

int size_of_type(uint32_t type)
{
    constexpr int sizes[] = {0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8};
    return type < std::size(sizes) ? sizes[type] : 0;
}

} // namespace

TiffFile::TiffFile(std::istream& stream) : m_stream(stream)
{
    stream.seekg(0, std::ios::end);
    m_size = uint64_t(std::max<std::streamoff>(stream.tellg(), 0));
}

std::vector<uint8_t> TiffFile::Read(uint64_t place, uint64_t count)
{
    if (place >= m_size)
        return {};
    std::vector<uint8_t> bytes(std::min(count, m_size - place));
    m_stream.clear();
    m_stream.seekg(std::streamoff(place));
    m_stream.read(reinterpret_cast<char*>(bytes.data()), std::streamsize(bytes.size()));
    bytes.resize(size_t(m_stream.gcount()));
    return bytes;
}

uint32_t TiffFile::Number(const uint8_t* bytes, int count) const
{
    uint32_t number = 0;
    for (int i = 0; i < count; i++)
        number = number << 8 | bytes[m_big_endian ? i : count - 1 - i];
    return number;
}

std::vector<uint32_t> TiffFile::Values(const Entry& entry)
{
    const int size = size_of_type(entry.type);
    if (size == 0 || size > 4)
        return {};
    const uint64_t bytes = uint64_t(entry.count) * uint64_t(size);
    const std::vector<uint8_t> stored =
        bytes <= 4 ? std::vector<uint8_t>(entry.value, entry.value + bytes) : Read(Number(entry.value, 4), bytes);
    std::vector<uint32_t> values(stored.size() / size_t(size));
    for (size_t i = 0; i < values.size(); i++)
        values[i] = Number(&stored[i * size_t(size)], size);
    return values;
}

void TiffFile::Take(const Entry& entry, TiffDirectory& picture)
{
    if (entry.tag == x_resolution) {
        const std::vector<uint8_t> ratio = Read(Number(entry.value, 4), 8);
        if (entry.type == rational && ratio.size() == 8)
            if (const uint32_t divisor = Number(&ratio[4], 4))
                picture.resolution = float(double(Number(ratio.data(), 4)) / divisor);
        return;
    }
    if (entry.tag == icc_profile) {
        picture.profile = Read(Number(entry.value, 4), entry.count);
        return;
    }
    if (entry.tag == layers_of_others) {
        picture.has_layers = true;
        return;
    }
    std::vector<uint32_t> values = Values(entry);
    if (values.empty())
        return;
    switch (entry.tag) {
    case image_width:
        picture.width = values[0];
        break;
    case image_length:
        picture.height = values[0];
        break;
    case bits_per_sample:
        picture.bits = values[0];
        break;
    case compression:
        picture.compression = values[0];
        break;
    case photometric:
        picture.colours = TiffColours(std::min(values[0], 0xFFFFu));
        break;
    case strip_offsets:
        picture.strip_offsets = std::move(values);
        break;
    case samples_per_pixel:
        picture.samples = values[0];
        break;
    case rows_per_strip:
        picture.rows_per_strip = values[0];
        break;
    case strip_byte_counts:
        picture.strip_sizes = std::move(values);
        break;
    case planar_configuration:
        picture.planes = values[0];
        break;
    case resolution_unit:
        picture.in_centimetres = values[0] == centimetres;
        break;
    case predictor:
        picture.predictor = values[0];
        break;
    case orientation:
        picture.orientation = values[0] <= 8 ? int(values[0]) : 1;
        break;
    case extra_samples:
        picture.multiplied_by_alpha = values[0] == alpha_of_multiplied;
        break;
    case tile_width:
        picture.is_in_tiles = true;
        break;
    case color_map:
        picture.colour_map = std::move(values);
        break;
    }
}

bool TiffFile::ReadHeader()
{
    constexpr uint16_t version = 42;
    constexpr size_t header_size = 8;
    const std::vector<uint8_t> header = Read(0, header_size);
    if (header.size() < header_size || (std::memcmp(header.data(), "II", 2) && std::memcmp(header.data(), "MM", 2)))
        return false;
    m_big_endian = header[0] == 'M';
    m_next_directory = Number(&header[4], 4);
    return Number(&header[2], 2) == version;
}

std::optional<TiffDirectory> TiffFile::FindPicture(TiffProblem& problem, bool whole)
{
    constexpr size_t entry_size = 12;
    problem = TiffProblem::not_tiff;
    if (m_seen.empty() && !ReadHeader())
        return {};
    problem = TiffProblem::no_picture;
    while (m_next_directory != 0 && m_seen.insert(m_next_directory).second) {
        const uint32_t place = std::exchange(m_next_directory, 0);
        const std::vector<uint8_t> count = Read(place, 2);
        if (count.size() < 2)
            return {};
        const size_t entries_size = Number(count.data(), 2) * entry_size;
        const std::vector<uint8_t> bytes = Read(uint64_t(place) + 2, entries_size + 4);
        if (bytes.size() == entries_size + 4)
            m_next_directory = Number(&bytes[entries_size], 4);
        TiffDirectory picture;
        bool is_picture = true;
        for (size_t at = 0; at + entry_size <= std::min(bytes.size(), entries_size); at += entry_size) {
            Entry next = {Number(&bytes[at], 2), Number(&bytes[at + 2], 2), Number(&bytes[at + 4], 4), {}};
            std::copy_n(&bytes[at + 8], 4, next.value);
            const std::vector<uint32_t> values = next.tag <= image_length ? Values(next) : std::vector<uint32_t>();
            if (next.tag == new_subfile_type && !values.empty())
                is_picture = is_picture && !(values[0] & (reduced_size | is_mask));
            else if (next.tag == subfile_type && !values.empty())
                is_picture = is_picture && values[0] == 1;
            else if (whole || next.tag <= image_length)
                Take(next, picture);
        }
        if (is_picture)
            return picture;
    }
    return {};
}
