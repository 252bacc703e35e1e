#include "tavolin/io/native/unfinished_files.h"

#include "tavolin/io/native/record_header.h"

#include <algorithm>
#include <cctype>
#include <csignal>
#include <fcntl.h>
#include <optional>
#include <string>
#include <unistd.h>
#include <vector>

namespace fs = std::filesystem;

namespace
{

struct ReadFile {
    explicit ReadFile(const fs::path& path) : descriptor(open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW)) {}
    ~ReadFile()
    {
        if (descriptor >= 0)
            close(descriptor);
    }
    ReadFile(const ReadFile&) = delete;
    ReadFile& operator=(const ReadFile&) = delete;

    std::optional<RecordHeader> HeaderAt(int64_t place) const
    {
        std::array<uint8_t, RecordHeader::size> bytes;
        if (pread(descriptor, bytes.data(), bytes.size(), place) != ssize_t(bytes.size()))
            return std::nullopt;
        return load_header(bytes);
    }

    const int descriptor;
};

// The system gives such a lease only on a file that no other program has open. It would tell of one that wants it now
// by a signal that ends programs.
bool is_open_elsewhere(const ReadFile& file)
{
    constexpr int ignored_signal = SIGURG;
    return fcntl(file.descriptor, F_SETSIG, ignored_signal) != 0 || fcntl(file.descriptor, F_SETLEASE, F_WRLCK) != 0;
}

// A record learns its length and the place of its resources when it is finished, and every one has some.
bool is_unfinished(const ReadFile& file)
{
    const std::optional<RecordHeader> first = file.HeaderAt(0);
    if (!first || first->version < version_plain || first->version > version_with_channels ||
        !(first->flags & record_flag::document))
        return false;
    int64_t place = 0;
    for (std::optional<RecordHeader> header = first; header; header = file.HeaderAt(place)) {
        if (header->next == 0)
            return header->resources == 0;
        place += header->next;
    }
    return true;
}

bool is_name_of_unfinished_file(const std::string& name, const std::string& document)
{
    constexpr size_t random_part = 6;
    return name.size() == document.size() + 1 + random_part && name.starts_with(document + ".") &&
           std::all_of(name.end() - random_part, name.end(), [](unsigned char each) { return std::isalnum(each); });
}

} // namespace

void remove_unfinished_files(const fs::path& document)
{
    std::error_code error;
    std::vector<fs::path> found;
    for (const fs::directory_entry& entry : fs::directory_iterator(document.parent_path(), error))
        if (is_name_of_unfinished_file(entry.path().filename().string(), document.filename().string()))
            found.push_back(entry.path());
    for (const fs::path& path : found) {
        const ReadFile file(path);
        if (file.descriptor >= 0 && is_unfinished(file) && !is_open_elsewhere(file))
            unlink(path.c_str());
    }
}
