#include "tavolin/io/formats/tiff_strips.h"

#include "tavolin/io/formats/ccitt_codes.h"

#include <algorithm>
#include <array>

namespace
{

class plain_strip : public tiff_strip
{
public:
    explicit plain_strip(std::vector<uint8_t> data) : data_(std::move(data)) {}

    bool Next(std::span<uint8_t> row) override
    {
        const size_t count = std::min(row.size(), data_.size() - place_);
        std::copy_n(data_.begin() + ptrdiff_t(place_), count, row.begin());
        std::ranges::fill(row.subspan(count), 0xFF);
        place_ += count;
        return count == row.size();
    }

private:
    std::vector<uint8_t> data_;
    size_t place_ = 0;
};

class packbits_strip : public tiff_strip
{
public:
    explicit packbits_strip(std::vector<uint8_t> data) : data_(std::move(data)) {}

    bool Next(std::span<uint8_t> row) override
    {
        while (!row.empty()) {
            if (place_ >= data_.size())
                return false;
            const auto code = int8_t(data_[place_++]);
            if (code == -128)
                continue;
            const size_t count = code < 0 ? size_t(1 - code) : size_t(code + 1);
            const size_t stored = code < 0 ? 1 : count;
            if (stored > data_.size() - place_)
                return false;
            const size_t shown = std::min(count, row.size());
            if (code < 0)
                std::fill_n(row.begin(), shown, data_[place_]);
            else
                std::copy_n(data_.begin() + ptrdiff_t(place_), shown, row.begin());
            place_ += stored;
            row = row.subspan(shown);
        }
        return true;
    }

private:
    std::vector<uint8_t> data_;
    size_t place_ = 0;
};

// Every byte holds up to 63 repetitions, or differences from the pixel before.
class thunderscan_strip : public tiff_strip
{
public:
    thunderscan_strip(std::vector<uint8_t> data, int width) : data_(std::move(data)), width_(width) {}

    bool Next(std::span<uint8_t> row) override
    {
        std::ranges::fill(row, 0);
        row_ = row;
        column_ = 0;
        value_ = 0;
        while (column_ < width_) {
            if (place_ >= data_.size())
                return false;
            Take(data_[place_++]);
        }
        return true;
    }

private:
    static constexpr int skip = 100;

    void Take(uint8_t code)
    {
        static constexpr int two_bits[] = {0, 1, skip, -1};
        static constexpr int three_bits[] = {0, 1, 2, 3, skip, -3, -2, -1};
        switch (code >> 6) {
        case 0:
            for (int i = 0; i < (code & 63); i++)
                Write();
            break;
        case 1:
            for (const int shift : {4, 2, 0})
                Change(two_bits[code >> shift & 3]);
            break;
        case 2:
            for (const int shift : {3, 0})
                Change(three_bits[code >> shift & 7]);
            break;
        default:
            value_ = code & 15;
            Write();
        }
    }

    void Change(int difference)
    {
        if (difference == skip)
            return;
        value_ += difference;
        Write();
    }

    void Write()
    {
        if (column_ < width_)
            row_[size_t(column_ / 2)] |= uint8_t((value_ & 15) << (column_ % 2 ? 0 : 4));
        column_++;
    }

    std::vector<uint8_t> data_;
    size_t place_ = 0;
    int width_;
    std::span<uint8_t> row_;
    int column_ = 0;
    int value_ = 0;
};

// The run that starts with certain 13 bits, and how many of them tell it.
class run_table
{
public:
    static constexpr int bits = 13;

    struct entry {
        int16_t run = 0;
        uint8_t length = 0; // 0: no code
    };

    explicit run_table(std::span<const ccitt_code> codes) : entries_(size_t(1) << bits)
    {
        Add(codes);
        Add(ccitt_long_codes);
    }

    const entry& operator[](uint32_t first_bits) const { return entries_[first_bits]; }

private:
    void Add(std::span<const ccitt_code> codes)
    {
        for (const ccitt_code& code : codes)
            std::fill_n(entries_.begin() + (code.bits << (bits - code.length)), 1 << (bits - code.length),
                        entry{code.run, code.length});
    }

    std::vector<entry> entries_;
};

// Rows start at whole bytes. White is 0.
class ccitt_strip : public tiff_strip
{
public:
    ccitt_strip(std::vector<uint8_t> data, int width) : data_(std::move(data)), width_(width) {}

    bool Next(std::span<uint8_t> row) override
    {
        static const run_table white(ccitt_white_codes), black(ccitt_black_codes);
        std::ranges::fill(row, 0);
        place_ = (place_ + 7) / 8 * 8;
        bool is_black = false;
        for (int column = 0; column < width_ && place_ < data_.size() * 8; is_black = !is_black) {
            const int end = std::min(column + ReadRun(is_black ? black : white), width_);
            if (is_black)
                for (int i = column; i < end; i++)
                    row[size_t(i / 8)] |= uint8_t(0x80 >> i % 8);
            column = end;
        }
        return true;
    }

private:
    // What is no code ends the run.
    int ReadRun(const run_table& table)
    {
        constexpr int first_multiple = 64;
        int run = 0;
        while (true) {
            const run_table::entry& found = table[Peek()];
            place_ += found.length ? found.length : 1;
            run = std::min(run + found.run, width_);
            if (found.run < first_multiple)
                return run;
        }
    }

    uint32_t Peek() const
    {
        uint32_t bits = 0;
        for (size_t i = 0; i < 3; i++)
            bits = bits << 8 | (place_ / 8 + i < data_.size() ? data_[place_ / 8 + i] : 0);
        return bits >> (24 - run_table::bits - place_ % 8) & ((1 << run_table::bits) - 1);
    }

    std::vector<uint8_t> data_;
    size_t place_ = 0; // in bits
    int width_;
};

// Strings are kept as their last byte and the string before it.
class lzw_strip : public tiff_strip
{
public:
    explicit lzw_strip(std::vector<uint8_t> data) : data_(std::move(data)) { Reset(); }

    bool Next(std::span<uint8_t> row) override
    {
        while (ready_.size() - taken_ < row.size() && Decode())
            ;
        const size_t count = std::min(row.size(), ready_.size() - taken_);
        std::copy_n(ready_.begin() + ptrdiff_t(taken_), count, row.begin());
        taken_ += count;
        if (taken_ == ready_.size()) {
            ready_.clear();
            taken_ = 0;
        }
        return count == row.size();
    }

private:
    static constexpr uint32_t clear = 256, end = 257, first_string = 258, most_strings = 4096;
    static constexpr uint32_t none = most_strings;

    struct string {
        uint16_t before;
        uint16_t length;
        uint8_t first, last;
    };

    void Reset()
    {
        for (uint32_t i = 0; i < clear; i++)
            strings_[i] = {0, 1, uint8_t(i), uint8_t(i)};
        next_ = first_string;
        bits_ = 9;
        previous_ = none;
    }

    uint32_t ReadCode()
    {
        if (place_ + size_t(bits_) > data_.size() * 8)
            return end;
        uint32_t code = 0;
        for (size_t i = 0; i < 3; i++)
            code = code << 8 | (place_ / 8 + i < data_.size() ? data_[place_ / 8 + i] : 0);
        code = code >> (24 - bits_ - int(place_ % 8)) & ((1u << bits_) - 1);
        place_ += size_t(bits_);
        return code;
    }

    // Takes one code. False at the end, and for what cannot be.
    bool Decode()
    {
        const uint32_t code = ReadCode();
        if (code == end)
            return false;
        if (code == clear) {
            Reset();
            return true;
        }
        if (code > next_ || (code == next_ && previous_ == none) || code >= most_strings)
            return false;
        if (previous_ != none)
            AddString(strings_[code == next_ ? previous_ : code].first);
        if (code >= next_)
            return false; // the table is full
        Write(strings_[code]);
        previous_ = code;
        return true;
    }

    void AddString(uint8_t last)
    {
        if (next_ == most_strings)
            return;
        const string& before = strings_[previous_];
        strings_[next_++] = {uint16_t(previous_), uint16_t(before.length + 1), before.first, last};
        if (next_ == (1u << bits_) - 1 && bits_ < 12) // one code early
            bits_++;
    }

    void Write(const string& written)
    {
        const size_t start = ready_.size();
        ready_.resize(start + written.length);
        const string* part = &written;
        for (size_t i = written.length; i-- > 0; part = &strings_[part->before])
            ready_[start + i] = part->last;
    }

    std::vector<uint8_t> data_;
    size_t place_ = 0; // in bits
    std::array<string, most_strings> strings_;
    uint32_t next_ = 0;
    uint32_t previous_ = none;
    int bits_ = 0;
    std::vector<uint8_t> ready_;
    size_t taken_ = 0;
};

} // namespace

std::unique_ptr<tiff_strip> open_tiff_strip(tiff_compression compression, std::vector<uint8_t> data, int width)
{
    switch (compression) {
    case tiff_compression::none:
        return std::make_unique<plain_strip>(std::move(data));
    case tiff_compression::ccitt:
        return std::make_unique<ccitt_strip>(std::move(data), width);
    case tiff_compression::lzw:
        return std::make_unique<lzw_strip>(std::move(data));
    case tiff_compression::packbits:
        return std::make_unique<packbits_strip>(std::move(data));
    case tiff_compression::thunderscan:
        return std::make_unique<thunderscan_strip>(std::move(data), width);
    }
    return nullptr;
}
