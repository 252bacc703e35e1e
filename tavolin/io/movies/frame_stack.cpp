#include "tavolin/io/movies/frame_stack.h"

#include "platform/toolbox/paths.h"
#include "platform/toolbox/replace_file.h"
#include "tavolin/base/files/file_turn.h"
#include "tavolin/document/documents.h"

#include <algorithm>
#include <bit>
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <new>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

// The header holds 32 bits for the number of frames, 16 each for height, width, a mark and the kind, 32 each for the
// place of the first frame and the bytes of one. The mark is 0 in files whose values have their high byte first.
//
// A frame that changes is written behind the last one first, and a note behind that, which tells its place. Whoever
// opens the file finishes what a crash has left there.

namespace
{

constexpr size_t header_size = 20;
constexpr size_t mark_place = 8;
constexpr uint16_t low_byte_first = 0xFFFF;

struct PendingFrame {
    char mark[8] = {'P', 'E', 'N', 'D', 'I', 'N', 'G', ' '};
    int32_t index = 0;
    int32_t count = 0; // of frames before it
};

template <class Record>
std::span<uint8_t> bytes_of(Record& record)
{
    return {reinterpret_cast<uint8_t*>(&record), sizeof record};
}

int bytes_per_pixel(FrameKind kind)
{
    switch (kind) {
    case FrameKind::Full:
        return 4;
    case FrameKind::Thousands:
        return 2;
    default:
        return 1;
    }
}

bool read_bytes(int file, int64_t place, std::span<uint8_t> bytes)
{
    while (!bytes.empty()) {
        const ssize_t count = pread(file, bytes.data(), bytes.size(), place);
        if (count <= 0)
            return false;
        bytes = bytes.subspan(size_t(count));
        place += count;
    }
    return true;
}

bool write_bytes(int file, int64_t place, std::span<const uint8_t> bytes)
{
    while (!bytes.empty()) {
        const ssize_t count = pwrite(file, bytes.data(), bytes.size(), place);
        if (count <= 0)
            return false;
        bytes = bytes.subspan(size_t(count));
        place += count;
    }
    return true;
}

// A disk that was unplugged still takes what is written, and loses it. Not every file system can tell.
bool reaches_disk(int file)
{
    return fdatasync(file) == 0 || errno == EINVAL;
}

// In the byte order of the file.
template <class Value>
Value ordered(Value value, bool high_byte_first)
{
    if (high_byte_first != (std::endian::native == std::endian::big)) {
        auto* const bytes = reinterpret_cast<uint8_t*>(&value);
        std::reverse(bytes, bytes + sizeof value);
    }
    return value;
}

template <class Value>
void swap_each(std::span<uint8_t> bytes)
{
    for (size_t i = 0; i + sizeof(Value) <= bytes.size(); i += sizeof(Value))
        std::reverse(&bytes[i], &bytes[i] + sizeof(Value));
}

// --- Pixels of the smaller kinds

uint16_t to_thousands(uint32_t pixel)
{
    return uint16_t(pixel >> 16 & 0x8000) | uint16_t(pixel >> 9 & 0x7C00) | uint16_t(pixel >> 6 & 0x3E0) |
           uint16_t(pixel >> 3 & 0x1F);
}

constexpr uint8_t cube_black = 255; // and not the last colour of the cube

uint8_t to_cube(uint32_t pixel)
{
    const auto level = [pixel](int shift) { return 5 - int((5 * (pixel >> shift & 0xFF) + 127) / 255); };
    const int index = 36 * level(16) + 6 * level(8) + level(0);
    return uint8_t(index == 215 ? cube_black : index);
}

uint32_t from_cube(uint8_t index)
{
    if (index >= 215)
        return 0xFF000000;
    const auto channel = [](int level) { return uint32_t(5 - level) * 0x33; };
    return 0xFF000000 | channel(index / 36) << 16 | channel(index / 6 % 6) << 8 | channel(index % 6);
}

uint8_t to_grey(uint32_t pixel)
{
    return uint8_t(((pixel >> 16 & 0xFF) + (pixel >> 8 & 0xFF) + (pixel & 0xFF) + 1) / 3);
}

} // namespace

uint32_t pixel_from_thousands(uint16_t pixel)
{
    const auto channel = [pixel](int shift) { return uint32_t((pixel >> shift & 0x1F) * 33 >> 2); };
    return (pixel & 0x8000 ? 0xFF000000 : 0) | channel(10) << 16 | channel(5) << 8 | channel(0);
}

int64_t FrameFormat::FrameBytes() const
{
    return int64_t(height) * width * bytes_per_pixel(kind);
}

bool FrameStack::Create(const TNxStringUTF8& path, const FrameFormat& format)
{
    FrameStack made(path);
    made.m_format = format;
    made.m_data_offset = header_size;
    made.m_frame_bytes = format.FrameBytes();
    FileReplacement file(path.GetUTF8());
    file.Write(made.Header(0));
    return file.Finish();
}

std::unique_ptr<FrameStack> FrameStack::Open(const TNxStringUTF8& path)
{
    std::unique_ptr<FrameStack> opened(new FrameStack(path));
    opened->m_file = open(path.GetUTF8(), O_RDWR | O_CLOEXEC);
    if (opened->m_file < 0)
        return nullptr;
    const FileTurn turn(opened->m_file, opened->m_turns);
    if (!opened->ReadHeader())
        return nullptr;
    try {
        opened->m_frame.resize(size_t(opened->m_format.FrameBytes()));
    } catch (const std::bad_alloc&) {
        return nullptr;
    }
    opened->FinishPendingFrame();
    return opened;
}

FrameStack::~FrameStack()
{
    if (m_file >= 0)
        close(m_file);
}

std::vector<uint8_t> FrameStack::Header(int count) const
{
    std::vector<uint8_t> header;
    const auto add = [&](auto value) {
        value = ordered(value, m_high_byte_first);
        const auto* const bytes = reinterpret_cast<const uint8_t*>(&value);
        header.insert(header.end(), bytes, bytes + sizeof value);
    };
    add(int32_t(count));
    add(int16_t(m_format.height));
    add(int16_t(m_format.width));
    add(m_high_byte_first ? uint16_t(0) : low_byte_first);
    add(int16_t(m_format.kind));
    add(int32_t(m_data_offset));
    add(int32_t(m_frame_bytes));
    return header;
}

bool FrameStack::ReadHeader()
{
    uint8_t header[header_size];
    struct stat status = {};
    if (fstat(m_file, &status) != 0 || !S_ISREG(status.st_mode) || !read_bytes(m_file, 0, header))
        return false;
    m_high_byte_first = header[mark_place] == 0 && header[mark_place + 1] == 0;
    const uint8_t* at = header;
    const auto take = [&]<class Value>(Value value) {
        std::memcpy(&value, at, sizeof value);
        at += sizeof value;
        return ordered(value, m_high_byte_first);
    };
    const int32_t count = take(int32_t());
    m_format.height = take(int16_t());
    m_format.width = take(int16_t());
    const auto mark = take(uint16_t());
    const int16_t kind = take(int16_t());
    m_data_offset = take(int32_t());
    m_frame_bytes = take(int32_t());
    if (mark != 0 && mark != low_byte_first)
        return false;
    const bool has_size = m_format.height >= 1 && m_format.height <= max_picture_side && m_format.width >= 1 &&
                          m_format.width <= max_picture_side;
    if (!has_size || kind < int16_t(FrameKind::Full) || kind > int16_t(FrameKind::Grey))
        return false;
    m_format.kind = FrameKind(kind);
    if (count < 0 || count > most_frames || m_data_offset < int64_t(header_size) ||
        m_frame_bytes < m_format.FrameBytes())
        return false;
    const int64_t room = std::max<int64_t>(0, status.st_size - m_data_offset + m_frame_bytes - m_format.FrameBytes());
    m_frame_count = int(std::min<int64_t>(count, room / m_frame_bytes));
    return true;
}

// Other programs that have the file open may have added frames. False: by now it is another file.
bool FrameStack::RenewFrameCount()
{
    FrameStack there(m_path);
    there.m_file = fcntl(m_file, F_DUPFD_CLOEXEC, 0);
    if (there.m_file < 0 || !there.ReadHeader() || there.Header(0) != Header(0))
        return false;
    m_frame_count = there.m_frame_count;
    return true;
}

bool FrameStack::WriteFrameCount(int count)
{
    if (!write_bytes(m_file, 0, Header(count)))
        return false;
    m_frame_count = count;
    return true;
}

bool FrameStack::LoadFrame(int index)
{
    FollowDisk();
    return index >= 0 && index < m_frame_count && read_bytes(m_file, OffsetOf(index), m_frame);
}

void FrameStack::FinishPendingFrame()
{
    const PendingFrame expected;
    PendingFrame pending;
    const int64_t place = OffsetOf(m_frame_count), end = place + m_format.FrameBytes();
    if (!read_bytes(m_file, end, bytes_of(pending)) || !std::ranges::equal(pending.mark, expected.mark) ||
        pending.count != m_frame_count || pending.index < 0 || pending.index >= m_frame_count)
        return;
    if (read_bytes(m_file, place, m_frame) && write_bytes(m_file, OffsetOf(pending.index), m_frame))
        (void)!ftruncate(m_file, place);
}

// Without room for a second copy the frame is written over the old one at once.
bool FrameStack::ReplaceFrame(int index)
{
    const int64_t place = OffsetOf(m_frame_count);
    PendingFrame pending;
    pending.index = index;
    pending.count = m_frame_count;
    const bool is_kept = write_bytes(m_file, place, m_frame) &&
                         write_bytes(m_file, place + m_format.FrameBytes(), bytes_of(pending)) &&
                         fdatasync(m_file) == 0;
    const bool written = write_bytes(m_file, OffsetOf(index), m_frame) && (is_kept || reaches_disk(m_file));
    if (written || !is_kept)
        (void)!ftruncate(m_file, place);
    return written;
}

// Once others have removed or replaced the file, it ends with this program. Its frames get a new one then, beside what
// stands in its place.
bool FrameStack::ReturnToDisk()
{
    struct stat status = {};
    if (fstat(m_file, &status) != 0 || status.st_nlink > 0)
        return true;
    const std::filesystem::path former = m_path.GetUTF8();
    std::filesystem::path place = former;
    std::error_code error;
    for (int number = 2; std::filesystem::exists(place, error); ++number)
        place.replace_filename(former.stem().string() + " " + std::to_string(number) + former.extension().string());
    FileReplacement copy(place.string());
    std::vector<uint8_t> part(size_t(1) << 20);
    for (int64_t at = 0; at < status.st_size; at += int64_t(part.size())) {
        part.resize(size_t(std::min(int64_t(part.size()), status.st_size - at)));
        if (!read_bytes(m_file, at, part))
            return false;
        copy.Write(part);
    }
    if (!copy.Finish() || !GoOnIn(place.string()))
        return false;
    m_path = to_wide(place);
    return true;
}

// A disk that was away for a moment comes back as another device, to which the descriptor does not lead.
void FrameStack::FollowDisk()
{
    struct stat ours = {}, there = {};
    const std::string path = m_path.GetUTF8();
    if (stat(path.c_str(), &there) != 0 || (fstat(m_file, &ours) == 0 && ours.st_dev == there.st_dev))
        return;
    if (const std::unique_ptr<FrameStack> again = Open(m_path); again && again->Header(0) == Header(0))
        GoOnIn(path);
}

// The descriptor stays the same: a turn may hold it.
bool FrameStack::GoOnIn(const std::string& path)
{
    const int file = open(path.c_str(), O_RDWR | O_CLOEXEC);
    if (file < 0)
        return false;
    const bool is_exchanged = dup3(file, m_file, O_CLOEXEC) >= 0;
    close(file);
    return is_exchanged;
}

// The header counts a new frame once all of it is there.
bool FrameStack::StoreFrame(int index, bool awaits_disk)
{
    FollowDisk();
    const FileTurn turn(m_file, m_turns);
    const bool is_new = index == m_frame_count;
    if (!ReturnToDisk() || !RenewFrameCount())
        return false;
    if (is_new)
        index = m_frame_count;
    if (index < 0 || index > m_frame_count || index == most_frames)
        return false;
    if (index < m_frame_count)
        return ReplaceFrame(index);
    if (write_bytes(m_file, OffsetOf(index), m_frame) && (!awaits_disk || reaches_disk(m_file)))
        return WriteFrameCount(m_frame_count + 1);
    (void)!ftruncate(m_file, OffsetOf(index)); // what was written of it only takes room
    return false;
}

void FrameStack::GetRow(int v, uint32_t* pixels) const
{
    const uint8_t* const row = &m_frame[size_t(v) * size_t(m_format.width) * size_t(bytes_per_pixel(m_format.kind))];
    switch (m_format.kind) {
    case FrameKind::Full:
        std::memcpy(pixels, row, size_t(m_format.width) * 4);
        for (int h = 0; h < m_format.width && m_high_byte_first; ++h)
            pixels[h] = ordered(pixels[h], true);
        break;
    case FrameKind::Thousands:
        for (int h = 0; h < m_format.width; ++h) {
            uint16_t pixel = 0;
            std::memcpy(&pixel, row + 2 * h, 2);
            pixels[h] = pixel_from_thousands(ordered(pixel, m_high_byte_first));
        }
        break;
    case FrameKind::Cube:
        std::transform(row, row + m_format.width, pixels, from_cube);
        break;
    case FrameKind::Grey:
        std::transform(row, row + m_format.width, pixels, [](uint8_t level) { return level * 0x010101u; });
        break;
    }
}

void FrameStack::PutRow(int v, const uint32_t* pixels)
{
    uint8_t* const row = &m_frame[size_t(v) * size_t(m_format.width) * size_t(bytes_per_pixel(m_format.kind))];
    switch (m_format.kind) {
    case FrameKind::Full:
        for (int h = 0; h < m_format.width; ++h) {
            const uint32_t pixel = ordered(pixels[h], m_high_byte_first);
            std::memcpy(row + 4 * h, &pixel, 4);
        }
        break;
    case FrameKind::Thousands:
        for (int h = 0; h < m_format.width; ++h) {
            const uint16_t pixel = ordered(to_thousands(pixels[h]), m_high_byte_first);
            std::memcpy(row + 2 * h, &pixel, 2);
        }
        break;
    case FrameKind::Cube:
        std::transform(pixels, pixels + m_format.width, row, to_cube);
        break;
    case FrameKind::Grey:
        std::transform(pixels, pixels + m_format.width, row, to_grey);
        break;
    }
}

void FrameStack::FillFrame(uint32_t colour)
{
    const std::vector<uint32_t> row(size_t(m_format.width), colour);
    for (int v = 0; v < m_format.height; ++v)
        PutRow(v, row.data());
}

std::vector<FrameStack::Frame> FrameStack::Frames() const
{
    std::vector<Frame> frames;
    for (int i = 0; i < m_frame_count; ++i)
        frames.push_back({.index = i});
    return frames;
}

bool FrameStack::Fetch(const Frame& wanted, uint32_t blank_colour)
{
    if (wanted.blank) {
        FillFrame(blank_colour);
        return true;
    }
    if (!wanted.other)
        return LoadFrame(wanted.index);
    const FrameStack& other = *wanted.other;
    if (!(other.m_format == m_format) || wanted.index < 0 || wanted.index >= other.m_frame_count ||
        !read_bytes(other.m_file, other.OffsetOf(wanted.index), m_frame))
        return false;
    if (other.m_high_byte_first != m_high_byte_first && m_format.kind == FrameKind::Full)
        swap_each<uint32_t>(m_frame);
    if (other.m_high_byte_first != m_high_byte_first && m_format.kind == FrameKind::Thousands)
        swap_each<uint16_t>(m_frame);
    return true;
}

// Nothing that the file holds is touched until the header counts more frames.
bool FrameStack::AddBehind(std::span<const Frame> frames, uint32_t blank_colour)
{
    int count = m_frame_count;
    for (const Frame& added : frames) {
        if (!Fetch(added, blank_colour) || !write_bytes(m_file, OffsetOf(count), m_frame)) {
            (void)!ftruncate(m_file, OffsetOf(m_frame_count));
            return false;
        }
        ++count;
    }
    return WriteFrameCount(count);
}

bool FrameStack::Rearrange(std::span<const Frame> frames, uint32_t blank_colour)
{
    FollowDisk();
    const FileTurn turn(m_file, m_turns);
    const int known = m_frame_count;
    if (!ReturnToDisk() || !RenewFrameCount())
        return false;
    std::vector<Frame> all(frames.begin(), frames.end());
    for (int added_by_others = known; added_by_others < m_frame_count; ++added_by_others)
        all.push_back({.index = added_by_others});
    if (all.size() > size_t(most_frames))
        return false;
    int kept = 0; // at their places
    for (const Frame& wanted : frames)
        if (kept < known && !wanted.other && !wanted.blank && wanted.index == kept)
            ++kept;
        else
            break;
    if (kept == known)
        return AddBehind(frames.subspan(size_t(kept)), blank_colour);

    FrameStack changed(m_path);
    changed.m_format = m_format;
    changed.m_high_byte_first = m_high_byte_first;
    changed.m_data_offset = header_size;
    changed.m_frame_bytes = m_format.FrameBytes();
    FileReplacement written(m_path.GetUTF8());
    written.Write(changed.Header(int(all.size())));
    for (const Frame& wanted : all) {
        if (!written.Good() || !Fetch(wanted, blank_colour))
            return false;
        written.Write(m_frame);
    }
    return written.Finish() && GoOnIn(m_path.GetUTF8()) && ReadHeader();
}
