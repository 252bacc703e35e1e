#include "tavolin/io/formats/tiff_strips.h"

#include "tavolin/io/formats/ccitt_codes.h"

#include <algorithm>
#include <array>

namespace
{

class PlainStrip : public TiffStrip
{
public:
    explicit PlainStrip(std::vector<uint8_t> data) : m_data(std::move(data)) {}

    bool Next(std::span<uint8_t> row) override
    {
        const size_t count = std::min(row.size(), m_data.size() - m_place);
        std::copy_n(m_data.begin() + ptrdiff_t(m_place), count, row.begin());
        std::ranges::fill(row.subspan(count), 0xFF);
        m_place += count;
        return count == row.size();
    }

private:
    std::vector<uint8_t> m_data;
    size_t m_place = 0;
};

class PackbitsStrip : public TiffStrip
{
public:
    explicit PackbitsStrip(std::vector<uint8_t> data) : m_data(std::move(data)) {}

    bool Next(std::span<uint8_t> row) override
    {
        while (!row.empty()) {
            if (m_place >= m_data.size())
                return false;
            const auto code = int8_t(m_data[m_place++]);
            if (code == -128)
                continue;
            const size_t count = code < 0 ? size_t(1 - code) : size_t(code + 1);
            const size_t stored = code < 0 ? 1 : count;
            if (stored > m_data.size() - m_place)
                return false;
            const size_t shown = std::min(count, row.size());
            if (code < 0)
                std::fill_n(row.begin(), shown, m_data[m_place]);
            else
                std::copy_n(m_data.begin() + ptrdiff_t(m_place), shown, row.begin());
            m_place += stored;
            row = row.subspan(shown);
        }
        return true;
    }

private:
    std::vector<uint8_t> m_data;
    size_t m_place = 0;
};

// Every byte holds up to 63 repetitions, or differences from the pixel before.
class ThunderscanStrip : public TiffStrip
{
public:
    ThunderscanStrip(std::vector<uint8_t> data, int width) : m_data(std::move(data)), m_width(width) {}

    bool Next(std::span<uint8_t> row) override
    {
        std::ranges::fill(row, 0);
        m_row = row;
        m_column = 0;
        m_value = 0;
        while (m_column < m_width) {
            if (m_place >= m_data.size())
                return false;
            Take(m_data[m_place++]);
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
            m_value = code & 15;
            Write();
        }
    }

    void Change(int difference)
    {
        if (difference == skip)
            return;
        m_value += difference;
        Write();
    }

    void Write()
    {
        if (m_column < m_width)
            m_row[size_t(m_column / 2)] |= uint8_t((m_value & 15) << (m_column % 2 ? 0 : 4));
        m_column++;
    }

    std::vector<uint8_t> m_data;
    size_t m_place = 0;
    int m_width;
    std::span<uint8_t> m_row;
    int m_column = 0;
    int m_value = 0;
};

// The run that starts with certain 13 bits, and how many of them tell it.
class RunTable
{
public:
    static constexpr int bits = 13;

    struct Entry {
        int16_t run = 0;
        uint8_t length = 0; // 0: no code
    };

    explicit RunTable(std::span<const CcittCode> codes) : m_entries(size_t(1) << bits)
    {
        Add(codes);
        Add(ccitt_long_codes);
    }

    const Entry& operator[](uint32_t first_bits) const { return m_entries[first_bits]; }

private:
    void Add(std::span<const CcittCode> codes)
    {
        for (const CcittCode& code : codes)
            std::fill_n(m_entries.begin() + (code.bits << (bits - code.length)), 1 << (bits - code.length),
                        Entry{code.run, code.length});
    }

    std::vector<Entry> m_entries;
};

// Rows start at whole bytes. White is 0.
class CcittStrip : public TiffStrip
{
public:
    CcittStrip(std::vector<uint8_t> data, int width) : m_data(std::move(data)), m_width(width) {}

    bool Next(std::span<uint8_t> row) override
    {
        static const RunTable white(ccitt_white_codes), black(ccitt_black_codes);
        std::ranges::fill(row, 0);
        m_place = (m_place + 7) / 8 * 8;
        bool is_black = false;
        for (int column = 0; column < m_width && m_place < m_data.size() * 8; is_black = !is_black) {
            const int end = std::min(column + ReadRun(is_black ? black : white), m_width);
            if (is_black)
                for (int i = column; i < end; i++)
                    row[size_t(i / 8)] |= uint8_t(0x80 >> i % 8);
            column = end;
        }
        return true;
    }

private:
    // What is no code ends the run.
    int ReadRun(const RunTable& table)
    {
        constexpr int first_multiple = 64;
        int run = 0;
        while (true) {
            const RunTable::Entry& found = table[Peek()];
            m_place += found.length ? found.length : 1;
            run = std::min(run + found.run, m_width);
            if (found.run < first_multiple)
                return run;
        }
    }

    uint32_t Peek() const
    {
        uint32_t bits = 0;
        for (size_t i = 0; i < 3; i++)
            bits = bits << 8 | (m_place / 8 + i < m_data.size() ? m_data[m_place / 8 + i] : 0);
        return bits >> (24 - RunTable::bits - m_place % 8) & ((1 << RunTable::bits) - 1);
    }

    std::vector<uint8_t> m_data;
    size_t m_place = 0; // in bits
    int m_width;
};

// Strings are kept as their last byte and the string before it.
class LzwStrip : public TiffStrip
{
public:
    explicit LzwStrip(std::vector<uint8_t> data) : m_data(std::move(data)) { Reset(); }

    bool Next(std::span<uint8_t> row) override
    {
        while (m_ready.size() - m_taken < row.size() && Decode())
            ;
        const size_t count = std::min(row.size(), m_ready.size() - m_taken);
        std::copy_n(m_ready.begin() + ptrdiff_t(m_taken), count, row.begin());
        m_taken += count;
        if (m_taken == m_ready.size()) {
            m_ready.clear();
            m_taken = 0;
        }
        return count == row.size();
    }

private:
    static constexpr uint32_t clear = 256, end = 257, first_string = 258, most_strings = 4096;
    static constexpr uint32_t none = most_strings;

    struct String {
        uint16_t before;
        uint16_t length;
        uint8_t first, last;
    };

    void Reset()
    {
        for (uint32_t i = 0; i < clear; i++)
            m_strings[i] = {0, 1, uint8_t(i), uint8_t(i)};
        m_next = first_string;
        m_bits = 9;
        m_previous = none;
    }

    uint32_t ReadCode()
    {
        if (m_place + size_t(m_bits) > m_data.size() * 8)
            return end;
        uint32_t code = 0;
        for (size_t i = 0; i < 3; i++)
            code = code << 8 | (m_place / 8 + i < m_data.size() ? m_data[m_place / 8 + i] : 0);
        code = code >> (24 - m_bits - int(m_place % 8)) & ((1u << m_bits) - 1);
        m_place += size_t(m_bits);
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
        if (code > m_next || (code == m_next && m_previous == none) || code >= most_strings)
            return false;
        if (m_previous != none)
            AddString(m_strings[code == m_next ? m_previous : code].first);
        if (code >= m_next)
            return false; // the table is full
        Write(m_strings[code]);
        m_previous = code;
        return true;
    }

    void AddString(uint8_t last)
    {
        if (m_next == most_strings)
            return;
        const String& before = m_strings[m_previous];
        m_strings[m_next++] = {uint16_t(m_previous), uint16_t(before.length + 1), before.first, last};
        if (m_next == (1u << m_bits) - 1 && m_bits < 12) // one code early
            m_bits++;
    }

    void Write(const String& written)
    {
        const size_t start = m_ready.size();
        m_ready.resize(start + written.length);
        const String* part = &written;
        for (size_t i = written.length; i-- > 0; part = &m_strings[part->before])
            m_ready[start + i] = part->last;
    }

    std::vector<uint8_t> m_data;
    size_t m_place = 0; // in bits
    std::array<String, most_strings> m_strings;
    uint32_t m_next = 0;
    uint32_t m_previous = none;
    int m_bits = 0;
    std::vector<uint8_t> m_ready;
    size_t m_taken = 0;
};

} // namespace

std::unique_ptr<TiffStrip> open_tiff_strip(TiffCompression compression, std::vector<uint8_t> data, int width)
{
    switch (compression) {
    case TiffCompression::none:
        return std::make_unique<PlainStrip>(std::move(data));
    case TiffCompression::ccitt:
        return std::make_unique<CcittStrip>(std::move(data), width);
    case TiffCompression::lzw:
        return std::make_unique<LzwStrip>(std::move(data));
    case TiffCompression::packbits:
        return std::make_unique<PackbitsStrip>(std::move(data));
    case TiffCompression::thunderscan:
        return std::make_unique<ThunderscanStrip>(std::move(data), width);
    }
    return nullptr;
}
