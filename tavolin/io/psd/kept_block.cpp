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

psd_kept_block::psd_kept_block(std::ostream& stream, uint32_t key) : stream_(stream), key_(key), start_(stream.tellp())
{
    WriteHead(0, 0);
}

void psd_kept_block::WriteHead(int64_t size, uint32_t checksum)
{
    big_endian_writer head;
    head.Add(uint32_t('8BIM'));
    head.Add(key_);
    head.Add(uint32_t(size));
    head.Add(checksum);
    write_bytes(stream_, head.bytes());
}

void psd_kept_block::Finish(uint32_t checksum, bool is_complete)
{
    stream_.seekp(0, std::ios::end);
    const int64_t content = start_ + head_size;
    write_bytes(stream_, std::vector<uint8_t>(size_t(-(int64_t(stream_.tellp()) - content) & 3)));
    const int64_t end = stream_.tellp();
    stream_.seekp(start_);
    WriteHead(end - content, is_complete ? checksum : ~checksum);
    stream_.seekp(end);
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
