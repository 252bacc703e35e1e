#include "tavolin/base/content/zip_archive.h"

#include "platform/toolbox/paths.h"
#include "platform/toolbox/replace_file.h"
#include "tavolin/base/content/contents_manager.h"

#include <zlib.h>

#include <algorithm>
#include <cstdint>
#include <fstream>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace fs = std::filesystem;

namespace
{

using Bytes = std::vector<uint8_t>;

constexpr uint32_t member_mark = 0x04034B50, directory_mark = 0x02014B50, end_mark = 0x06054B50;
constexpr size_t member_header_size = 30, directory_entry_size = 46, end_size = 22;
constexpr uint16_t version = 20, utf8_names = 0x800;
constexpr uint16_t stored = 0, deflated = 8;
constexpr uint16_t first_date = 1 << 5 | 1; // 1 January 1980
constexpr int without_zlib_header = -MAX_WBITS;
constexpr uint64_t best_packing = 1040; // bytes in one; whoever tells of more is damaged

// Low bytes first.
class Fields
{
public:
    Fields& Add16(uint64_t value) { return Add(value, 2); }
    Fields& Add32(uint64_t value) { return Add(value, 4); }
    const Bytes& bytes() const { return m_bytes; }

private:
    Fields& Add(uint64_t value, int size)
    {
        for (; size > 0; --size, value >>= 8)
            m_bytes.push_back(uint8_t(value));
        return *this;
    }
    Bytes m_bytes;
};

// Zeros behind the end.
uint32_t number_at(std::span<const uint8_t> bytes, uint64_t place, int size)
{
    uint32_t value = 0;
    for (int i = size - 1; i >= 0; --i)
        value = value << 8 | (place + uint64_t(i) < bytes.size() ? bytes[place + uint64_t(i)] : 0);
    return value;
}

std::optional<Bytes> read_file(const fs::path& path)
{
    std::ifstream file(path, std::ios::binary);
    std::error_code error;
    const uintmax_t size = fs::file_size(path, error);
    if (!file || error || size > UINT32_MAX)
        return {};
    Bytes bytes(size);
    file.read(reinterpret_cast<char*>(bytes.data()), std::streamsize(size));
    return file ? std::optional(std::move(bytes)) : std::nullopt;
}

std::optional<Bytes> deflate_bytes(const Bytes& bytes)
{
    z_stream stream = {};
    if (deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, without_zlib_header, 8, Z_DEFAULT_STRATEGY) != Z_OK)
        return {};
    Bytes packed(deflateBound(&stream, bytes.size()));
    stream.next_in = const_cast<uint8_t*>(bytes.data());
    stream.avail_in = uInt(bytes.size());
    stream.next_out = packed.data();
    stream.avail_out = uInt(packed.size());
    const bool done = deflate(&stream, Z_FINISH) == Z_STREAM_END;
    packed.resize(stream.total_out);
    deflateEnd(&stream);
    return done ? std::optional(std::move(packed)) : std::nullopt;
}

class ArchiveWriter
{
public:
    explicit ArchiveWriter(const fs::path& path) : m_file(path.string()) {}

    bool Add(const std::string& name, const Bytes& bytes)
    {
        const std::optional<Bytes> packed = deflate_bytes(bytes);
        if (!packed || m_place + packed->size() > UINT32_MAX || m_count == UINT16_MAX)
            return false;
        Fields common; // what a member tells of itself, and the directory once more
        common.Add16(version).Add16(utf8_names).Add16(deflated).Add16(0).Add16(first_date);
        common.Add32(crc32(0, bytes.data(), uInt(bytes.size()))).Add32(packed->size()).Add32(bytes.size());
        common.Add16(name.size()).Add16(0);

        const Bytes shown_name(name.begin(), name.end());
        for (const Bytes& part : {Fields().Add32(directory_mark).Add16(version).bytes(), common.bytes(),
                                  Fields().Add16(0).Add16(0).Add16(0).Add32(0).Add32(m_place).bytes(), shown_name})
            m_directory.insert(m_directory.end(), part.begin(), part.end());

        Write(Fields().Add32(member_mark).bytes());
        Write(common.bytes());
        Write(shown_name);
        Write(*packed);
        ++m_count;
        return m_file.Good();
    }

    bool Finish()
    {
        const uint64_t start = m_place;
        Write(m_directory);
        Fields end;
        end.Add32(end_mark).Add16(0).Add16(0).Add16(m_count).Add16(m_count);
        end.Add32(m_directory.size()).Add32(start).Add16(0);
        Write(end.bytes());
        return m_place <= UINT32_MAX && m_file.Finish();
    }

private:
    void Write(const Bytes& bytes)
    {
        m_file.Write(bytes);
        m_place += bytes.size();
    }

    FileReplacement m_file;
    uint64_t m_place = 0;
    uint16_t m_count = 0;
    Bytes m_directory;
};

struct Member {
    std::string name;
    uint16_t method = 0;
    uint32_t checksum = 0, packed_size = 0, size = 0, place = 0;
};

std::optional<std::vector<Member>> read_directory(std::span<const uint8_t> archive)
{
    constexpr uint64_t longest_comment = 0xFFFF;
    if (archive.size() < end_size)
        return {};
    uint64_t end = archive.size() - end_size;
    const uint64_t first = end - std::min(end, longest_comment);
    while (end > first && number_at(archive, end, 4) != end_mark)
        --end;
    if (number_at(archive, end, 4) != end_mark)
        return {};

    std::vector<Member> members(number_at(archive, end + 10, 2));
    uint64_t place = number_at(archive, end + 16, 4);
    for (Member& member : members) {
        const uint64_t name = place + directory_entry_size, length = number_at(archive, place + 28, 2);
        if (number_at(archive, place, 4) != directory_mark || name + length > end)
            return {};
        member = {std::string(archive.begin() + int64_t(name), archive.begin() + int64_t(name + length)),
                  uint16_t(number_at(archive, place + 10, 2)),
                  number_at(archive, place + 16, 4),
                  number_at(archive, place + 20, 4),
                  number_at(archive, place + 24, 4),
                  number_at(archive, place + 42, 4)};
        place = name + length + number_at(archive, place + 30, 2) + number_at(archive, place + 32, 2);
    }
    return members;
}

// Hands the content of a member on in pieces.
class MemberReader
{
public:
    MemberReader(const Member& member, std::ostream& out) : m_member(member), m_out(out) {}

    bool Read(std::span<const uint8_t> archive)
    {
        const uint64_t header = m_member.place;
        const uint64_t start =
            header + member_header_size + number_at(archive, header + 26, 2) + number_at(archive, header + 28, 2);
        if (number_at(archive, header, 4) != member_mark || start + m_member.packed_size > archive.size())
            return false;
        const std::span<const uint8_t> packed = archive.subspan(start, m_member.packed_size);
        const bool read = m_member.method == stored ? Write(packed) : m_member.method == deflated && Inflate(packed);
        return read && m_written == m_member.size && m_checksum == m_member.checksum && m_out.flush();
    }

private:
    bool Write(std::span<const uint8_t> bytes)
    {
        m_written += bytes.size();
        if (m_written > m_member.size)
            return false;
        m_checksum = uint32_t(crc32(m_checksum, bytes.data(), uInt(bytes.size())));
        return bool(m_out.write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size())));
    }

    bool Inflate(std::span<const uint8_t> packed)
    {
        constexpr size_t piece = 1 << 16;
        z_stream stream = {};
        if (inflateInit2(&stream, without_zlib_header) != Z_OK)
            return false;
        stream.next_in = const_cast<uint8_t*>(packed.data());
        stream.avail_in = uInt(packed.size());
        Bytes bytes(piece);
        int result = Z_OK;
        do {
            stream.next_out = bytes.data();
            stream.avail_out = uInt(piece);
            result = inflate(&stream, Z_NO_FLUSH);
        } while (Write(std::span(bytes).first(piece - stream.avail_out)) && result == Z_OK);
        inflateEnd(&stream);
        return result == Z_STREAM_END;
    }

    const Member& m_member;
    std::ostream& m_out;
    uint64_t m_written = 0;
    uint32_t m_checksum = 0;
};

// Below the folder, and nowhere else.
bool is_inner_path(const fs::path& path)
{
    return !path.empty() &&
           std::ranges::all_of(path, [](const fs::path& part) { return is_plain_name(to_wide(part)); });
}

Unpacking unpack_member(std::span<const uint8_t> archive, const Member& member, const fs::path& path)
{
    std::error_code error;
    fs::create_directories(path.parent_path(), error);
    std::ofstream file(path, std::ios::binary);
    const bool unpacked = file && MemberReader(member, file).Read(archive);
    return unpacked ? Unpacking::Done : file ? Unpacking::Damaged : Unpacking::NoRoom;
}

// Small files may hold enough to fill the disk, where the painter's pictures need room, too: as much stays free.
// Several members that unpack the same bytes would hold any amount.
Unpacking check_room(const std::vector<Member>& members, uint64_t archive_size, const fs::path& folder)
{
    uint64_t size = 0, packed_size = 0;
    for (const Member& member : members) {
        size += member.size;
        packed_size += member.packed_size;
        if (member.size > (uint64_t(member.packed_size) + 1) * best_packing || packed_size > archive_size)
            return Unpacking::Damaged;
    }
    std::error_code error;
    const fs::space_info disk = fs::space(folder, error);
    return error || size <= disk.available / 2 ? Unpacking::Done : Unpacking::NoRoom;
}

} // namespace

bool zip_pack_folder(const fs::path& folder, const fs::path& archive, const PackedFile& packed)
{
    std::vector<fs::path> files;
    std::error_code error;
    fs::recursive_directory_iterator entry(folder, error);
    for (; !error && entry != fs::recursive_directory_iterator(); entry.increment(error))
        if (entry->is_regular_file(error))
            files.push_back(entry->path());
    if (error)
        return false;
    std::ranges::sort(files);

    ArchiveWriter writer(archive);
    for (const fs::path& file : files) {
        const fs::path content = packed(file);
        if (content.empty())
            continue;
        const std::optional<Bytes> bytes = read_file(content);
        if (!bytes || !writer.Add(file.lexically_relative(folder).string(), *bytes))
            return false;
    }
    return writer.Finish();
}

Unpacking zip_unpack_archive(const fs::path& archive, const fs::path& folder)
{
    const std::optional<Bytes> bytes = read_file(archive);
    const std::optional<std::vector<Member>> members = bytes ? read_directory(*bytes) : std::nullopt;
    Unpacking result = members ? check_room(*members, bytes->size(), folder) : Unpacking::Damaged;
    for (size_t i = 0; result == Unpacking::Done && i < members->size(); ++i) {
        const Member& member = (*members)[i];
        const bool is_folder = member.name.ends_with('/');
        const fs::path path = is_folder ? member.name.substr(0, member.name.size() - 1) : member.name;
        std::error_code error;
        if (!is_inner_path(path))
            result = Unpacking::Damaged;
        else if (is_folder)
            fs::create_directories(folder / path, error);
        else
            result = unpack_member(*bytes, member, folder / path);
    }
    return result;
}
