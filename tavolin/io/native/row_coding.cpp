#include "tavolin/io/native/row_coding.h"

#include "platform/drawing/vectors.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <numeric>

// --- Differences

namespace
{

[[FOR_WIDE_VECTORS]] void split_planes(const uint32_t* pixels, size_t count, uint8_t* __restrict planes)
{
    for (size_t i = 0; i < count; i++) {
        planes[i] = uint8_t(pixels[i] >> 24);
        planes[i + count] = uint8_t(pixels[i] >> 16);
        planes[i + 2 * count] = uint8_t(pixels[i] >> 8);
        planes[i + 3 * count] = uint8_t(pixels[i]);
    }
}

} // namespace

RowDifferences::RowDifferences(int width, PixelKind kind)
    : m_width(width),
      m_kind(kind),
      m_row(size_t(width) * size_t(bytes_per_pixel(kind))),
      m_previous(m_row.size()),
      m_result(m_row.size())
{
}

std::span<const uint8_t> RowDifferences::FromPixels(const void* pixels)
{
    const size_t size = m_row.size();
    if (bytes_per_pixel(m_kind) == 4) {
        split_planes(static_cast<const uint32_t*>(pixels), size_t(m_width), m_row.data());
    } else if (size > 0) {
        std::memcpy(m_row.data(), pixels, size);
    }
    if (size == 0)
        return m_result;
    // The buffers never overlap; told so, the compiler uses vectors.
    const uint8_t* const row = m_row.data();
    uint8_t* const __restrict previous = m_previous.data();
    uint8_t* const __restrict result = m_result.data();
    const uint8_t above = m_is_first ? 0 : 0xFF;
    const auto difference = [&](size_t i, uint8_t across) {
        result[i] = uint8_t(across - (previous[i] & above));
        previous[i] = across;
    };
    difference(0, row[0]);
    for (size_t i = 1; i < size; i++)
        difference(i, uint8_t(row[i] - row[i - 1]));
    m_is_first = false;
    return m_result;
}

void add_row_above(std::span<uint8_t> differences, const uint8_t* above)
{
    uint8_t* const __restrict bytes = differences.data();
    for (size_t i = 0; i < differences.size(); i++)
        bytes[i] = uint8_t(bytes[i] + above[i]);
}

void pixels_from_differences(std::span<const uint8_t> differences, PixelKind kind, void* pixels)
{
    if (bytes_per_pixel(kind) == 1) {
        std::partial_sum(differences.begin(), differences.end(), static_cast<uint8_t*>(pixels), std::plus<uint8_t>());
        return;
    }
    // Each plane goes on from the sum of those before it, so all four can be added up at the same time.
    const size_t width = differences.size() / 4;
    const uint8_t* const planes[] = {&differences[0], &differences[width], &differences[2 * width],
                                     &differences[3 * width]};
    std::array<uint8_t, 4> sums = {};
    for (size_t plane = 1; plane < 4; plane++)
        sums[plane] = std::accumulate(planes[plane - 1], planes[plane], sums[plane - 1], std::plus<uint8_t>());
    auto* const words = static_cast<uint32_t*>(pixels);
    for (size_t i = 0; i < width; i++) {
        for (size_t plane = 0; plane < 4; plane++)
            sums[plane] = uint8_t(sums[plane] + planes[plane][i]);
        words[i] = uint32_t(sums[0]) << 24 | uint32_t(sums[1]) << 16 | uint32_t(sums[2]) << 8 | sums[3];
    }
}

// --- The code of a record

namespace
{

constexpr uint16_t is_byte = 0x8000;

struct TreeNode {
    uint64_t weight;
    bool taken;
    int zero, one; // -1 for bytes
};

// The lightest of those that are left, the earliest of equals; -1: none.
int take_lightest(std::vector<TreeNode>& nodes)
{
    int lightest = -1;
    for (size_t i = 0; i < nodes.size(); i++)
        if (!nodes[i].taken && (lightest < 0 || nodes[i].weight < nodes[size_t(lightest)].weight))
            lightest = int(i);
    if (lightest >= 0)
        nodes[size_t(lightest)].taken = true;
    return lightest;
}

// Appends a node and all below it, each before its branches.
uint16_t add_to_table(const std::vector<TreeNode>& nodes, int node, std::vector<std::array<uint16_t, 2>>& table)
{
    const TreeNode& branch = nodes[size_t(node)];
    if (branch.zero < 0)
        return uint16_t(is_byte + node);
    const size_t entry = table.size();
    table.emplace_back();
    const uint16_t zero = add_to_table(nodes, branch.zero, table);
    const uint16_t one = add_to_table(nodes, branch.one, table);
    table[entry] = {zero, one};
    return uint16_t(entry * 4);
}

} // namespace

HuffmanCode::HuffmanCode()
    : HuffmanCode([] {
          Histogram even;
          even.fill(1);
          return even;
      }())
{
}

HuffmanCode::HuffmanCode(const Histogram& counts)
{
    std::vector<TreeNode> nodes;
    for (size_t i = 0; i < counts.size(); i++) {
        const uint64_t weight = i < 2 ? std::max<uint64_t>(counts[i], 1) : counts[i];
        nodes.push_back({weight, weight == 0, -1, -1});
    }
    for (;;) {
        const int first = take_lightest(nodes);
        const int second = take_lightest(nodes);
        if (second < 0) {
            add_to_table(nodes, first, m_table);
            break;
        }
        nodes.push_back({nodes[size_t(first)].weight + nodes[size_t(second)].weight, false, first, second});
    }
    AssignCodes();
}

std::optional<HuffmanCode> HuffmanCode::FromTable(std::span<const std::array<uint16_t, 2>> table)
{
    constexpr uint16_t old_leaf = 0xFFFF;
    HuffmanCode code(NoTable{});
    code.m_table.assign(table.begin(), table.end());
    for (std::array<uint16_t, 2>& entry : code.m_table) {
        for (uint16_t& value : entry) {
            if (value >= is_byte)
                continue;
            const size_t target = value / 4;
            if (value % 4 != 0 || target >= table.size())
                return std::nullopt;
            if (table[target][0] == old_leaf)
                value = uint16_t(is_byte + (table[target][1] & 0xFF));
        }
    }
    code.AssignCodes();
    return code;
}

void HuffmanCode::AssignCodes()
{
    m_codes.fill({});
    m_lookup.assign(size_t(1) << looked_up_bits, {});
    struct Place {
        uint16_t entry;
        CodeWord so_far;
    };
    // A damaged table may lead in circles; there are never more places than a sound one has.
    std::vector<Place> places = {{0, {}}};
    for (size_t i = 0; i < places.size() && i < m_table.size(); i++) {
        const Place current = places[i];
        for (uint32_t bit = 0; bit < 2; bit++) {
            const uint16_t value = m_table[current.entry][bit];
            const CodeWord word = {current.so_far.bits << 1 | bit, uint8_t(current.so_far.length + 1)};
            const int missing = looked_up_bits - word.length;
            if (value >= is_byte) {
                if (word.length <= longest_code)
                    m_codes[value & 0xFF] = word;
                for (uint32_t rest = 0; missing >= 0 && rest < 1u << missing; rest++)
                    m_lookup[(word.bits << missing) + rest] = {{}, uint16_t(value & 0xFF), word.length, 0, 0};
                continue;
            }
            if (missing == 0)
                m_lookup[word.bits] = {{}, uint16_t(value / 4), 0, 0, 0};
            if (word.length < 255)
                places.push_back({uint16_t(value / 4), word});
        }
    }
    LookUpSeveral();
}

void HuffmanCode::LookUpSeveral()
{
    constexpr size_t all_bits = (size_t(1) << looked_up_bits) - 1;
    for (size_t bits = 0; bits < m_lookup.size(); bits++) {
        LookedUp& entry = m_lookup[bits];
        while (entry.count < entry.bytes.size()) {
            const LookedUp& next = m_lookup[bits << entry.length & all_bits];
            if (next.first_length == 0 || entry.length + next.first_length > looked_up_bits)
                break;
            entry.bytes[entry.count++] = uint8_t(next.value);
            entry.length = uint8_t(entry.length + next.first_length);
        }
    }
}

std::optional<size_t> HuffmanCode::EncodedBits(std::span<const uint8_t> bytes) const
{
    size_t bits = 0;
    bool missing = false;
    for (const uint8_t byte : bytes) {
        bits += m_codes[byte].length;
        missing |= m_codes[byte].length == 0;
    }
    return missing ? std::nullopt : std::optional(bits);
}

void HuffmanCode::Encode(std::span<const uint8_t> bytes, size_t bits, std::vector<uint8_t>& out) const
{
    const size_t start = out.size();
    out.resize(start + (bits + 7) / 8 + sizeof(uint64_t));
    uint8_t* next = &out[start];
    uint64_t waiting = 0; // less than a byte, from the top
    int count = 0;
    constexpr int most_bits = 56;
    const auto add = [&](uint64_t code, int length) {
        waiting |= code << (64 - count - length);
        count += length;
        const uint64_t stored = __builtin_bswap64(waiting);
        std::memcpy(next, &stored, sizeof stored);
        next += count / 8;
        waiting <<= count / 8 * 8;
        count %= 8;
    };
    const auto add_each = [&](std::span<const uint8_t> some) {
        for (const uint8_t byte : some)
            add(m_codes[byte].bits, m_codes[byte].length);
    };
    // Several at a time: how long each of them is, no processor foresees.
    constexpr size_t at_once = 4;
    for (; bytes.size() >= at_once; bytes = bytes.subspan(at_once)) {
        uint64_t code = 0;
        int length = 0;
        for (const uint8_t byte : bytes.first<at_once>()) {
            code = code << m_codes[byte].length | m_codes[byte].bits;
            length += m_codes[byte].length;
        }
        if (length <= most_bits)
            add(code, length);
        else
            add_each(bytes.first<at_once>());
    }
    add_each(bytes);
    out.resize(start + (bits + 7) / 8);
}

bool HuffmanCode::Decode(std::span<const uint8_t> code, std::span<uint8_t> bytes) const
{
    if (m_table.empty())
        return bytes.empty();
    uint64_t waiting = 0; // the next bits, from the top
    int count = 0;
    size_t read = 0;
    const auto fill = [&] {
        while (count <= 56 && read < code.size()) {
            waiting |= uint64_t(code[read++]) << (56 - count);
            count += 8;
        }
    };
    const auto skip = [&](int bits) {
        waiting <<= bits;
        count -= bits;
    };
    uint8_t* byte = bytes.data();
    uint8_t* const end = byte + bytes.size();
    while (byte < end) {
        if (count < looked_up_bits)
            fill();
        const LookedUp& found = m_lookup[waiting >> (64 - looked_up_bits)];
        if (found.count > 0 && end - byte >= ptrdiff_t(found.bytes.size())) {
            std::memcpy(byte, found.bytes.data(), found.bytes.size());
            byte += found.count;
            skip(found.length);
            if (count < 0)
                return false;
            continue;
        }
        if (found.first_length > 0) {
            skip(found.first_length);
            if (count < 0)
                return false;
            *byte++ = uint8_t(found.value);
            continue;
        }
        uint16_t value = uint16_t(found.value * 4);
        skip(looked_up_bits);
        if (count < 0)
            return false;
        while (value < is_byte) {
            if (count <= 0)
                fill();
            if (count <= 0)
                return false;
            value = m_table[value / 4][waiting >> 63];
            skip(1);
        }
        *byte++ = uint8_t(value);
    }
    return true;
}

// --- Rows

namespace
{

enum RowForm : uint8_t { form_huffman = 0, form_plain = 1, form_runs = 2 };

constexpr size_t row_header = 4;
constexpr size_t longest_row = 0xFFFF;
constexpr size_t shortest_run = 4;
constexpr size_t longest_packet = 256;

constexpr size_t to_even(size_t size)
{
    return size + size % 2;
}

bool run_starts(std::span<const uint8_t> bytes)
{
    return bytes.size() >= shortest_run && bytes[0] == bytes[1] && bytes[1] == bytes[2] && bytes[2] == bytes[3];
}

// Where the next run begins. The first bytes are known to begin none, and are not looked at again.
size_t find_run(std::span<const uint8_t> bytes)
{
    size_t place = shortest_run;
    // Two neighbours that differ rule out every run that would reach over them.
    while (place + shortest_run <= bytes.size()) {
        if (bytes[place + 3] != bytes[place + 2])
            place += 3;
        else if (bytes[place + 2] != bytes[place + 1])
            place += 2;
        else if (bytes[place + 1] != bytes[place])
            place += 1;
        else
            return place;
    }
    return bytes.size();
}

// Appends. Gives up, and answers false, once the result is longer than `limit`.
bool encode_runs(std::span<const uint8_t> bytes, size_t limit, std::vector<uint8_t>& out)
{
    const auto add_packets = [&](std::span<const uint8_t> part, bool is_run) {
        for (size_t start = 0; start < part.size(); start += longest_packet) {
            const size_t count = std::min(longest_packet, part.size() - start);
            out.push_back(is_run);
            out.push_back(uint8_t(count - 1));
            out.insert(out.end(), part.begin() + ptrdiff_t(start),
                       part.begin() + ptrdiff_t(is_run ? start + 1 : start + count));
        }
    };
    const size_t longest = out.size() + limit;
    while (!bytes.empty() && out.size() <= longest) {
        const size_t run = run_starts(bytes) ? 0 : find_run(bytes);
        add_packets(bytes.first(run), false);
        size_t end = run;
        while (end < bytes.size() && bytes[end] == bytes[run])
            end++;
        add_packets(bytes.subspan(run, end - run), true);
        bytes = bytes.subspan(end);
    }
    return bytes.empty() && out.size() <= longest;
}

bool decode_runs(std::span<const uint8_t> code, std::span<uint8_t> bytes)
{
    size_t done = 0;
    while (done < bytes.size()) {
        if (code.size() < 3 || code[0] > 1)
            return false;
        const bool is_run = code[0] == 1;
        const size_t count = size_t(code[1]) + 1;
        const size_t given = is_run ? 1 : count;
        if (count > bytes.size() - done || given > code.size() - 2)
            return false;
        if (is_run)
            std::fill_n(&bytes[done], count, code[2]);
        else
            std::copy_n(&code[2], count, &bytes[done]);
        done += count;
        code = code.subspan(2 + given);
    }
    return true;
}

} // namespace

int largest_coded_row(int row_bytes)
{
    return (row_bytes + int(row_header)) & ~1;
}

void encode_row(const HuffmanCode& code, std::span<const uint8_t> differences, std::vector<uint8_t>& out)
{
    const std::span<const uint8_t> rest = differences.subspan(1);
    const size_t plain = size_t(largest_coded_row(int(differences.size())));
    const auto bits = code.EncodedBits(rest);
    const size_t packed = bits ? to_even(row_header + (*bits + 7) / 8) : SIZE_MAX;
    const size_t huffman = packed > longest_row ? SIZE_MAX : packed;

    // Runs win only when they are shorter than the others.
    const size_t start = out.size();
    out.resize(start + row_header);
    const size_t other = std::min(plain, huffman);
    const bool runs_fit = encode_runs(rest, other - row_header, out);
    const size_t runs = runs_fit ? std::min(to_even(out.size() - start), longest_row) : SIZE_MAX;
    RowForm form = form_runs;
    if (plain < huffman) {
        if (plain < runs)
            form = form_plain;
    } else if (huffman <= runs) {
        form = form_huffman;
    }
    if (form != form_runs) {
        out.resize(start + row_header);
        if (form == form_huffman)
            code.Encode(rest, *bits, out);
        else
            out.insert(out.end(), rest.begin(), rest.end());
    }
    // A plain row of an odd number of bytes has a byte more than its length says without this.
    const size_t length = form == form_plain ? plain : to_even(out.size() - start);
    out.resize(start + length);
    out[start] = form;
    out[start + 1] = differences[0];
    out[start + 2] = uint8_t(length >> 8);
    out[start + 3] = uint8_t(length);
}

bool decode_row(const HuffmanCode& code, std::span<const uint8_t> coded, std::span<uint8_t> differences)
{
    if (coded.size() < row_header || differences.empty())
        return false;
    const std::span<const uint8_t> body = coded.subspan(row_header);
    const std::span<uint8_t> rest = differences.subspan(1);
    differences[0] = coded[1];
    switch (coded[0]) {
    case form_huffman:
        return code.Decode(body, rest);
    case form_plain:
        if (body.size() < rest.size())
            return false;
        std::copy_n(body.begin(), rest.size(), rest.begin());
        return true;
    case form_runs:
        return decode_runs(body, rest);
    }
    return false;
}
