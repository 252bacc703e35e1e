#include "tavolin/io/psd/rows.h"

#include "platform/toolbox/big_endian.h"
#include "platform/toolbox/memory.h"

#include <algorithm>

namespace
{

constexpr uint16_t stored = 0, packed = 1;

std::vector<uint16_t> read_lengths(PsdInput& file, int64_t height)
{
    const std::vector<uint8_t> table = file.ReadBlock(height * 2);
    std::vector<uint16_t> lengths;
    for (size_t i = 0; i < table.size(); i += 2)
        lengths.push_back(read_big16(&table[i]));
    return lengths;
}

} // namespace

PsdRows::PsdRows(PsdInput& file, int64_t position, int64_t width, std::vector<uint16_t> lengths)
    : m_file(&file), m_position(position), m_width(width)
{
    if (lengths.empty())
        return;
    m_starts.reserve(lengths.size() + 1);
    for (const uint16_t length : lengths) {
        m_starts.push_back(position);
        position += length;
    }
    m_starts.push_back(position);
}

int64_t PsdRows::StartOf(int64_t row) const
{
    return m_starts.empty() ? m_position + row * m_width : m_starts[size_t(row)];
}

std::span<const uint8_t> PsdRows::Bytes(int64_t position, size_t count)
{
    constexpr int64_t piece = 0x10000;
    if (position < m_ahead_from || position + int64_t(count) > m_ahead_from + int64_t(m_ahead.size())) {
        const int64_t present = std::max<int64_t>(m_file->size() - position, 0);
        m_file->Seek(position);
        m_ahead = m_file->ReadBlock(std::max<int64_t>(int64_t(count), std::min(piece, present)));
        m_ahead_from = position;
    }
    return std::span(m_ahead).subspan(size_t(position - m_ahead_from), count);
}

void PsdRows::Read(int64_t row, std::span<uint8_t> values)
{
    constexpr int64_t longest = 4; // times the row: no packing makes it longer
    const int64_t start = StartOf(row), length = StartOf(row + 1) - start;
    if (length > longest * m_width)
        throw PsdProblem();
    const std::span<const uint8_t> bytes = Bytes(start, size_t(length));
    if (m_starts.empty()) {
        std::ranges::copy(bytes, values.begin());
        return;
    }
    const uint8_t* from = bytes.data();
    uint8_t* to = values.data();
    if (!UnpackBits(from, from + bytes.size(), to, int32_t(values.size())))
        throw PsdProblem();
}

PsdRows rows_of_layer_channel(PsdInput& file, const PsdChannel& channel, const PsdArea& area)
{
    file.Seek(channel.position);
    std::vector<uint16_t> lengths;
    const auto compression = file.Get<uint16_t>();
    if (compression != stored && compression != packed)
        throw PsdProblem(PsdProblem::unknown_compression);
    if (compression == packed)
        lengths = read_lengths(file, area.height());
    return {file, file.position(), area.width(), std::move(lengths)};
}

std::vector<PsdRows> rows_of_merged_image(PsdInput& file, const PsdContents& contents)
{
    file.Seek(contents.image);
    const auto compression = file.Get<uint16_t>();
    if (compression != stored && compression != packed)
        throw PsdProblem(PsdProblem::unknown_compression);
    std::vector<std::vector<uint16_t>> lengths(contents.channels);
    if (compression == packed)
        for (std::vector<uint16_t>& of_channel : lengths)
            of_channel = read_lengths(file, contents.height);
    std::vector<PsdRows> channels;
    int64_t position = file.position();
    for (std::vector<uint16_t>& of_channel : lengths) {
        channels.emplace_back(file, position, contents.width, std::move(of_channel));
        position = channels.back().end(contents.height);
    }
    return channels;
}
