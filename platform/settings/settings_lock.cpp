#include "platform/settings/settings_lock.h"

#include "platform/settings/folders.h"
#include "platform/toolbox/text.h"

#include <cerrno>
#include <fcntl.h>
#include <filesystem>
#include <mutex>
#include <sys/file.h>
#include <unistd.h>

namespace
{

struct Holder {
    std::recursive_mutex threads;
    int depth = 0;
    int file = -1; // other programs wait for it
};

Holder& holder()
{
    static Holder* const holder = new Holder; // settings are written until the very end
    return *holder;
}

int lock_file()
{
    const std::string folder = wide_to_utf8(user_folder(FolderId::settings)) + "/tavolin";
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    const int file = open((folder + "/settings.lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    while (file >= 0 && flock(file, LOCK_EX) != 0 && errno == EINTR) {
    }
    return file;
}

} // namespace

SettingsLock::SettingsLock()
{
    holder().threads.lock();
    if (holder().depth++ == 0)
        holder().file = lock_file();
}

SettingsLock::~SettingsLock()
{
    if (--holder().depth == 0 && holder().file >= 0)
        close(holder().file);
    holder().threads.unlock();
}
