#include "tavolin/scripts/script_library.h"

#include "nxcore/strings/characters.h"
#include "platform/toolbox/paths.h"
#include "platform/toolbox/replace_file.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/content/damaged_contents.h"
#include "tavolin/base/files/file_turn.h"
#include "tavolin/base/toolbox/code_page.h"
#include "tavolin/scripts/script_pages.h"
#include "tavolin/scripts/script_storage.h"

#include <algorithm>
#include <filesystem>
#include <ranges>
#include <set>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

namespace
{

constexpr uint32_t library_magic = 'Q4SD';
constexpr uint32_t library_version = 1;
constexpr size_t entry_size = 52;
constexpr size_t entry_count = ScriptLibrary::page_size / entry_size; // with the header's slot

// Numbers with their high byte first, one after the other.
class FieldWriter
{
public:
    explicit FieldWriter(uint8_t* start) : m_at(start) {}
    void Put(uint32_t value, int bytes)
    {
        for (int i = bytes - 1; i >= 0; --i, value >>= 8)
            m_at[i] = uint8_t(value);
        m_at += bytes;
    }

private:
    uint8_t* m_at;
};

class FieldReader
{
public:
    explicit FieldReader(const uint8_t* start) : m_at(start) {}
    uint32_t Get(int bytes)
    {
        uint32_t value = 0;
        for (int i = 0; i < bytes; ++i)
            value = value << 8 | *m_at++;
        return value;
    }

private:
    const uint8_t* m_at;
};

// Where the file system can't do it, pages keep their room until they are used again.
void give_back_room(int file, const std::set<uint32_t>& pages)
{
    constexpr uint32_t worth_it = 16; // each call takes milliseconds
    for (auto page = pages.begin(); page != pages.end();) {
        const uint32_t first = *page;
        uint32_t end = first;
        for (; page != pages.end() && *page == end; ++page)
            ++end;
        if (end - first >= worth_it)
            fallocate(file, FALLOC_FL_PUNCH_HOLE | FALLOC_FL_KEEP_SIZE, off_t(first) * ScriptLibrary::page_size,
                      off_t(end - first) * ScriptLibrary::page_size);
    }
}

bool write_at(int file, const void* bytes, size_t count, off_t offset)
{
    return pwrite(file, bytes, count, offset) == ssize_t(count);
}

bool read_at(int file, void* bytes, size_t count, off_t offset)
{
    return pread(file, bytes, count, offset) == ssize_t(count);
}

// New, or its maker was killed before it got its header.
bool holds_nothing(int file)
{
    std::vector<uint8_t> bytes(ScriptLibrary::page_size + 1);
    const ssize_t count = pread(file, bytes.data(), bytes.size(), 0);
    return count >= 0 && count <= ssize_t(ScriptLibrary::page_size) &&
           std::ranges::all_of(bytes, [](uint8_t byte) { return byte == 0; });
}

// As much of a name as the directory has room for.
constexpr size_t name_room = 31;
std::string name_in_directory(const std::string& name)
{
    return std::string(cut_to_bytes(record_bytes(name), name_room));
}

std::array<uint8_t, entry_size> encode(const ScriptLibrary::Entry& entry)
{
    std::array<uint8_t, entry_size> record{};
    const std::string name = name_in_directory(entry.name);
    record[0] = uint8_t(name.size());
    std::copy(name.begin(), name.end(), record.begin() + 1);
    FieldWriter fields(record.data() + 32);
    fields.Put(entry.flags, 2);
    fields.Put(entry.in_use, 2);
    fields.Put(entry.time, 4);
    fields.Put(entry.size, 4);
    fields.Put(entry.first_page, 4);
    fields.Put(entry.thumbnail_page, 4);
    return record;
}

uint64_t next_serial()
{
    static uint64_t last = 0;
    return ++last;
}

ScriptLibrary::Entry decode(const uint8_t* record)
{
    ScriptLibrary::Entry entry;
    const size_t length = std::min<size_t>(record[0], name_room);
    entry.name = wide_to_utf8(bytes_to_wide({reinterpret_cast<const char*>(record) + 1, length}));
    FieldReader fields(record + 32);
    entry.flags = uint16_t(fields.Get(2));
    entry.in_use = fields.Get(2) != 0;
    entry.time = fields.Get(4);
    entry.size = fields.Get(4);
    entry.first_page = fields.Get(4);
    entry.thumbnail_page = fields.Get(4);
    entry.serial = next_serial();
    return entry;
}

std::vector<std::pair<std::wstring, std::weak_ptr<ScriptLibrary>>>& open_libraries()
{
    static std::vector<std::pair<std::wstring, std::weak_ptr<ScriptLibrary>>> libraries;
    return libraries;
}

} // namespace

std::shared_ptr<ScriptLibrary>& current_script_library()
{
    return current_script_place().library;
}

std::shared_ptr<ScriptLibrary> ScriptLibrary::Open(const std::wstring& path)
{
    for (const auto& [open_path, library] : open_libraries()) {
        std::error_code error;
        if (!library.expired() && std::filesystem::equivalent(to_path(open_path), to_path(path), error))
            return library.lock();
    }
    const int descriptor = open(wide_to_utf8(path).c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0644);
    if (descriptor < 0)
        return nullptr;
    std::shared_ptr<ScriptLibrary> library(new ScriptLibrary(descriptor, path));
    const bool is_new = holds_nothing(descriptor);
    if (is_new ? !library->Create() : !library->Load()) {
        if (is_new)
            unlink(wide_to_utf8(path).c_str()); // there is no room for it
        return nullptr;
    }
    std::erase_if(open_libraries(), [](const auto& known) { return known.second.expired(); });
    open_libraries().emplace_back(path, library);
    return library;
}

ScriptLibrary::~ScriptLibrary()
{
    close(m_file);
}

bool ScriptLibrary::WriteHeader()
{
    std::array<uint8_t, entry_size> header{};
    FieldWriter fields(header.data());
    for (const uint32_t value : {library_magic, library_version, m_page_count, uint32_t(0), m_first_free_page})
        fields.Put(value, 4);
    return write_at(m_file, header.data(), header.size(), 0);
}

bool ScriptLibrary::Create()
{
    m_entries.assign(entry_count, {});
    m_directory.assign(page_size, 0);
    return ftruncate(m_file, page_size) == 0 && WriteHeader();
}

void ScriptLibrary::ReadCounts()
{
    std::array<uint8_t, 20> bytes{};
    if (!read_at(m_file, bytes.data(), bytes.size(), 0))
        return;
    FieldReader header(bytes.data() + 8);
    m_page_count = header.Get(4);
    header.Get(4);
    m_first_free_page = header.Get(4);
}

bool ScriptLibrary::Load()
{
    std::array<uint8_t, 8> kind{};
    if (!read_at(m_file, kind.data(), kind.size(), 0))
        return false;
    FieldReader header(kind.data());
    if (header.Get(4) != library_magic || header.Get(4) != library_version)
        return false;
    ReadCounts();
    const off_t pages_in_file = lseek(m_file, 0, SEEK_END) / page_size;
    if (m_page_count == 0 || m_page_count > pages_in_file || m_first_free_page >= m_page_count)
        return false;
    m_entries.assign(entry_count, {});
    m_directory.assign(page_size, 0);
    Refresh();
    EndAbandonedScripts();
    return true;
}

void ScriptLibrary::Refresh()
{
    std::vector<uint8_t> now(page_size);
    if (!read_at(m_file, now.data(), now.size(), 0))
        return;
    ReadCounts();
    for (size_t slot = 1; slot < entry_count; ++slot) {
        const auto record = now.begin() + ptrdiff_t(slot * entry_size);
        if (std::equal(record, record + entry_size, m_directory.begin() + ptrdiff_t(slot * entry_size)))
            continue;
        m_entries[slot] = decode(&*record);
        ReadLongName(m_entries[slot]);
    }
    m_directory = std::move(now);
}

// A script is recorded into the file all the time, so another one cannot just be taken up instead.
int ScriptLibrary::StandAtPath()
{
    struct stat ours = {}, theirs = {};
    const std::string path = wide_to_utf8(m_where);
    if (m_turns > 0 || fstat(m_file, &ours) != 0)
        return m_file;
    const bool is_taken = stat(path.c_str(), &theirs) == 0;
    if (is_taken && ((ours.st_ino == theirs.st_ino && ours.st_dev == theirs.st_dev) || !TakeScriptsOf(path)))
        return m_file;
    if (return_to_path(m_file, path))
        flock(m_file, LOCK_SH | LOCK_NB);
    return m_file;
}

bool ScriptLibrary::TakeScriptsOf(const std::string& other)
{
    const FileTurn turn(m_file, m_turns);
    const int descriptor = open(other.c_str(), O_RDONLY | O_CLOEXEC);
    ScriptLibrary library(descriptor, {});
    if (descriptor < 0 || !library.Load())
        return set_damaged_aside(utf8_to_wide(other));
    const bool nobody_writes = flock(descriptor, LOCK_EX | LOCK_NB) == 0;
    for (const int index : library.Entries()) {
        Entry entry = *library.Find(index);
        const bool is_part = entry.flags & EntryFlags::BeingWritten; // when the backup was made
        const auto is_same = [&entry, is_part](const Entry& own) {
            return own.in_use && own.name == entry.name && own.time == entry.time &&
                   (own.size == entry.size || (is_part && own.size > entry.size));
        };
        if ((is_part && !nobody_writes) || std::ranges::any_of(m_entries, is_same))
            continue;
        entry.flags &= uint16_t(~EntryFlags::BeingWritten);
        std::vector<uint8_t> script, page;
        for (uint32_t next = entry.first_page;
             script.size() < entry.size && library.ReadPage(next, next, page) && !page.empty();)
            script.insert(script.end(), page.begin(), page.end());
        entry.first_page = entry.thumbnail_page = entry.size = 0;
        entry.serial = next_serial();
        const int slot = FreeSlot();
        if (slot == 0 || !WriteThumbnailPage(entry, library.ReadThumbnail(index)) || !UpdateEntry(slot, entry))
            return false;
        if (!Rewrite(slot, script)) {
            Delete(slot);
            return false;
        }
    }
    return true;
}

bool ScriptLibrary::IsStill(int index)
{
    const uint64_t serial = Find(index) ? Find(index)->serial : 0;
    Refresh();
    return serial != 0 && Find(index) && Find(index)->serial == serial;
}

// Those who wrote them are gone, unless another program has the file open.
void ScriptLibrary::EndAbandonedScripts()
{
    if (flock(m_file, LOCK_EX | LOCK_NB) == 0)
        for (size_t slot = 1; slot < entry_count; ++slot)
            if (m_entries[slot].flags & EntryFlags::BeingWritten)
                SetFlags(int(slot), uint16_t(m_entries[slot].flags & ~EntryFlags::BeingWritten));
    flock(m_file, LOCK_SH | LOCK_NB); // as long as it is open
}

std::vector<int> ScriptLibrary::Entries()
{
    Refresh();
    std::vector<int> used;
    for (size_t slot = 1; slot < m_entries.size(); ++slot) {
        if (m_entries[slot].in_use)
            used.push_back(int(slot));
    }
    return used;
}

const ScriptLibrary::Entry* ScriptLibrary::Find(int index) const
{
    const bool exists = index > 0 && size_t(index) < m_entries.size() && m_entries[size_t(index)].in_use;
    return exists ? &m_entries[size_t(index)] : nullptr;
}

int ScriptLibrary::FindNamed(const std::string& name)
{
    const std::vector<int> used = Entries();
    const auto found = std::find_if(used.begin(), used.end(), [&](int index) { return Find(index)->name == name; });
    return found == used.end() ? -1 : *found;
}

bool ScriptLibrary::UpdateEntry(int index, const Entry& entry)
{
    const std::array<uint8_t, entry_size> record = encode(entry);
    if (!write_at(m_file, record.data(), record.size(), off_t(index) * off_t(entry_size)))
        return false;
    std::ranges::copy(record, m_directory.begin() + ptrdiff_t(index) * ptrdiff_t(entry_size));
    m_entries[size_t(index)] = entry;
    return true;
}

bool ScriptLibrary::Rename(int index, const std::string& name)
{
    const FileTurn turn(StandAtPath(), m_turns);
    if (!IsStill(index))
        return false;
    Entry entry = *Find(index);
    entry.name = name;
    entry.flags &= uint16_t(~EntryFlags::Automatic);
    return WriteThumbnailPage(entry, ReadThumbnail(index)) && UpdateEntry(index, entry);
}

bool ScriptLibrary::SetFlags(int index, uint16_t flags)
{
    const FileTurn turn(StandAtPath(), m_turns);
    if (!Find(index))
        return false;
    Entry entry = *Find(index);
    entry.flags = flags;
    return UpdateEntry(index, entry);
}

uint32_t ScriptLibrary::TakePage()
{
    const FileTurn turn(StandAtPath(), m_turns);
    ReadCounts();
    if (m_first_free_page != 0) {
        const uint32_t page = m_first_free_page;
        uint8_t next[4];
        if (!read_at(m_file, next, sizeof next, off_t(page) * page_size))
            return 0;
        const uint32_t following = FieldReader(next).Get(4);
        m_first_free_page = following < m_page_count ? following : 0;
        return WriteHeader() ? page : 0;
    }
    if (ftruncate(m_file, off_t(m_page_count + 1) * page_size) != 0)
        return 0;
    ++m_page_count;
    return WriteHeader() ? m_page_count - 1 : 0;
}

void ScriptLibrary::FreePages(uint32_t first)
{
    const FileTurn turn(StandAtPath(), m_turns);
    ReadCounts();
    std::set<uint32_t> pages;
    uint8_t link[4];
    while (first != 0 && first < m_page_count && pages.insert(first).second &&
           read_at(m_file, link, sizeof link, off_t(first) * page_size))
        first = FieldReader(link).Get(4);
    give_back_room(m_file, pages);
    for (const uint32_t page : pages | std::views::reverse) {
        FieldWriter(link).Put(m_first_free_page, 4);
        if (!write_at(m_file, link, sizeof link, off_t(page) * page_size))
            break;
        m_first_free_page = page;
    }
    WriteHeader();
}

bool ScriptLibrary::RewritePage(uint32_t page, uint32_t next, std::span<const uint8_t> bytes)
{
    std::vector<uint8_t> record(8 + bytes.size());
    FieldWriter fields(record.data());
    fields.Put(next, 4);
    fields.Put(uint32_t(bytes.size()), 4);
    std::copy(bytes.begin(), bytes.end(), record.begin() + 8);
    return write_at(m_file, record.data(), record.size(), off_t(page) * page_size);
}

uint32_t ScriptLibrary::AddPage(uint32_t after, std::span<const uint8_t> bytes)
{
    const uint32_t page = TakePage();
    if (page == 0 || !RewritePage(page, 0, bytes))
        return 0;
    if (after != 0) {
        uint8_t link[4];
        FieldWriter(link).Put(page, 4);
        if (!write_at(m_file, link, sizeof link, off_t(after) * page_size))
            return 0;
    }
    return page;
}

bool ScriptLibrary::ReadPage(uint32_t page, uint32_t& next, std::vector<uint8_t>& bytes) const
{
    uint8_t head[8];
    if (page == 0 || page >= m_page_count || !read_at(m_file, head, sizeof head, off_t(page) * page_size))
        return false;
    FieldReader fields(head);
    next = fields.Get(4);
    const uint32_t used = fields.Get(4);
    if (used > page_room)
        return false;
    bytes.resize(used);
    return read_at(m_file, bytes.data(), used, off_t(page) * page_size + 8);
}

bool ScriptLibrary::Delete(int index)
{
    const FileTurn turn(StandAtPath(), m_turns);
    const Entry* const entry = IsStill(index) ? Find(index) : nullptr;
    if (!entry || entry->flags & EntryFlags::BeingWritten)
        return false;
    const Entry deleted = *entry;
    if (!UpdateEntry(index, {}))
        return false;
    FreePages(deleted.first_page);
    FreePages(deleted.thumbnail_page);
    return true;
}

std::vector<uint8_t> ScriptLibrary::ReadThumbnail(int index) const
{
    uint32_t next = 0;
    std::vector<uint8_t> page;
    if (!Find(index) || !ReadPage(Find(index)->thumbnail_page, next, page))
        return {};
    page.resize(std::min(page.size(), thumbnail_size));
    return std::ranges::all_of(page, [](uint8_t byte) { return byte == 0; }) ? std::vector<uint8_t>() : page;
}

bool ScriptLibrary::WriteThumbnailPage(Entry& entry, std::span<const uint8_t> thumbnail)
{
    std::vector<uint8_t> page(thumbnail.begin(), thumbnail.end());
    if (record_bytes(entry.name).size() > name_room) {
        page.resize(thumbnail_size); // nothing but zeros: none
        page.insert(page.end(), entry.name.begin(), entry.name.end());
    }
    if (entry.thumbnail_page != 0)
        return RewritePage(entry.thumbnail_page, 0, page);
    if (page.empty())
        return true;
    entry.thumbnail_page = AddPage(0, page);
    return entry.thumbnail_page != 0;
}

void ScriptLibrary::ReadLongName(Entry& entry) const
{
    constexpr size_t longest_letter = 4;
    uint32_t next = 0;
    std::vector<uint8_t> page;
    if (!entry.in_use || name_in_directory(entry.name).size() + longest_letter <= name_room ||
        !ReadPage(entry.thumbnail_page, next, page) || page.size() <= thumbnail_size)
        return;
    const std::string whole(page.begin() + ptrdiff_t(thumbnail_size), page.end());
    if (name_in_directory(whole) == name_in_directory(entry.name))
        entry.name = whole;
}

bool ScriptLibrary::WriteThumbnail(int index, std::span<const uint8_t> thumbnail)
{
    const FileTurn turn(StandAtPath(), m_turns);
    if (!IsStill(index) || thumbnail.size() > thumbnail_size)
        return false;
    Entry entry = *Find(index);
    return WriteThumbnailPage(entry, thumbnail) && UpdateEntry(index, entry);
}

int ScriptLibrary::FreeSlot()
{
    Refresh();
    for (size_t slot = 1; slot < m_entries.size(); ++slot) {
        if (!m_entries[slot].in_use)
            return int(slot);
    }
    return 0;
}

int64_t ScriptLibrary::Room() const
{
    struct statvfs disk = {};
    return fstatvfs(m_file, &disk) == 0 ? int64_t(disk.f_bavail) * int64_t(disk.f_frsize) : INT64_MAX;
}

std::unique_ptr<ScriptStorage> ScriptLibrary::WriteNew(const std::string& name)
{
    Entry entry;
    entry.name = name;
    entry.serial = next_serial();
    entry.flags = EntryFlags::BeingWritten;
    entry.in_use = true;
    entry.time = GetDateTime(nullptr);
    int slot = 0;
    if (WriteThumbnailPage(entry, {})) {
        const FileTurn turn(StandAtPath(), m_turns);
        slot = FreeSlot();
        slot = slot != 0 && UpdateEntry(slot, entry) ? slot : 0;
    }
    if (slot != 0)
        return open_library_script(shared_from_this(), slot, ScriptUse::Writing);
    FreePages(entry.thumbnail_page);
    return nullptr;
}

std::unique_ptr<ScriptStorage> ScriptLibrary::Read(int index)
{
    return Find(index) ? open_library_script(shared_from_this(), index, ScriptUse::Reading) : nullptr;
}

bool ScriptLibrary::Rewrite(int index, std::span<const uint8_t> script)
{
    const FileTurn turn(StandAtPath(), m_turns);
    const Entry* const entry = IsStill(index) ? Find(index) : nullptr;
    if (!entry || entry->flags & EntryFlags::BeingWritten)
        return false;
    const uint32_t old_pages = entry->first_page;
    Entry updated = *entry;
    updated.first_page = 0;
    updated.size = uint32_t(script.size());
    uint32_t last = 0;
    for (size_t at = 0; at < script.size(); at += page_room) {
        last = AddPage(last, script.subspan(at, std::min(script.size() - at, size_t(page_room))));
        if (last == 0) {
            FreePages(updated.first_page);
            return false;
        }
        updated.first_page = updated.first_page ? updated.first_page : last;
    }
    if (!UpdateEntry(index, updated)) {
        FreePages(updated.first_page);
        return false;
    }
    FreePages(old_pages);
    return true;
}
