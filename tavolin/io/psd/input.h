#pragma once

#include <concepts>
#include <cstdint>
#include <istream>
#include <span>
#include <stdexcept>
#include <vector>

// A PSD file that cannot be read on. What stands in it is checked where it is read; nothing is left half done.
struct psd_problem : std::runtime_error {
    enum kind { damaged, lengths_differ, unknown_compression };

    explicit psd_problem(kind what = damaged) : std::runtime_error("PSD"), what_is_wrong(what) {}

    kind what_is_wrong;
};

// The bytes of the file by their places. Numbers have their high byte first. Whatever lies outside the file throws.
class psd_input
{
public:
    explicit psd_input(std::istream& stream);

    int64_t size() const { return size_; }
    int64_t position() const { return position_; }
    void Seek(int64_t position);
    void Skip(int64_t count) { Seek(position_ + count); }

    void Read(std::span<uint8_t> bytes);
    std::vector<uint8_t> ReadBlock(int64_t count);

    // For who reads on from here without this object; Seek comes next.
    std::istream& StreamHere();

    template <std::integral Value>
    Value Get()
    {
        uint8_t bytes[sizeof(Value)];
        Read(bytes);
        std::make_unsigned_t<Value> value = 0;
        for (const uint8_t byte : bytes)
            value = std::make_unsigned_t<Value>(uint64_t(value) << 8 | byte);
        return Value(value);
    }

private:
    std::istream& stream_;
    const int64_t start_; // of the file, in the stream
    int64_t size_ = 0;
    int64_t position_ = 0;
};
