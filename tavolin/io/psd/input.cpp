#include "tavolin/io/psd/input.h"

#include <utility>

psd_input::psd_input(std::istream& stream) : stream_(stream), start_(stream.tellg())
{
    stream.seekg(0, std::ios::end);
    size_ = int64_t(stream.tellg()) - start_;
    stream.seekg(start_);
    if (!stream || start_ < 0)
        throw psd_problem();
}

void psd_input::Seek(int64_t position)
{
    if (position < 0 || position > size_)
        throw psd_problem();
    if (position == position_)
        return;
    stream_.clear();
    stream_.seekg(start_ + position);
    position_ = position;
}

void psd_input::Read(std::span<uint8_t> bytes)
{
    if (int64_t(bytes.size()) > size_ - position_ ||
        !stream_.read(reinterpret_cast<char*>(bytes.data()), std::streamsize(bytes.size())))
        throw psd_problem();
    position_ += int64_t(bytes.size());
}

std::vector<uint8_t> psd_input::ReadBlock(int64_t count)
{
    if (count < 0 || count > size_ - position_)
        throw psd_problem();
    std::vector<uint8_t> bytes(size_t(count), 0);
    Read(bytes);
    return bytes;
}

std::istream& psd_input::StreamHere()
{
    stream_.seekg(start_ + std::exchange(position_, -1));
    return stream_;
}
