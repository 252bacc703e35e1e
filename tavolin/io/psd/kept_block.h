#pragma once

#include <cstdint>
#include <iosfwd>

struct picture;

// What this program keeps behind the layers of a PSD file stands in blocks that others pass over. They begin with the
// checksum of all layers that other programs see, and count as long as these are the same.
class PsdKeptBlock
{
public:
    PsdKeptBlock(std::ostream& stream, uint32_t key);

    // At the end of the stream. A block that could not be completed stays, too, but counts for no layers.
    void Finish(uint32_t checksum, bool is_complete);

private:
    void WriteHead(int64_t size, uint32_t checksum);

    std::ostream& m_stream;
    const uint32_t m_key;
    const int64_t m_start;
};

// What a picture's paint, relief and mask may take in a file, however they are packed.
int64_t most_bytes_of(const picture& object);
