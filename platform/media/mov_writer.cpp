#include "platform/media/mov_movies.h"

#include "platform/media/movie_frames.h"

#include <algorithm>

namespace
{

constexpr uint32_t time_scale = 600; // units a second
constexpr int64_t frames_start = 16; // behind the header of their atom

class Atoms
{
public:
    Atoms& Name(const char (&name)[5])
    {
        m_bytes.insert(m_bytes.end(), name, name + 4);
        return *this;
    }
    Atoms& Add(uint64_t value, int size = 4)
    {
        for (int i = size; i-- > 0;)
            m_bytes.push_back(uint8_t(value >> 8 * i));
        return *this;
    }
    Atoms& Skip(size_t count)
    {
        m_bytes.resize(m_bytes.size() + count);
        return *this;
    }

    // An atom; `fill` adds what it holds.
    template <class Fill>
    Atoms& Atom(const char (&name)[5], Fill fill)
    {
        const size_t start = m_bytes.size();
        Add(0).Name(name);
        fill();
        const size_t size = m_bytes.size() - start;
        for (size_t i = 0; i < 4; ++i)
            m_bytes[start + i] = uint8_t(size >> 8 * (3 - i));
        return *this;
    }
    const std::vector<uint8_t>& bytes() const { return m_bytes; }

private:
    std::vector<uint8_t> m_bytes;
};

void add_matrix(Atoms& atoms)
{
    for (const uint32_t value : {0x10000u, 0u, 0u, 0u, 0x10000u, 0u, 0u, 0u, 0x40000000u})
        atoms.Add(value);
}

class MovWriter : public MovieWriter
{
public:
    MovWriter(const std::string& path, const Form& form) : m_file(path), m_form(form) { m_file.Write(FramesHeader()); }

    bool Good() const { return m_file.Good(); }

    bool WriteFrame(const uint8_t* rows) override
    {
        const std::string frame =
            IsCompressed() ? encode_jpeg_frame(rows, m_form.width, m_form.height) : PlainFrame(rows);
        if (frame.empty())
            return false;
        m_file.Write({reinterpret_cast<const uint8_t*>(frame.data()), frame.size()});
        m_sizes.push_back(uint32_t(frame.size()));
        m_frames_bytes += int64_t(frame.size());
        return m_file.Good();
    }

    bool Finish() override
    {
        m_file.Write(Movie());
        m_file.WriteAt(0, FramesHeader());
        return m_file.Finish();
    }

private:
    bool IsCompressed() const { return m_form.compression == MovieCompression::Jpeg; }

    // Red first, from the top; rows have an even number of bytes.
    std::string PlainFrame(const uint8_t* rows) const
    {
        const size_t from_row = size_t(3 * m_form.width + 3) / 4 * 4, to_row = size_t(3 * m_form.width + 1) / 2 * 2;
        std::string frame(to_row * size_t(m_form.height), '\0');
        for (size_t v = 0; v < size_t(m_form.height); ++v) {
            const uint8_t* from = rows + (size_t(m_form.height) - 1 - v) * from_row;
            char* to = &frame[v * to_row];
            for (int32_t h = 0; h < m_form.width; ++h, from += 3, to += 3)
                std::reverse_copy(from, from + 3, to);
        }
        return frame;
    }

    // With a size of 64 bits: movies can be large.
    std::vector<uint8_t> FramesHeader() const
    {
        return Atoms().Add(1).Name("mdat").Add(uint64_t(frames_start + m_frames_bytes), 8).bytes();
    }

    std::vector<uint8_t> Movie() const
    {
        const auto frame_time = time_scale / uint32_t(m_form.frames_per_second);
        const auto duration = uint32_t(m_sizes.size()) * frame_time;
        const auto width = uint32_t(m_form.width), height = uint32_t(m_form.height);
        Atoms to;
        to.Atom("moov", [&] {
            to.Atom("mvhd", [&] {
                to.Skip(12).Add(time_scale).Add(duration).Add(0x10000).Add(0x100, 2).Skip(10);
                add_matrix(to);
                to.Skip(24).Add(2); // the number of the next track
            });
            to.Atom("trak", [&] {
                to.Atom("tkhd", [&] {
                    constexpr uint32_t enabled = 0xF;
                    to.Add(enabled).Skip(8).Add(1).Skip(4).Add(duration).Skip(16);
                    add_matrix(to);
                    to.Add(width << 16).Add(height << 16);
                });
                to.Atom("edts", [&] { to.Atom("elst", [&] { to.Add(0).Add(1).Add(duration).Add(0).Add(0x10000); }); });
                to.Atom("mdia", [&] { AddMedia(to, frame_time, duration); });
            });
        });
        return to.bytes();
    }

    void AddMedia(Atoms& to, uint32_t frame_time, uint32_t duration) const
    {
        constexpr uint32_t in_this_file = 1;
        const auto handler = [&to](const char(&type)[5], const char(&kind)[5]) {
            to.Atom("hdlr", [&] { to.Add(0).Name(type).Name(kind).Skip(13); });
        };
        to.Atom("mdhd", [&] { to.Skip(12).Add(time_scale).Add(duration).Skip(4); });
        handler("mhlr", "vide");
        to.Atom("minf", [&] {
            to.Atom("vmhd", [&] { to.Add(1).Add(0x40, 2).Add(0x8000, 2).Add(0x8000, 2).Add(0x8000, 2); });
            handler("dhlr", "alis");
            to.Atom("dinf",
                    [&] { to.Atom("dref", [&] { to.Add(0).Add(1).Atom("alis", [&] { to.Add(in_this_file); }); }); });
            to.Atom("stbl", [&] { AddTables(to, frame_time); });
        });
    }

    // All frames stand in one chunk.
    void AddTables(Atoms& to, uint32_t frame_time) const
    {
        const auto count = uint32_t(m_sizes.size());
        to.Atom("stsd", [&] {
            to.Add(0).Add(1);
            const auto description = [&] {
                constexpr uint32_t usual_quality = 0x200, resolution = 72 << 16;
                to.Skip(6).Add(1, 2).Skip(12).Add(usual_quality);
                to.Add(uint32_t(m_form.width), 2).Add(uint32_t(m_form.height), 2).Add(resolution).Add(resolution);
                to.Skip(4).Add(1, 2).Skip(32).Add(24, 2).Add(0xFFFF, 2);
            };
            IsCompressed() ? to.Atom("jpeg", description) : to.Atom("raw ", description);
        });
        to.Atom("stts", [&] { to.Add(0).Add(1).Add(count).Add(frame_time); });
        to.Atom("stsc", [&] { to.Add(0).Add(1).Add(1).Add(count).Add(1); });
        to.Atom("stsz", [&] {
            to.Add(0).Add(0).Add(count);
            for (const uint32_t size : m_sizes)
                to.Add(size);
        });
        to.Atom("stco", [&] { to.Add(0).Add(1).Add(frames_start); });
    }

    FileReplacement m_file;
    const Form m_form;
    std::vector<uint32_t> m_sizes;
    int64_t m_frames_bytes = 0;
};

} // namespace

std::unique_ptr<MovieWriter> create_mov_writer(const std::string& path, const MovieWriter::Form& form)
{
    auto writer = std::make_unique<MovWriter>(path, form);
    return writer->Good() ? std::move(writer) : nullptr;
}
