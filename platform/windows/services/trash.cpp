#include "platform/windows/services.h"

#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <fcntl.h>
#include <filesystem>
#include <string>
#include <sys/stat.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace
{

fs::path home_trash()
{
    const char* data = std::getenv("XDG_DATA_HOME");
    if (data && *data == '/')
        return fs::path(data) / "Trash";
    const char* home = std::getenv("HOME");
    return home && *home ? fs::path(home) / ".local/share/Trash" : fs::path();
}

bool on_device(const fs::path& path, dev_t device)
{
    struct stat status;
    return stat(path.c_str(), &status) == 0 && status.st_dev == device;
}

// The highest folder on the same volume.
fs::path mount_point(fs::path folder, dev_t device)
{
    while (folder.has_relative_path() && on_device(folder.parent_path(), device))
        folder = folder.parent_path();
    return folder;
}

// Every volume has a trash of its own, so that nothing is copied; the home folder's has a place of its own.
fs::path trash_for(const fs::path& path, dev_t device)
{
    const fs::path home = home_trash();
    std::error_code error;
    if (!home.empty()) {
        fs::create_directories(home, error);
        if (on_device(home, device))
            return home;
    }
    return mount_point(path.parent_path(), device) / (".Trash-" + std::to_string(getuid()));
}

std::string percent_encoded(const std::string& text)
{
    std::string result;
    char code[4];
    for (const char character : text) {
        if (std::isalnum(uint8_t(character)) || std::strchr("/-_.~", character)) {
            result += character;
        } else {
            std::snprintf(code, sizeof code, "%%%02X", uint8_t(character));
            result += code;
        }
    }
    return result;
}

// The trash of a volume names what lies on it from the volume's top.
std::string record_of(const fs::path& path, const fs::path& trash)
{
    const fs::path place = trash == home_trash() ? path : path.lexically_relative(trash.parent_path());
    const time_t now = std::time(nullptr);
    tm parts = {};
    char date[32];
    std::strftime(date, sizeof date, "%Y-%m-%dT%H:%M:%S", localtime_r(&now, &parts));
    return "[Trash Info]\nPath=" + percent_encoded(place) + "\nDeletionDate=" + date + "\n";
}

bool write_record(int file, const std::string& record)
{
    const bool written = write(file, record.data(), record.size()) == ssize_t(record.size());
    return close(file) == 0 && written;
}

} // namespace

// The file's real folder decides where it came from; a link goes by itself.
bool move_to_trash(const std::wstring& file)
{
    std::error_code error;
    const fs::path given(file);
    const fs::path path = fs::canonical(fs::absolute(given).parent_path(), error) / given.filename();
    struct stat status;
    if (lstat(path.c_str(), &status) != 0)
        return false;
    const fs::path trash = trash_for(path, status.st_dev);
    fs::create_directories(trash / "files", error);
    fs::create_directories(trash / "info", error);
    fs::permissions(trash, fs::perms::owner_all, error);

    // The record claims a free name.
    const std::string name = path.filename();
    for (int number = 1; number < 10000; number++) {
        const std::string taken = number == 1 ? name : name + "." + std::to_string(number);
        const fs::path info = trash / "info" / (taken + ".trashinfo");
        const int file = open(info.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
        if (file < 0 && errno == EEXIST)
            continue;
        if (file < 0)
            return false;
        const fs::path place = trash / "files" / taken;
        if (write_record(file, record_of(path, trash)) &&
            renameat2(AT_FDCWD, path.c_str(), AT_FDCWD, place.c_str(), RENAME_NOREPLACE) == 0)
            return true;
        const bool occupied = errno == EEXIST;
        unlink(info.c_str());
        if (!occupied)
            return false;
    }
    return false;
}
