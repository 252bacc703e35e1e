#include "tavolin/materials/attribute_library.h"

#include "platform/toolbox/paths.h"
#include "platform/toolbox/replace_file.h"
#include "tavolin/base/toolbox/record_fields.h"

#include <algorithm>
#include <filesystem>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace
{

constexpr int32_t page_size = AttrLibrary::page_size;
constexpr int32_t file_header_size = 164;
constexpr int32_t page_header_size = 24;
constexpr int32_t record_header_size = 16;
constexpr int32_t free_record_size = record_header_size + 8; // with its link
constexpr int32_t room_of_run = page_size - page_header_size;
constexpr OSType free_type = 'FREE';
constexpr int32_t no_page = -1;
constexpr int most_steps = 10000; // along a list of free records

constexpr int32_t next_run_place = 12; // in the file's header, where page 0 has no header of its own

int64_t place_of(AttrLibrary::Location location)
{
    return int64_t(location.page) * page_size + location.offset;
}

std::vector<std::weak_ptr<AttrLibrary>>& open_libraries()
{
    static std::vector<std::weak_ptr<AttrLibrary>> libraries;
    return libraries;
}

bool is_same_file(const std::wstring& a, const std::wstring& b)
{
    std::error_code error;
    return std::filesystem::equivalent(to_path(a), to_path(b), error);
}

std::vector<uint8_t> file_header(OSType type, const std::initializer_list<int32_t>& numbers)
{
    BigEndianWriter header;
    header.Add(type);
    for (const int32_t number : numbers)
        header.Add(number);
    return header.bytes();
}

} // namespace

// --- Opening

bool AttrLibrary::Create(const std::wstring& path, OSType type)
{
    std::vector<uint8_t> page = file_header(type, {no_page, 0, no_page, 0, file_header_size, 1, 0, 1});
    page.resize(page_size);
    BigEndianWriter record;
    record.Add(page_size - file_header_size);
    record.Add(free_type);
    record.Add(int64_t(0));
    record.Add(no_page);
    std::ranges::copy(record.bytes(), page.begin() + file_header_size);
    FileReplacement file(to_path(path).string());
    file.Write(page);
    return file.Finish();
}

bool AttrLibrary::IsOpen(const std::wstring& path)
{
    return std::ranges::any_of(open_libraries(), [&path](const std::weak_ptr<AttrLibrary>& open) {
        const std::shared_ptr<AttrLibrary> library = open.lock();
        return library && is_same_file(library->m_path, path);
    });
}

std::shared_ptr<AttrLibrary> AttrLibrary::Open(const std::wstring& path)
{
    std::erase_if(open_libraries(), [](const auto& library) { return library.expired(); });
    for (const auto& open : open_libraries())
        if (std::shared_ptr<AttrLibrary> library = open.lock(); library && is_same_file(library->m_path, path))
            return library;

    const std::string name = to_path(path).string();
    int file = open(name.c_str(), O_RDWR | O_CLOEXEC);
    const bool read_only = file < 0;
    if (read_only)
        file = open(name.c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0)
        return nullptr;
    std::shared_ptr<AttrLibrary> library(new AttrLibrary(file, path, read_only));
    if (!library->ReadHeader())
        return nullptr;
    open_libraries().push_back(library);
    return library;
}

AttrLibrary::~AttrLibrary()
{
    close(m_file);
}

std::wstring AttrLibrary::GetFileName() const
{
    return to_wide(to_path(m_path).filename());
}

std::optional<AttrLibrary::Header> AttrLibrary::HeaderOf(int file)
{
    std::vector<uint8_t> bytes(9 * sizeof(int32_t));
    struct stat status;
    if (pread(file, bytes.data(), bytes.size(), 0) != ssize_t(bytes.size()) || fstat(file, &status) != 0)
        return {};
    BigEndianReader fields(bytes);
    Header header;
    header.type = fields.Get<uint32_t>();
    header.free_page = fields.Get<int32_t>();
    header.free_pages = fields.Get<int32_t>();
    header.next_run = fields.Get<int32_t>();
    header.free_record.page = fields.Get<int32_t>();
    header.free_record.offset = fields.Get<int32_t>();
    header.free_records = fields.Get<int32_t>();
    header.items = fields.Get<int32_t>();
    header.pages = int32_t(std::min<int64_t>(fields.Get<int32_t>(), status.st_size / page_size));
    const bool known = header.type == portfolio_type || header.type == pattern_type || header.type == nozzle_type;
    return known && header.pages >= 1 ? std::optional(header) : std::nullopt;
}

int AttrLibrary::FollowPath() const
{
    struct stat ours = {}, theirs = {};
    const std::string name = to_path(m_path).string();
    if (m_turns > 0 || fstat(m_file, &ours) != 0 || stat(name.c_str(), &theirs) != 0 ||
        (ours.st_ino == theirs.st_ino && ours.st_dev == theirs.st_dev))
        return m_file;
    const int now = open(name.c_str(), (m_read_only ? O_RDONLY : O_RDWR) | O_CLOEXEC);
    const std::optional<Header> header = HeaderOf(now);
    if (header && header->type == m_header.type)
        dup3(now, m_file, O_CLOEXEC);
    if (now >= 0)
        close(now);
    return m_file;
}

int AttrLibrary::StandAtPath()
{
    if (m_turns > 0 || m_read_only)
        return m_file;
    const std::string name = to_path(m_path).string();
    if (access(name.c_str(), F_OK) != 0)
        return_to_path(m_file, name);
    FollowPath();
    struct stat status = {};
    m_is_deleted = fstat(m_file, &status) == 0 && status.st_nlink == 0;
    return m_file;
}

bool AttrLibrary::ReadHeader() const
{
    const std::optional<Header> header = HeaderOf(m_file);
    if (header)
        m_header = *header;
    return header.has_value();
}

bool AttrLibrary::WriteHeader()
{
    return Write(0, file_header(m_header.type,
                                {m_header.free_page, m_header.free_pages, m_header.next_run, m_header.free_record.page,
                                 m_header.free_record.offset, m_header.free_records, m_header.items, m_header.pages}));
}

bool AttrLibrary::AddToItemCount(int change)
{
    const Turn turn(*this);
    m_header.items = std::max(m_header.items + change, 0);
    return WriteHeader();
}

bool AttrLibrary::ReachDisk()
{
    return fdatasync(m_file) == 0;
}

// --- Bytes

bool AttrLibrary::Read(int64_t place, std::span<uint8_t> bytes) const
{
    return pread(m_file, bytes.data(), bytes.size(), place) == ssize_t(bytes.size());
}

bool AttrLibrary::Write(int64_t place, std::span<const uint8_t> bytes)
{
    return !m_read_only && !m_is_deleted && pwrite(m_file, bytes.data(), bytes.size(), place) == ssize_t(bytes.size());
}

int32_t AttrLibrary::ReadNumber(int64_t place) const
{
    std::array<uint8_t, 4> bytes;
    return Read(place, bytes) ? BigEndianReader(bytes).Get<int32_t>() : -1;
}

bool AttrLibrary::WriteNumbers(int64_t place, std::initializer_list<int32_t> numbers)
{
    BigEndianWriter fields;
    for (const int32_t number : numbers)
        fields.Add(number);
    return Write(place, fields.bytes());
}

// --- Pages

int32_t AttrLibrary::AddPages(int count)
{
    const int32_t first = m_header.pages;
    if (m_read_only || count > INT32_MAX - first ||
        posix_fallocate(m_file, int64_t(first) * page_size, int64_t(count) * page_size) != 0)
        return no_page;
    m_header.pages += count;
    return WriteHeader() ? first : no_page;
}

int32_t AttrLibrary::TakePage()
{
    const int32_t page = m_header.free_page;
    if (page < 1 || page >= m_header.pages || m_header.free_pages < 1)
        return AddPages(1);
    m_header.free_page = ReadNumber(int64_t(page) * page_size);
    --m_header.free_pages;
    return WriteHeader() ? page : no_page;
}

bool AttrLibrary::ReserveFreePages(int count)
{
    const Turn turn(*this);
    const int missing = count - std::max(m_header.free_pages, 0);
    if (missing <= 0)
        return true;
    const int32_t first = AddPages(missing);
    for (int i = missing - 1; first != no_page && i >= 0; --i)
        FreePage(first + i);
    return first != no_page;
}

void AttrLibrary::FreePage(int32_t page)
{
    const Turn turn(*this);
    if (page < 1 || page >= m_header.pages || !WriteNumbers(int64_t(page) * page_size, {m_header.free_page}))
        return;
    m_header.free_page = page;
    ++m_header.free_pages;
    WriteHeader();
}

int32_t AttrLibrary::WriteTile(std::span<const uint32_t> pixels)
{
    const Turn turn(*this);
    const int32_t page = TakePage();
    if (page == no_page)
        return no_page;
    BigEndianWriter bytes;
    for (const uint32_t pixel : pixels)
        bytes.Add(pixel);
    if (Write(int64_t(page) * page_size, bytes.bytes()))
        return page;
    FreePage(page);
    return no_page;
}

bool AttrLibrary::ReadTile(int32_t page, std::span<uint32_t> pixels) const
{
    std::vector<uint8_t> bytes(pixels.size() * 4);
    if (page < 1 || page >= m_header.pages || !Read(int64_t(page) * page_size, bytes))
        return false;
    BigEndianReader words(bytes);
    for (uint32_t& pixel : pixels)
        pixel = words.Get<uint32_t>();
    return true;
}

// --- Records

bool AttrLibrary::HoldsRecord(Location location) const
{
    return location.page >= 0 && location.page < m_header.pages &&
           location.offset >= (location.page == 0 ? file_header_size : page_header_size) &&
           location.offset <= page_size - record_header_size;
}

AttrLibrary::RecordHeader AttrLibrary::ReadRecordHeader(Location location) const
{
    std::array<uint8_t, 8> bytes;
    if (!HoldsRecord(location) || !Read(place_of(location), bytes))
        return {};
    BigEndianReader fields(bytes);
    const RecordHeader header = {fields.Get<int32_t>(), fields.Get<uint32_t>()};
    const bool sound = header.length >= record_header_size &&
                       place_of(location) + header.length <= int64_t(m_header.pages) * page_size;
    return sound ? header : RecordHeader();
}

std::optional<AttrLibrary::Record> AttrLibrary::ReadRecord(Location location) const
{
    const RecordHeader header = ReadRecordHeader(location);
    if (header.length == 0 || header.type == free_type)
        return {};
    Record record = {header.type, std::vector<uint8_t>(size_t(header.length - record_header_size))};
    if (!Read(place_of(location) + record_header_size, record.payload))
        return {};
    return record;
}

std::vector<AttrLibrary::Location> AttrLibrary::FindRecords(OSType type) const
{
    FollowPath();
    ReadHeader();
    std::vector<Location> found;
    int32_t page = 0;
    for (int runs = 0; page != no_page && runs < m_header.pages; ++runs) {
        Location location = {page, page == 0 ? file_header_size : page_header_size};
        while (HoldsRecord(location)) {
            const RecordHeader header = ReadRecordHeader(location);
            if (header.length == 0)
                break;
            if (header.type == type)
                found.push_back(location);
            location.offset += std::min(header.length, page_size);
        }
        page = ReadNumber(page == 0 ? next_run_place : int64_t(page) * page_size);
        if (page < 1 || page >= m_header.pages)
            break;
    }
    return found;
}

AttrLibrary::Location AttrLibrary::AddRecord(OSType type, std::span<const uint8_t> payload)
{
    const Turn turn(*this);
    constexpr size_t longest = 1 << 30;
    if (m_read_only || payload.size() > longest)
        return {};
    BigEndianWriter header;
    header.Add(int32_t(payload.size() + record_header_size));
    header.Add(type);
    header.Add(int64_t(0));
    std::vector<uint8_t> record = header.bytes();
    record.insert(record.end(), payload.begin(), payload.end());
    const Location location = WriteIntoFreeRecord(record);
    if (location || record.size() + free_record_size >= room_of_run)
        return location ? location : WriteIntoRunOfItsOwn(record);
    const int32_t page = StartRun(1);
    return page != no_page && PushFreeRecord({page, page_header_size}, room_of_run) ? WriteIntoFreeRecord(record)
                                                                                    : Location();
}

AttrLibrary::Location AttrLibrary::ReadFreeLink(Location location) const
{
    const int64_t link = place_of(location) + record_header_size;
    return {ReadNumber(link), ReadNumber(link + 4)};
}

// The first one that has exactly the length, or room for another free one in front. Whenever the disk fails, or the
// program ends, those who walk along the records find them all: one lies inside a free record until it is whole.
AttrLibrary::Location AttrLibrary::WriteIntoFreeRecord(std::span<const uint8_t> record)
{
    const auto length = int32_t(record.size());
    Location before;
    Location location = m_header.free_record;
    for (int steps = 0; location && steps < most_steps; ++steps) {
        const RecordHeader header = ReadRecordHeader(location);
        if (header.type != free_type || header.length < free_record_size)
            return {}; // the list is damaged; new pages will do
        if (header.length == length) {
            const Location next = ReadFreeLink(location);
            if (!before)
                m_header.free_record = next;
            else if (!WriteNumbers(place_of(before) + record_header_size, {next.page, next.offset}))
                return {};
            --m_header.free_records;
            return WriteHeader() && Write(place_of(location), record) ? location : Location();
        }
        if (header.length > length + free_record_size) {
            const int32_t left = header.length - length;
            const Location behind = {location.page, location.offset + left};
            return Write(place_of(behind), record) && WriteNumbers(place_of(location), {left}) ? behind : Location();
        }
        before = location;
        location = ReadFreeLink(location);
    }
    return {};
}

// Pages that begin the chain of records.
int32_t AttrLibrary::StartRun(int pages)
{
    const int32_t first = pages == 1 ? TakePage() : AddPages(pages);
    if (first == no_page ||
        !WriteNumbers(int64_t(first) * page_size, {m_header.next_run, pages * page_size, 0, 0, 0, 0}))
        return no_page;
    m_header.next_run = first;
    return WriteHeader() ? first : no_page;
}

// For a record that a page cannot share. What it leaves of its first page is filled, since records follow each other
// without gaps, but never used: a longer record may reach into the next page.
AttrLibrary::Location AttrLibrary::WriteIntoRunOfItsOwn(std::span<const uint8_t> record)
{
    const auto end = int32_t(page_header_size + record.size());
    const bool reaches_on = end >= page_size;
    const int64_t needed = reaches_on ? end : int64_t(end) + record_header_size;
    const int pages = int((needed + page_size - 1) / page_size);
    const int32_t first = StartRun(pages);
    if (first == no_page)
        return {};
    if (!reaches_on &&
        !WriteNumbers(int64_t(first) * page_size + end, {pages * page_size - end, int32_t(free_type), 0, 0}))
        return {};
    const Location location = {first, page_header_size};
    return Write(place_of(location), record) ? location : Location();
}

bool AttrLibrary::PushFreeRecord(Location location, int32_t length)
{
    const Location next = m_header.free_record;
    if (!WriteNumbers(place_of(location), {length, int32_t(free_type), 0, 0, next.page, next.offset}))
        return false;
    m_header.free_record = location;
    ++m_header.free_records;
    return WriteHeader();
}

bool AttrLibrary::RewriteRecord(Location location, std::span<const uint8_t> payload)
{
    const RecordHeader header = ReadRecordHeader(location);
    return !m_read_only && header.type != free_type && size_t(header.length) >= payload.size() + record_header_size &&
           Write(place_of(location) + record_header_size, payload);
}

bool AttrLibrary::FreeRecord(Location location)
{
    const Turn turn(*this);
    const RecordHeader header = ReadRecordHeader(location);
    if (header.length < free_record_size || header.type == free_type)
        return false;
    const int64_t end = int64_t(location.offset) + header.length;
    if (!PushFreeRecord(location, int32_t(std::min<int64_t>(end, page_size)) - location.offset))
        return false;
    // Of a run of several pages only the first one can be walked; the others become free pages.
    for (int32_t page = 1; page * int64_t(page_size) < end; ++page)
        FreePage(location.page + page);
    return true;
}
