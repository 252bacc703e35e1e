#include "platform/settings/settings_lock.h"

#include "platform/settings/folders.h"
#include "platform/settings/settings_file.h"
#include "platform/toolbox/text.h"

#include <atomic>
#include <cerrno>
#include <fcntl.h>
#include <filesystem>
#include <mutex>
#include <optional>
#include <sys/file.h>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

namespace
{

struct Holder {
    std::recursive_mutex threads;
    std::atomic<std::thread::id> owner;
    int depth = 0;
    int lock_file = -1; // other programs wait for it
    std::optional<SettingsFile> settings;
    bool changed = false;

    SettingsFile& Settings()
    {
        if (!settings)
            settings = SettingsFile::Read(user_settings_path());
        return *settings;
    }
};

Holder& holder()
{
    static Holder* const holder = new Holder; // settings are written until the very end
    return *holder;
}

int lock_programs()
{
    const std::filesystem::path folder = std::filesystem::path(user_settings_path()).parent_path();
    std::error_code error;
    std::filesystem::create_directories(folder.parent_path(), error);
    mkdir(folder.c_str(), S_IRWXU);
    const int file = open((folder / "settings.lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    while (file >= 0 && flock(file, LOCK_EX) != 0 && errno == EINTR) {
    }
    return file;
}

} // namespace

SettingsLock::SettingsLock()
{
    holder().threads.lock();
    if (holder().depth++ > 0)
        return;
    holder().owner = std::this_thread::get_id();
    holder().lock_file = lock_programs();
}

SettingsLock::~SettingsLock()
{
    Holder& own = holder();
    if (own.depth == 1) {
        Save();
        own.settings.reset();
        own.owner = std::thread::id();
        if (own.lock_file >= 0)
            close(own.lock_file);
    }
    --own.depth;
    own.threads.unlock();
}

bool SettingsLock::Save() const
{
    return !std::exchange(holder().changed, false) || File().Write(user_settings_path());
}

const SettingsFile* SettingsLock::Held()
{
    return holder().owner == std::this_thread::get_id() ? &holder().Settings() : nullptr;
}

SettingsFile& SettingsLock::File() const
{
    return holder().Settings();
}

bool SettingsLock::Changed() const
{
    holder().changed = true;
    return holder().depth > 1 || Save();
}

std::string user_settings_path()
{
    return wide_to_utf8(user_folder(FolderId::settings)) + "/tavolin/settings";
}
