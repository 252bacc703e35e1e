#include "platform/media/movies.h"

#include "platform/media/mov_movies.h"
#include "platform/media/movie_frames.h"
#include "platform/toolbox/paths.h"
#include <algorithm>
#include <array>
#include <cstring>
#include <filesystem>
#include <sstream>
#include <system_error>

// AVI files are chunks: four characters, a size in 32 bits with the low byte first, and as many bytes, padded to an
// even number. LIST and RIFF chunks hold a type of four characters and further chunks.

namespace
{

constexpr uint32_t tag(const char (&name)[5])
{
    return uint32_t(uint8_t(name[0])) | uint32_t(uint8_t(name[1])) << 8 | uint32_t(uint8_t(name[2])) << 16 |
           uint32_t(uint8_t(name[3])) << 24;
}

constexpr uint32_t uncompressed = 0;
constexpr int32_t largest_side = 16382;

bool is_size(int32_t width, int32_t height)
{
    return width > 0 && height > 0 && width <= largest_side && height <= largest_side;
}

class Fields
{
public:
    void Add16(uint32_t value) { Add(value, 2); }
    void Add32(uint32_t value) { Add(value, 4); }
    void AddTag(const char (&name)[5]) { Add32(tag(name)); }
    void Skip(size_t count) { m_bytes.resize(m_bytes.size() + count); }
    void Set32(size_t place, uint32_t value)
    {
        for (size_t i = 0; i < 4; i++)
            m_bytes[place + i] = uint8_t(value >> 8 * i);
    }
    const std::vector<uint8_t>& bytes() const { return m_bytes; }
    size_t size() const { return m_bytes.size(); }

private:
    void Add(uint32_t value, int count)
    {
        for (int i = 0; i < count; i++)
            m_bytes.push_back(uint8_t(value >> 8 * i));
    }

    std::vector<uint8_t> m_bytes;
};

uint32_t read32(const std::vector<uint8_t>& bytes, size_t place)
{
    uint32_t value = 0;
    for (size_t i = 0; i < 4 && place + i < bytes.size(); i++)
        value |= uint32_t(bytes[place + i]) << 8 * i;
    return value;
}

uint16_t read16(const std::vector<uint8_t>& bytes, size_t place)
{
    return uint16_t(read32(bytes, place));
}

bool read_at(std::FILE* file, int64_t place, void* bytes, size_t count)
{
    return fseeko(file, place, SEEK_SET) == 0 && std::fread(bytes, 1, count, file) == count;
}

int64_t length_of(std::FILE* file)
{
    return fseeko(file, 0, SEEK_END) == 0 ? int64_t(ftello(file)) : 0;
}

// Calls visit(tag, start of the data, size, type of a list) for each chunk between two places, until it answers
// false. A chunk that is cut off ends at the end; one without a name is room that a download left unfilled.
template <class Visit>
void for_each_chunk(std::FILE* file, int64_t start, int64_t end, Visit visit)
{
    while (start + 8 <= end) {
        std::vector<uint8_t> header(12);
        if (!read_at(file, start, header.data(), 8) || read32(header, 0) == 0)
            return;
        const int64_t size = std::min<int64_t>(read32(header, 4), end - start - 8);
        if (size >= 4)
            read_at(file, start + 8, &header[8], 4);
        if (!visit(read32(header, 0), start + 8, size, read32(header, 8)))
            return;
        start += 8 + size + size % 2;
    }
}

} // namespace

// --- Reading

std::unique_ptr<MovieReader> MovieReader::Open(const std::wstring& path)
{
    std::unique_ptr<MovieReader> reader(new MovieReader);
    reader->m_file = std::fopen(wide_to_utf8(path).c_str(), "rb");
    if (reader->m_file && (reader->ReadMovStructure() || reader->ReadStructure()))
        return reader;
    return nullptr;
}

MovieReader::MovieReader() = default;

MovieReader::~MovieReader()
{
    if (m_file)
        std::fclose(m_file);
}

bool MovieReader::ReadMovStructure()
{
    std::optional<MovTrack> track = read_mov_structure(m_file);
    if (!track)
        return false;
    m_mov = std::make_unique<MovTrack>(std::move(*track));
    m_info = m_mov->info;
    m_has_video = m_mov->codec != 0;
    m_format.width = m_info.width;
    m_format.height = m_info.height;
    for (const MovTrack::Frame& frame : m_mov->frames)
        m_frames.push_back({frame.offset, frame.size});
    m_can_decode = m_mov->CanDecode() && is_size(m_format.width, m_format.height);
    m_format.bits = m_mov->IsPlain() ? m_mov->bits : 24;
    return true;
}

bool MovieReader::ReadStructure()
{
    int stream = -1; // the first one with pictures
    int streams = 0;
    uint32_t stream_type = 0;
    bool is_movie = false;
    int depth = 0;

    const auto read_bytes = [&](int64_t start, int64_t size) {
        std::vector<uint8_t> bytes(size_t(std::min<int64_t>(size, 4096)));
        read_at(m_file, start, bytes.data(), bytes.size());
        return bytes;
    };
    const auto read_format = [&](const std::vector<uint8_t>& header) {
        const auto height = int32_t(read32(header, 8));
        m_top_down = height < 0;
        m_format.width = int32_t(read32(header, 4));
        m_format.height = height == INT32_MIN ? 0 : std::abs(height); // 0 is refused
        m_format.bits = read16(header, 14);
        m_compression = read32(header, 16);
        const size_t colours = std::min<size_t>(read32(header, 32) ? read32(header, 32) : 256, 256);
        for (size_t i = 0; m_format.bits == 8 && i < colours; i++)
            m_format.palette.push_back(read32(header, read32(header, 0) + 4 * i));
    };
    const auto is_frame = [&](uint32_t name) {
        const uint32_t number = (name & 0xFF) * 10 + (name >> 8 & 0xFF) - '0' * 11;
        const uint32_t kind = name >> 16;
        return int(number) == stream && (kind == ('d' | 'b' << 8) || kind == ('d' | 'c' << 8));
    };

    const std::function<bool(uint32_t, int64_t, int64_t, uint32_t)> visit = [&](uint32_t name, int64_t start,
                                                                                int64_t size, uint32_t type) {
        if (name == tag("RIFF") || name == tag("LIST")) {
            is_movie = is_movie || (name == tag("RIFF") && type == tag("AVI "));
            constexpr int deepest = 6;
            if (is_movie && size >= 4 && depth < deepest) {
                depth++;
                for_each_chunk(m_file, start + 4, start + size, visit);
                depth--;
            }
            return is_movie;
        }
        if (name == tag("avih")) {
            const auto header = read_bytes(start, size);
            const uint32_t microseconds = read32(header, 0);
            m_info = {int32_t(read32(header, 32)), int32_t(read32(header, 36)), int32_t(read32(header, 16)),
                      microseconds ? 1e6 / microseconds : 0};
        } else if (name == tag("strh")) {
            stream_type = read32(read_bytes(start, size), 0);
            if (stream_type == tag("vids") && stream < 0)
                stream = streams;
            streams++;
        } else if (name == tag("strf") && stream == streams - 1 && stream_type == tag("vids")) {
            read_format(read_bytes(start, size));
        } else if (stream >= 0 && is_frame(name)) {
            m_frames.push_back({start, uint32_t(size)});
        }
        return true;
    };
    for_each_chunk(m_file, 0, length_of(m_file), visit);

    m_has_video = stream >= 0;
    const bool known_depth = m_format.bits == 8 || m_format.bits == 16 || m_format.bits == 24 || m_format.bits == 32;
    m_can_decode = m_has_video && is_size(m_format.width, m_format.height) &&
                   ((m_compression == uncompressed && known_depth) || m_compression == tag("MJPG"));
    if (m_compression == tag("MJPG"))
        m_format.bits = 24;
    return is_movie;
}

bool MovieReader::ReadFrame(int32_t index, MovieFrame& frame)
{
    if (!m_can_decode || index < 0 || size_t(index) >= m_frames.size())
        return false;
    while (index > 0 && m_frames[size_t(index)].size == 0) // the same picture again
        index--;
    const Chunk& chunk = m_frames[size_t(index)];
    frame = m_format;
    std::vector<uint8_t> bytes(chunk.size);
    if (!read_at(m_file, chunk.offset, bytes.data(), bytes.size()))
        return false;
    if (m_mov)
        return m_mov->Decode(bytes, frame);
    if (m_compression != uncompressed)
        return decode_jpeg_frame(bytes, frame);
    const auto row = size_t(frame.row_bytes()), height = size_t(frame.height);
    if (bytes.size() < row * height)
        return false;
    frame.rows.resize(row * height);
    for (size_t i = 0; i < height; i++)
        std::memcpy(&frame.rows[(m_top_down ? height - 1 - i : i) * row], &bytes[i * row], row);
    return true;
}

// --- Writing

namespace
{

constexpr size_t info_list_end = 12 + 8 + 4 + 8 + 56 + 8 + 4 + 8 + 56 + 8 + 40 + 8 + 14;
constexpr size_t movie_list_start = info_list_end + 8; // where offsets count from
constexpr int64_t largest_file = 0xFFFF'0000;          // sizes have 32 bits

class AviWriter : public MovieWriter
{
public:
    AviWriter(const std::string& path, const Form& form) : m_file(path), m_form(form) { m_file.Write(Headers()); }

    bool Good() const { return m_file.Good(); }
    bool WriteFrame(const uint8_t* rows) override;
    bool Finish() override;

private:
    struct Chunk {
        uint32_t offset; // from the list of frames
        uint32_t size;
    };
    std::vector<uint8_t> Headers() const;
    uint32_t FrameTag() const;

    FileReplacement m_file;
    const Form m_form;
    std::vector<Chunk> m_frames;
    uint32_t m_frames_end = 4; // behind the name of their list
    uint32_t m_largest_frame = 0;
};

std::vector<uint8_t> AviWriter::Headers() const
{
    const auto frames = uint32_t(m_frames.size());
    const auto width = uint32_t(m_form.width), height = uint32_t(m_form.height),
               rate = uint32_t(m_form.frames_per_second);
    const uint32_t image_bytes = (3 * width + 3) / 4 * 4 * height;
    const bool compressed = m_form.compression == MovieCompression::Jpeg;
    constexpr char title[14] = "Daubery Video";
    constexpr uint32_t has_index = 0x10;

    Fields header;
    header.AddTag("RIFF");
    header.Add32(uint32_t(info_list_end - 8 + 8 + m_frames_end + 8 + frames * 16));
    header.AddTag("AVI ");
    header.AddTag("LIST");
    header.Add32(uint32_t(info_list_end - 12 - 8));
    header.AddTag("hdrl");
    header.AddTag("avih");
    header.Add32(56);
    header.Add32(1000000 / rate);
    header.Add32(uint32_t(std::min<uint64_t>(uint64_t(m_largest_frame) * rate, UINT32_MAX)));
    header.Add32(0);
    header.Add32(has_index);
    header.Add32(frames);
    header.Add32(0);
    header.Add32(1); // stream
    header.Add32(m_largest_frame);
    header.Add32(width);
    header.Add32(height);
    header.Skip(16);

    header.AddTag("LIST");
    header.Add32(4 + 8 + 56 + 8 + 40 + 8 + sizeof title);
    header.AddTag("strl");
    header.AddTag("strh");
    header.Add32(56);
    header.AddTag("vids");
    header.Add32(compressed ? tag("MJPG") : tag("DIB "));
    header.Skip(12);
    header.Add32(1);
    header.Add32(rate);
    header.Add32(0);
    header.Add32(frames);
    header.Add32(m_largest_frame);
    header.Add32(0xFFFFFFFF); // no quality of its own
    header.Skip(8);
    header.Add16(width);
    header.Add16(height);

    header.AddTag("strf");
    header.Add32(40);
    header.Add32(40);
    header.Add32(width);
    header.Add32(height);
    header.Add16(1);
    header.Add16(24);
    header.Add32(compressed ? tag("MJPG") : uncompressed);
    header.Add32(image_bytes);
    header.Skip(16);

    header.AddTag("strn");
    header.Add32(sizeof title);
    for (size_t i = 0; i < sizeof title; i += 2)
        header.Add16(uint8_t(title[i]) | uint32_t(uint8_t(title[i + 1])) << 8);

    header.AddTag("LIST");
    header.Add32(m_frames_end);
    header.AddTag("movi");
    return header.bytes();
}

bool AviWriter::WriteFrame(const uint8_t* rows)
{
    std::string encoded;
    std::span<const uint8_t> bytes(rows, size_t(3 * m_form.width + 3) / 4 * 4 * size_t(m_form.height));
    if (m_form.compression == MovieCompression::Jpeg) {
        encoded = encode_jpeg_frame(rows, m_form.width, m_form.height);
        if (encoded.empty())
            return false;
        encoded.resize((encoded.size() + 1) / 2 * 2); // chunks begin at even places
        bytes = {reinterpret_cast<const uint8_t*>(encoded.data()), encoded.size()};
    }
    constexpr size_t index_entry = 16;
    const auto end =
        int64_t(movie_list_start + m_frames_end + 8 + bytes.size() + 8 + index_entry * (m_frames.size() + 1));
    if (end > largest_file)
        return false;
    Fields chunk;
    chunk.Add32(FrameTag());
    chunk.Add32(uint32_t(bytes.size()));
    m_file.Write(chunk.bytes());
    m_file.Write(bytes);
    m_frames.push_back({m_frames_end, uint32_t(bytes.size())});
    m_frames_end += uint32_t(8 + bytes.size());
    m_largest_frame = std::max(m_largest_frame, uint32_t(bytes.size()));
    return m_file.Good();
}

uint32_t AviWriter::FrameTag() const
{
    return m_form.compression == MovieCompression::Jpeg ? tag("00dc") : tag("00db");
}

bool AviWriter::Finish()
{
    constexpr uint32_t key_frame = 0x10;
    Fields index;
    index.AddTag("idx1");
    index.Add32(uint32_t(m_frames.size() * 16));
    for (const Chunk& frame : m_frames) {
        index.Add32(FrameTag());
        index.Add32(key_frame);
        index.Add32(frame.offset);
        index.Add32(frame.size);
    }
    m_file.Write(index.bytes());
    m_file.WriteAt(0, Headers());
    return m_file.Finish();
}

} // namespace

std::unique_ptr<MovieWriter> MovieWriter::Create(const std::wstring& path, const Form& form)
{
    if (!is_size(form.width, form.height) || form.frames_per_second < 1)
        return nullptr;
    if (form.container == MovieContainer::Mov)
        return create_mov_writer(wide_to_utf8(path), form);
    auto writer = std::make_unique<AviWriter>(wide_to_utf8(path), form);
    return writer->Good() ? std::move(writer) : nullptr;
}
