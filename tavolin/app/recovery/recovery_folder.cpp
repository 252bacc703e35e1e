#include "tavolin/app/recovery/recovery_folder.h"

#include "nxcore/strings/characters.h"
#include "platform/settings/folders.h"

#include <algorithm>
#include <cstring>
#include <ctime>
#include <string_view>
#include <utility>

#include <fcntl.h>
#include <limits.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace
{

constexpr char lock_name[] = "lock";
constexpr char copy_extension[] = ".rif";
constexpr size_t longest_name = 200; // bytes; file systems take 255

// -1 when another program holds it.
int take_lock(const fs::path& folder)
{
    const int file = open((folder / lock_name).c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    if (file >= 0 && flock(file, LOCK_EX | LOCK_NB) != 0) {
        close(file);
        return -1;
    }
    return file;
}

// The lock tells whose the copies are.
void write_home(int lock)
{
    const std::string home = home_folder();
    if (pwrite(lock, home.data(), home.size(), 0) != ssize_t(home.size()))
        (void)!ftruncate(lock, 0); // then they are anybody's
}

std::string read_home(int lock)
{
    char home[PATH_MAX] = {};
    return {home, size_t(std::max<ssize_t>(pread(lock, home, sizeof home, 0), 0))};
}

bool belongs_to_this_home(const std::string& home)
{
    std::error_code error;
    const auto is_here = [&](const std::string& folder) {
        return folder == home_folder() || fs::equivalent(folder, home_folder(), error);
    };
    if (home.empty() || is_here(home))
        return true;
    const bool is_gone = !fs::exists(home, error) && !error;
    return is_gone && is_here(home_of_account());
}

// "2026-03-03 14-05 ", in local time.
std::string time_stamp(const fs::path& file)
{
    struct stat status = {};
    stat(file.c_str(), &status);
    std::tm local = {};
    localtime_r(&status.st_mtime, &local);
    char text[32];
    std::strftime(text, sizeof text, "%Y-%m-%d %H-%M ", &local);
    return text;
}

// Behind the number that set it apart.
std::string document_name_of(const fs::path& copy)
{
    const std::string name = copy.stem().string();
    return name.substr(std::min(name.find(' ') + 1, name.size()));
}

// A document that was rescued before has the time and the extension of its last copy.
std::string without_own_additions(std::string name)
{
    if (name.size() > std::size(copy_extension) && name.ends_with(copy_extension))
        name.resize(name.size() - std::strlen(copy_extension));
    constexpr std::string_view stamp = "0000-00-00 00-00 ";
    const auto fits = [](char form, char character) {
        return form == '0' ? character >= '0' && character <= '9' : form == character;
    };
    while (name.size() > stamp.size() && std::equal(stamp.begin(), stamp.end(), name.begin(), fits))
        name.erase(0, stamp.size());
    return name;
}

fs::path free_name(const fs::path& folder, const std::string& name)
{
    std::error_code error;
    fs::path path = folder / (name + copy_extension);
    for (int number = 2; fs::exists(path, error); ++number)
        path = folder / (name + " " + std::to_string(number) + copy_extension);
    return path;
}

// Between two file systems a file is copied; it goes only when the copy is there.
bool move_file(const fs::path& from, const fs::path& to)
{
    std::error_code error;
    fs::rename(from, to, error);
    if (!error)
        return true;
    if (!fs::copy_file(from, to, error)) {
        std::error_code ignored;
        fs::remove(to, ignored);
        return false;
    }
    fs::remove(from, error);
    return true;
}

// In places where everybody writes another user may have taken the name.
bool is_own(const fs::path& folder)
{
    struct stat status = {};
    return lstat(folder.c_str(), &status) == 0 && status.st_uid == getuid();
}

std::vector<fs::path> files_in(const fs::path& folder)
{
    std::error_code error;
    std::vector<fs::path> files;
    for (const fs::directory_entry& entry : fs::directory_iterator(folder, error))
        if (entry.path().extension() == copy_extension)
            files.push_back(entry.path());
    std::ranges::sort(files);
    return files;
}

} // namespace

RecoveryFolder::RecoveryFolder(const std::vector<fs::path>& parents)
{
    for (const fs::path& parent : parents)
        m_places.push_back({parent});
    if (!Make(m_places.front()))
        MoveOn();
}

RecoveryFolder::~RecoveryFolder()
{
    for (const Place& place : m_places)
        if (place.lock >= 0)
            close(place.lock);
}

bool RecoveryFolder::Make(Place& place)
{
    if (place.parent.empty() || !place.path.empty())
        return !place.path.empty();
    std::error_code error;
    fs::create_directories(place.parent, error);
    std::string pattern = (place.parent / "XXXXXX").string();
    if (!is_own(place.parent) || !mkdtemp(pattern.data()))
        return false;
    place.lock = take_lock(pattern);
    write_home(place.lock);
    place.path = pattern;
    return true;
}

bool RecoveryFolder::MoveOn()
{
    while (++m_current < m_places.size())
        if (Make(m_places[m_current]))
            return true;
    m_current = 0;
    Make(m_places[m_current]);
    return false;
}

void RecoveryFolder::Remove()
{
    std::error_code error;
    for (Place& place : m_places)
        if (!place.path.empty())
            fs::remove_all(std::exchange(place.path, {}), error);
}

std::string rescued_name(const fs::path& copy)
{
    return time_stamp(copy) + document_name_of(copy);
}

LostCopies collect_lost_copies(const fs::path& parent, const fs::path& target, CopiesOf owner)
{
    LostCopies found;
    std::error_code error;
    if (!is_own(parent))
        return found;
    for (const fs::directory_entry& folder : fs::directory_iterator(parent, error)) {
        const int lock = folder.is_directory(error) ? take_lock(folder.path()) : -1;
        if (lock < 0)
            continue;
        if (owner == CopiesOf::this_home && !belongs_to_this_home(read_home(lock))) {
            close(lock);
            continue;
        }
        const size_t left_before = found.left.size();
        for (const fs::path& copy : files_in(folder.path())) {
            fs::create_directories(target, error);
            const fs::path place = free_name(target, rescued_name(copy));
            if (!target.empty() && move_file(copy, place))
                found.moved.push_back(place);
            else
                found.left.push_back(copy);
        }
        if (found.left.size() == left_before)
            fs::remove_all(folder.path(), error);
        close(lock);
    }
    return found;
}

fs::path copy_name(int number, const std::string& document_name)
{
    std::string name(cut_to_bytes(without_own_additions(document_name), longest_name));
    std::ranges::replace(name, '/', '-');
    return std::to_string(number) + " " + name + copy_extension;
}

bool reach_disk(const fs::path& file)
{
    const int descriptor = open(file.c_str(), O_RDONLY | O_CLOEXEC);
    const bool reached = descriptor >= 0 && fdatasync(descriptor) == 0;
    if (descriptor >= 0)
        close(descriptor);
    return reached;
}
