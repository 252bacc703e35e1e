#include "tavolin/io/native/record_header.h"

#include <bit>
#include <concepts>

namespace
{

// Reads or writes fields with their high byte first, as told by `direction`.
class field_walk
{
public:
    enum direction { loading, storing };

    field_walk(uint8_t* bytes, direction way) : place_(bytes), way_(way) {}

    template <std::integral Value>
    void operator()(Value& value)
    {
        using bits = std::make_unsigned_t<Value>;
        bits read = 0;
        for (int shift = int(sizeof(Value)) * 8 - 8; shift >= 0; shift -= 8, place_++) {
            if (way_ == storing)
                *place_ = uint8_t(bits(value) >> shift);
            read = bits(read | bits(bits(*place_) << shift));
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
    uint8_t* place_;
    direction way_;
};

void walk_header(record_header& header, field_walk visit)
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

std::array<uint8_t, record_header::size> store_header(const record_header& header)
{
    std::array<uint8_t, record_header::size> bytes;
    record_header copy = header;
    walk_header(copy, {bytes.data(), field_walk::storing});
    return bytes;
}

record_header load_header(const std::array<uint8_t, record_header::size>& bytes)
{
    std::array<uint8_t, record_header::size> copy = bytes;
    record_header header;
    walk_header(header, {copy.data(), field_walk::loading});
    return header;
}
