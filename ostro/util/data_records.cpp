#include "ostro/util/data_records.h"

#include "nxcore/strings/wide_string.h"

#include <algorithm>

bool WHeskDataIter::Attach(std::vector<uint8_t> block, Kind kind)
{
    m_kind = kind;
    m_block.clear();
    m_cursor = sizeof(uint32_t);
    if (block.size() < sizeof(uint32_t) + RecordSize() || read_little_endian(block) != block.size())
        return false;
    m_block = std::move(block);
    return true;
}

std::span<const uint8_t> WHeskDataIter::NextRecord() const
{
    const size_t size = RecordSize();
    if (size == 0 || m_block.size() < size || m_cursor > m_block.size() - size)
        return {};
    return std::span(m_block).subspan(m_cursor, size);
}

size_t WHeskDataIter::RecordSize() const
{
    switch (m_kind) {
    case Kind::schedule:
    case Kind::other_schedule:
        return 12;
    case Kind::features:
        return 260;
    case Kind::modes:
        return 6;
    case Kind::none:
        break;
    }
    return 0;
}

std::vector<uint8_t> make_data_block(std::span<const uint8_t> records)
{
    const uint32_t length = uint32_t(records.size() + sizeof(uint32_t));
    std::vector<uint8_t> block;
    for (int shift = 0; shift < 32; shift += 8)
        block.push_back(uint8_t(length >> shift));
    block.insert(block.end(), records.begin(), records.end());
    return block;
}

uint32_t read_little_endian(std::span<const uint8_t> bytes)
{
    uint32_t number = 0;
    for (size_t byte = 0; byte < std::min<size_t>(bytes.size(), 4); ++byte)
        number |= uint32_t(bytes[byte]) << (8 * byte);
    return number;
}

std::wstring read_fixed_text(std::span<const uint8_t> field)
{
    return mb_to_w(std::string(field.begin(), std::ranges::find(field, 0)));
}
