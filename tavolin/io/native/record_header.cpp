#include "tavolin/io/native/record_header.h"

#include <bit>
#include <concepts>

namespace
{

// Reads or writes fields with their high byte first, as told by `Direction`.
class FieldWalk
{
public:
    enum Direction { loading, storing };

    FieldWalk(uint8_t* bytes, Direction way) : m_place(bytes), m_way(way) {}

    template <std::integral Value>
    void operator()(Value& value)
    {
        using Bits = std::make_unsigned_t<Value>;
        Bits read = 0;
        for (int shift = int(sizeof(Value)) * 8 - 8; shift >= 0; shift -= 8, m_place++) {
            if (m_way == storing)
                *m_place = uint8_t(Bits(value) >> shift);
            read = Bits(read | Bits(Bits(*m_place) << shift));
        }
        value = Value(read);
    }

    void operator()(float& value)
    {
        uint32_t bits = std::bit_cast<uint32_t>(value);
        (*this)(bits);
        value = std::bit_cast<float>(bits);
    }

private:
    uint8_t* m_place;
    Direction m_way;
};

void walk_header(RecordHeader& header, FieldWalk visit)
{
    visit(header.version);
    visit(header.height);
    visit(header.width);
    visit(header.flags);
    visit(header.kind);
    visit(header.levels);
    for (uint32_t& channel : header.channels)
        visit(channel);
    visit(header.channel_table);
    visit(header.opacity);
    visit(header.resolution_fraction);
    visit(header.table_entries);
    visit(header.top);
    visit(header.left);
    visit(header.value);
    visit(header.wet.top);
    visit(header.wet.left);
    visit(header.wet.bottom);
    visit(header.wet.right);
    visit(header.resources);
    visit(header.next);
    visit(header.link);
}

} // namespace

std::array<uint8_t, RecordHeader::size> store_header(const RecordHeader& header)
{
    std::array<uint8_t, RecordHeader::size> bytes;
    RecordHeader copy = header;
    walk_header(copy, {bytes.data(), FieldWalk::storing});
    return bytes;
}

RecordHeader load_header(const std::array<uint8_t, RecordHeader::size>& bytes)
{
    std::array<uint8_t, RecordHeader::size> copy = bytes;
    RecordHeader header;
    walk_header(header, {copy.data(), FieldWalk::loading});
    return header;
}
