#include "platform/media/mov_movies.h"

#include "platform/media/movie_frames.h"

#include <algorithm>
#include <cstring>

namespace
{

constexpr uint32_t code(const char (&name)[5])
{
    return uint32_t(uint8_t(name[0])) << 24 | uint32_t(uint8_t(name[1])) << 16 | uint32_t(uint8_t(name[2])) << 8 |
           uint32_t(uint8_t(name[3]));
}

// Reads behind the end are zeros.
class Data
{
public:
    explicit Data(std::vector<uint8_t> bytes) : m_bytes(std::move(bytes)) {}

    uint64_t Number(size_t place, size_t count) const
    {
        uint64_t value = 0;
        for (size_t i = 0; i < count; ++i)
            value = value << 8 | (place + i < m_bytes.size() ? m_bytes[place + i] : 0);
        return value;
    }
    uint32_t Long(size_t place) const { return uint32_t(Number(place, 4)); }
    uint16_t Word(size_t place) const { return uint16_t(Number(place, 2)); }
    size_t size() const { return m_bytes.size(); }
    // Of a table whose entries begin behind a version and their number; no more than there are.
    size_t Entries(size_t start, size_t entry_size) const
    {
        return size() < start ? 0 : std::min<size_t>(Long(start - 4), (size() - start) / entry_size);
    }

private:
    std::vector<uint8_t> m_bytes;
};

class Reader
{
public:
    explicit Reader(std::FILE* file) : m_file(file)
    {
        m_end = fseeko(file, 0, SEEK_END) == 0 ? int64_t(ftello(file)) : 0;
    }

    std::optional<MovTrack> Read()
    {
        bool is_movie = false;
        ForEachAtom(0, m_end, [&](uint32_t type, int64_t start, int64_t end) {
            constexpr uint32_t outer[] = {code("ftyp"), code("moov"), code("mdat"), code("wide"),
                                          code("free"), code("skip"), code("pnot"), code("uuid")};
            is_movie = is_movie || std::ranges::find(outer, type) != std::end(outer);
            if (type == code("moov"))
                ReadMovie(start, end);
            return is_movie;
        });
        return is_movie ? std::optional(std::move(m_found)) : std::nullopt;
    }

private:
    // Calls visit(type, start of the data, its end) until it answers false.
    template <class Visit>
    void ForEachAtom(int64_t start, int64_t end, Visit visit) const
    {
        while (start + 8 <= end) {
            const Data header = Bytes(start, std::min<int64_t>(end, start + 16));
            int64_t size = header.Long(0), header_size = 8;
            if (size == 0) { // the last one
                size = end - start;
            } else if (size == 1) {
                size = int64_t(std::min<uint64_t>(header.Number(8, 8), INT64_MAX / 2));
                header_size = 16;
            }
            if (size < header_size)
                return;
            if (!visit(header.Long(4), start + header_size, std::min(start + size, end)))
                return;
            start += size;
        }
    }

    Data Bytes(int64_t start, int64_t end) const
    {
        constexpr int64_t most = 64 << 20; // more than the tables of any movie need
        std::vector<uint8_t> bytes(size_t(std::clamp<int64_t>(end - start, 0, most)));
        bytes.resize(fseeko(m_file, start, SEEK_SET) == 0 ? std::fread(bytes.data(), 1, bytes.size(), m_file) : 0);
        return Data(std::move(bytes));
    }

    void ReadMovie(int64_t start, int64_t end)
    {
        ForEachAtom(start, end, [&](uint32_t type, int64_t from, int64_t to) {
            if (type == code("trak") && m_found.codec == 0) {
                m_track = {};
                ReadTrack(from, to);
                if (m_track.is_video)
                    TakeTrack();
            }
            return true;
        });
    }

    void ReadTrack(int64_t start, int64_t end)
    {
        ForEachAtom(start, end, [&](uint32_t type, int64_t from, int64_t to) {
            switch (type) {
            case code("mdia"):
            case code("minf"):
            case code("stbl"):
                ReadTrack(from, to);
                break;
            case code("hdlr"): { // of the media, and perhaps one of its data
                const Data handler = Bytes(from, to);
                m_track.is_video = m_track.is_video || handler.Long(8) == code("vide");
                break;
            }
            case code("mdhd"): {
                const Data header = Bytes(from, to);
                m_track.time_scale = header.Long(header.Word(0) >> 8 == 1 ? 20 : 12);
                break;
            }
            case code("stsd"):
                m_track.description = Bytes(from, to);
                break;
            case code("stts"):
                m_track.durations = Bytes(from, to);
                break;
            case code("stsc"):
                m_track.chunk_lengths = Bytes(from, to);
                break;
            case code("stsz"):
                m_track.sizes = Bytes(from, to);
                break;
            case code("stco"):
            case code("co64"):
                m_track.chunks = Bytes(from, to);
                m_track.offset_size = type == code("co64") ? 8 : 4;
                break;
            }
            return true;
        });
    }

    void TakeTrack()
    {
        constexpr size_t first_description = 8;
        m_found.codec = m_track.description.Long(first_description + 4);
        m_found.info.width = m_track.description.Word(first_description + 32);
        m_found.info.height = m_track.description.Word(first_description + 34);
        m_found.bits = m_track.description.Word(first_description + 82);
        PlaceFrames();
        m_found.info.frame_count = int32_t(m_found.frames.size());
        if (const uint32_t duration = m_track.durations.Long(12))
            m_found.info.frames_per_second = double(m_track.time_scale) / duration;
    }

    // Frames lie together in chunks. A table tells how many, from which chunk on.
    void PlaceFrames()
    {
        const uint32_t size_of_all = m_track.sizes.Long(4);
        const size_t count =
            size_of_all ? size_t(m_track.sizes.Long(8)) : m_track.sizes.Entries(12, 4); // checked with each place
        const size_t chunks = m_track.chunks.Entries(8, m_track.offset_size),
                     runs = m_track.chunk_lengths.Entries(8, 12);
        size_t run = 0;
        for (size_t chunk = 0; chunk < chunks && runs > 0; ++chunk) {
            while (run + 1 < runs && m_track.chunk_lengths.Long(8 + 12 * (run + 1)) <= chunk + 1)
                ++run;
            auto place = int64_t(m_track.chunks.Number(8 + chunk * m_track.offset_size, m_track.offset_size));
            const uint32_t length = m_track.chunk_lengths.Long(8 + 12 * run + 4);
            for (uint32_t i = 0; i < length && m_found.frames.size() < count; ++i) {
                const uint32_t size = size_of_all ? size_of_all : m_track.sizes.Long(12 + 4 * m_found.frames.size());
                if (place < 0 || place + size > m_end)
                    return; // cut off
                m_found.frames.push_back({place, size});
                place += size;
            }
        }
    }

    struct Track {
        bool is_video = false;
        uint32_t time_scale = 0;
        Data description{{}}, durations{{}}, chunk_lengths{{}}, sizes{{}}, chunks{{}};
        size_t offset_size = 4;
    };

    std::FILE* const m_file;
    int64_t m_end;
    Track m_track;
    MovTrack m_found;
};

// Rows begin at the top, with the high byte first.
bool decode_plain(const std::vector<uint8_t>& bytes, MovieFrame& frame)
{
    const size_t pixel = size_t(frame.bits) / 8, row = bytes.size() / size_t(frame.height);
    if (row < pixel * size_t(frame.width))
        return false;
    frame.rows.resize(size_t(frame.row_bytes()) * size_t(frame.height));
    for (int32_t v = 0; v < frame.height; ++v) {
        const uint8_t* from = &bytes[size_t(v) * row];
        uint8_t* to = &frame.rows[size_t(frame.height - 1 - v) * size_t(frame.row_bytes())];
        for (int32_t h = 0; h < frame.width; ++h, from += pixel, to += pixel)
            std::reverse_copy(from, from + pixel, to);
    }
    return true;
}

constexpr uint32_t plain = code("raw ");

} // namespace

bool MovTrack::IsPlain() const
{
    return codec == plain;
}

bool MovTrack::CanDecode() const
{
    constexpr uint32_t with_jpeg[] = {code("jpeg"), code("mjpa"), code("MJPG"), code("mjpg")};
    return std::ranges::find(with_jpeg, codec) != std::end(with_jpeg) ||
           (IsPlain() && (bits == 16 || bits == 24 || bits == 32));
}

bool MovTrack::Decode(const std::vector<uint8_t>& bytes, MovieFrame& frame) const
{
    return IsPlain() ? decode_plain(bytes, frame) : decode_jpeg_frame(bytes, frame);
}

std::optional<MovTrack> read_mov_structure(std::FILE* file)
{
    return Reader(file).Read();
}
