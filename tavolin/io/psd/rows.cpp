#include "tavolin/io/psd/rows.h"

#include "platform/toolbox/big_endian.h"
#include "platform/toolbox/memory.h"

#include <algorithm>

namespace
{

constexpr uint16_t stored = 0, packed = 1;

std::vector<uint16_t> read_lengths(psd_input& file, int64_t height)
{
    const std::vector<uint8_t> table = file.ReadBlock(height * 2);
    std::vector<uint16_t> lengths;
    for (size_t i = 0; i < table.size(); i += 2)
        lengths.push_back(read_big16(&table[i]));
    return lengths;
}

} // namespace

psd_rows::psd_rows(psd_input& file, int64_t position, int64_t width, std::vector<uint16_t> lengths)
    : file_(&file), position_(position), width_(width)
{
    if (lengths.empty())
        return;
    starts_.reserve(lengths.size() + 1);
    for (const uint16_t length : lengths) {
        starts_.push_back(position);
        position += length;
    }
    starts_.push_back(position);
}

int64_t psd_rows::StartOf(int64_t row) const
{
    return starts_.empty() ? position_ + row * width_ : starts_[size_t(row)];
}

std::span<const uint8_t> psd_rows::Bytes(int64_t position, size_t count)
{
    constexpr int64_t piece = 0x10000;
    if (position < ahead_from_ || position + int64_t(count) > ahead_from_ + int64_t(ahead_.size())) {
        const int64_t present = std::max<int64_t>(file_->size() - position, 0);
        file_->Seek(position);
        ahead_ = file_->ReadBlock(std::max<int64_t>(int64_t(count), std::min(piece, present)));
        ahead_from_ = position;
    }
    return std::span(ahead_).subspan(size_t(position - ahead_from_), count);
}

void psd_rows::Read(int64_t row, std::span<uint8_t> values)
{
    constexpr int64_t longest = 4; // times the row: no packing makes it longer
    const int64_t start = StartOf(row), length = StartOf(row + 1) - start;
    if (length > longest * width_)
        throw psd_problem();
    const std::span<const uint8_t> bytes = Bytes(start, size_t(length));
    if (starts_.empty()) {
        std::ranges::copy(bytes, values.begin());
        return;
    }
    const uint8_t* from = bytes.data();
    uint8_t* to = values.data();
    if (!UnpackBits(from, from + bytes.size(), to, int32_t(values.size())))
        throw psd_problem();
}

psd_rows rows_of_layer_channel(psd_input& file, const psd_channel& channel, const psd_area& area)
{
    file.Seek(channel.position);
    std::vector<uint16_t> lengths;
    const auto compression = file.Get<uint16_t>();
    if (compression != stored && compression != packed)
        throw psd_problem(psd_problem::unknown_compression);
    if (compression == packed)
        lengths = read_lengths(file, area.height());
    return {file, file.position(), area.width(), std::move(lengths)};
}

std::vector<psd_rows> rows_of_merged_image(psd_input& file, const psd_contents& contents)
{
    file.Seek(contents.image);
    const auto compression = file.Get<uint16_t>();
    if (compression != stored && compression != packed)
        throw psd_problem(psd_problem::unknown_compression);
    std::vector<std::vector<uint16_t>> lengths(contents.channels);
    if (compression == packed)
        for (std::vector<uint16_t>& of_channel : lengths)
            of_channel = read_lengths(file, contents.height);
    std::vector<psd_rows> channels;
    int64_t position = file.position();
    for (std::vector<uint16_t>& of_channel : lengths) {
        channels.emplace_back(file, position, contents.width, std::move(of_channel));
        position = channels.back().end(contents.height);
    }
    return channels;
}
