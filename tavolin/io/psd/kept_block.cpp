#include "tavolin/io/psd/kept_block.h"

#include "riplib/picture_database.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/picture.h"
#include "tavolin/io/psd/channel_data.h"

#include <ostream>

namespace
{

constexpr int64_t head_size = 12;

// Tiles of one value take next to nothing.
int64_t most_bytes(const picture_database& database)
{
    int64_t bytes = 0;
    if (database_ref_is_valid(database))
        for (int i = 0; i < database->GetXTiles() * database->GetYTiles(); i++)
            bytes += database->GetTileControl(i)->IsConstant() ? 0 : tile_bytes;
    return bytes;
}

} // namespace

PsdKeptBlock::PsdKeptBlock(std::ostream& stream, uint32_t key) : m_stream(stream), m_key(key), m_start(stream.tellp())
{
    WriteHead(0, 0);
}

void PsdKeptBlock::WriteHead(int64_t size, uint32_t checksum)
{
    BigEndianWriter head;
    head.Add(uint32_t('8BIM'));
    head.Add(m_key);
    head.Add(uint32_t(size));
    head.Add(checksum);
    write_bytes(m_stream, head.bytes());
}

void PsdKeptBlock::Finish(uint32_t checksum, bool is_complete)
{
    m_stream.seekp(0, std::ios::end);
    const int64_t content = m_start + head_size;
    write_bytes(m_stream, std::vector<uint8_t>(size_t(-(int64_t(m_stream.tellp()) - content) & 3)));
    const int64_t end = m_stream.tellp();
    m_stream.seekp(m_start);
    WriteHead(end - content, is_complete ? checksum : ~checksum);
    m_stream.seekp(end);
}

int64_t most_bytes_of(const picture& object)
{
    constexpr int64_t room_for_lengths = 0x10000, repeated = 64; // bytes of a row become two, at worst
    const int64_t whole = int64_t(object.height) * object.width * 4;
    int64_t bytes = room_for_lengths + most_bytes(object.pixels) + most_bytes(object.depth_plane);
    if (object.layer_mask)
        bytes += most_bytes(object.layer_mask->database);
    return bytes + bytes / 64 + whole / repeated * 2;
}
