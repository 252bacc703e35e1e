#include "platform/toolbox/replace_file.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <dirent.h>
#include <fcntl.h>
#include <filesystem>
#include <string_view>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/vfs.h>
#include <tuple>
#include <unistd.h>
#include <utility>
#include <vector>

namespace
{

constexpr size_t kBufferedBytes = 1 << 18; // little enough to be had when memory is short
constexpr size_t kLongestPart = 200;       // of the name; file systems take 255 bytes
constexpr std::string_view kUnfinished = ".unfinished-";
constexpr char kRandomPart[] = "XXXXXX";
constexpr size_t kRandomLength = sizeof kRandomPart - 1;

// A link leads to the file that is meant.
std::string real_path(const std::string& path)
{
    char* resolved = realpath(path.c_str(), nullptr);
    std::string real = resolved ? resolved : path;
    std::free(resolved);
    return real;
}

std::string folder_of(const std::string& path)
{
    const size_t slash = path.rfind('/');
    return slash == std::string::npos ? "./" : path.substr(0, slash + 1);
}

// What unfinished files for a path begin with: nobody else calls his like that.
std::string unfinished_name(const std::string& path)
{
    std::string name = path.substr(path.rfind('/') + 1);
    size_t length = std::min(name.size(), kLongestPart);
    while (length < name.size() && (name[length] & 0xC0) == 0x80)
        --length; // inside a character
    name.resize(length);
    return "." + name + std::string(kUnfinished);
}

// A program that was killed leaves its file, but no lock on it.
void remove_if_abandoned(const std::string& path)
{
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW);
    if (file < 0)
        return;
    if (flock(file, LOCK_EX | LOCK_NB) == 0)
        unlink(path.c_str());
    close(file);
}

void remove_abandoned_files(const std::string& folder, const std::string& beginning)
{
    DIR* const directory = opendir(folder.c_str());
    while (const dirent* const entry = directory ? readdir(directory) : nullptr) {
        const std::string name = entry->d_name;
        if (name.starts_with(beginning) && name.size() == beginning.size() + kRandomLength)
            remove_if_abandoned(folder + name);
    }
    if (directory)
        closedir(directory);
}

std::string own_descriptor(int descriptor)
{
    return "/proc/self/fd/" + std::to_string(descriptor);
}

// It goes with the program, however that ends. Not every file system has them.
int open_nameless_file(const std::string& folder)
{
    const int file = open(folder.c_str(), O_TMPFILE | O_WRONLY | O_CLOEXEC, 0600);
    if (file < 0 || access(own_descriptor(file).c_str(), F_OK) == 0)
        return file;
    close(file);
    return -1;
}

// The disk may learn of a new name seconds after all that the file holds. Not every file system can be told to hurry;
// the file stands there all the same.
void flush_folder(const std::string& folder)
{
    const int directory = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (directory < 0)
        return;
    fsync(directory);
    close(directory);
}

} // namespace

bool is_disk_there(int open_file, const std::string& path)
{
    struct statfs ours = {}, there = {};
    return fstatfs(open_file, &ours) == 0 && statfs(folder_of(path).c_str(), &there) == 0 &&
           std::memcmp(&ours.f_fsid, &there.f_fsid, sizeof ours.f_fsid) == 0;
}

void remove_abandoned_replacements(const std::string& folder)
{
    namespace fs = std::filesystem;
    std::error_code error;
    constexpr auto options = fs::directory_options::skip_permission_denied;
    for (fs::recursive_directory_iterator entry(folder, options, error), end; !error && entry != end;
         entry.increment(error)) {
        const std::string name = entry->path().filename();
        const size_t ending = kUnfinished.size() + kRandomLength;
        if (name.starts_with('.') && name.size() > ending &&
            name.compare(name.size() - ending, kUnfinished.size(), kUnfinished) == 0)
            remove_if_abandoned(entry->path());
    }
}

FileReplacement::FileReplacement(const std::string& path) : m_path(real_path(path))
{
    const std::string folder = folder_of(m_path), beginning = unfinished_name(m_path);
    remove_abandoned_files(folder, beginning);
    m_descriptor = open_nameless_file(folder);
    if (m_descriptor < 0) {
        m_temporary = folder + beginning + kRandomPart;
        m_descriptor = mkostemp(m_temporary.data(), O_CLOEXEC);
    }
    if (m_descriptor < 0)
        return;
    flock(m_descriptor, LOCK_EX | LOCK_NB);
    struct stat old = {};
    const mode_t mask = umask(0);
    umask(mask);
    const bool replaces = stat(m_path.c_str(), &old) == 0;
    if (replaces) // the others of its group go on with it
        std::ignore = fchown(m_descriptor, uid_t(-1), old.st_gid);
    fchmod(m_descriptor, replaces ? old.st_mode & 0777 : 0666 & ~mask);
}

FileReplacement::~FileReplacement()
{
    if (m_descriptor < 0)
        return;
    close(m_descriptor);
    if (!m_temporary.empty())
        unlink(m_temporary.c_str());
}

void FileReplacement::Write(std::span<const uint8_t> bytes)
{
    m_waiting.append(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    if (m_waiting.size() >= kBufferedBytes)
        Flush();
}

void FileReplacement::WriteAt(int64_t offset, std::span<const uint8_t> bytes)
{
    Flush();
    m_good = Good() && pwrite(m_descriptor, bytes.data(), bytes.size(), offset) == ssize_t(bytes.size());
}

void FileReplacement::Flush()
{
    const char* at = m_waiting.data();
    size_t left = m_waiting.size();
    while (left > 0 && Good()) {
        const ssize_t written = write(m_descriptor, at, left);
        m_good = written > 0;
        at += m_good ? written : 0;
        left -= m_good ? size_t(written) : 0;
    }
    if (!m_good && m_descriptor >= 0) // a full disk has room again while a message tells of it
        std::ignore = ftruncate(m_descriptor, 0);
    m_waiting.clear();
}

// Only a file with a name can take the place of another.
bool FileReplacement::GiveName()
{
    constexpr int attempts = 100;
    const std::string nameless = own_descriptor(m_descriptor);
    for (int attempt = 0; attempt < attempts && m_temporary.empty(); attempt++) {
        const std::string number = std::to_string(100000 + (getpid() + attempt) % 900000); // six digits, too
        const std::string name = folder_of(m_path) + unfinished_name(m_path) + number;
        if (linkat(AT_FDCWD, nameless.c_str(), AT_FDCWD, name.c_str(), AT_SYMLINK_FOLLOW) == 0)
            m_temporary = name;
    }
    return !m_temporary.empty();
}

bool FileReplacement::Finish()
{
    Flush();
    if (!Good() || fsync(m_descriptor) != 0 || !GiveName())
        return false;
    const bool renamed = std::rename(m_temporary.c_str(), m_path.c_str()) == 0;
    close(std::exchange(m_descriptor, -1)); // and with it the lock
    if (renamed)
        flush_folder(folder_of(m_path));
    else
        unlink(m_temporary.c_str());
    return renamed;
}

bool return_to_path(int open_file, const std::string& path)
{
    if (!is_disk_there(open_file, path))
        return false;
    FileReplacement copy(path);
    std::vector<uint8_t> part(kBufferedBytes);
    ssize_t count = 0;
    for (int64_t place = 0; (count = pread(open_file, part.data(), part.size(), place)) > 0; place += count)
        copy.Write(std::span(part).first(size_t(count)));
    const int returned = count == 0 && copy.Finish() ? open(path.c_str(), O_RDWR | O_CLOEXEC) : -1;
    if (returned < 0)
        return false;
    const bool taken = dup3(returned, open_file, O_CLOEXEC) >= 0;
    close(returned);
    return taken;
}
