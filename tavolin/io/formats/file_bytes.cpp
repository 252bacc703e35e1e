#include "tavolin/io/formats/file_bytes.h"

#include <algorithm>
#include <istream>

file_bytes::file_bytes(std::istream& stream) : stream_(stream)
{
    stream.seekg(0, std::ios::end);
    size_ = uint64_t(std::max<std::streamoff>(stream.tellg(), 0));
}

void file_bytes::Seek(uint64_t place)
{
    end_of_piece_ = std::min(place, size_);
    piece_.clear();
    next_ = 0;
}

void file_bytes::Skip(uint64_t count)
{
    const uint64_t read = piece_.size() - next_;
    if (count <= read)
        next_ += size_t(count);
    else
        Seek(end_of_piece_ + std::min(count - read, size_));
}

bool file_bytes::Read(std::span<uint8_t> bytes)
{
    while (!bytes.empty() && (next_ < piece_.size() || Refill())) {
        const size_t count = std::min(bytes.size(), piece_.size() - next_);
        std::copy_n(piece_.data() + next_, count, bytes.data());
        next_ += count;
        bytes = bytes.subspan(count);
    }
    std::ranges::fill(bytes, uint8_t(0));
    return bytes.empty();
}

bool file_bytes::Refill()
{
    constexpr uint64_t most = 65536;
    piece_.resize(size_t(std::min(most, size_ - end_of_piece_)));
    stream_.clear();
    stream_.seekg(std::streamoff(end_of_piece_));
    stream_.read(reinterpret_cast<char*>(piece_.data()), std::streamsize(piece_.size()));
    piece_.resize(size_t(stream_.gcount()));
    end_of_piece_ += piece_.size();
    next_ = 0;
    return !piece_.empty();
}
