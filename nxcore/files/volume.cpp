#include "nxcore/files/volume.h"

#include "nxcore/files/file.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <fstream>
#include <mntent.h>
#include <set>
#include <string_view>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <sys/sysmacros.h>

namespace
{

struct Mount {
    std::string device;
    std::string folder;
    std::string type;
};

std::vector<Mount> mounts()
{
    std::vector<Mount> result;
    FILE* table = setmntent("/proc/self/mounts", "r");
    if (!table)
        return result;
    char buffer[4096];
    mntent entry;
    while (getmntent_r(table, &entry, buffer, sizeof buffer))
        result.push_back({entry.mnt_fsname, entry.mnt_dir, entry.mnt_type});
    endmntent(table);
    return result;
}

bool is_one_of(std::string_view type, std::initializer_list<std::string_view> types)
{
    return std::ranges::find(types, type) != types.end();
}

bool is_remote(const Mount& mount)
{
    return is_one_of(mount.type, {"nfs", "nfs4", "cifs", "smb3", "smbfs", "afs", "ceph", "9p", "fuse.sshfs"});
}

bool is_optical(const Mount& mount)
{
    return is_one_of(mount.type, {"iso9660", "udf"});
}

bool is_ram_disk(const Mount& mount)
{
    return is_one_of(mount.type, {"tmpfs", "ramfs"});
}

// A partition tells through the disk that it lies on.
bool is_removable(dev_t device)
{
    const std::string block = "/sys/dev/block/" + std::to_string(major(device)) + ":" + std::to_string(minor(device));
    for (const char* place : {"/removable", "/../removable"}) {
        int removable = 0;
        if (std::ifstream(block + place) >> removable)
            return removable == 1;
    }
    return false;
}

// A later mount hides an earlier one in the same place.
Mount mount_of(const std::string& path, dev_t device)
{
    Mount best = {"", "/", ""};
    for (const Mount& mount : mounts()) {
        const bool above = mount.folder == "/" || (path + "/").starts_with(mount.folder + "/");
        struct stat status;
        if (above && mount.folder.size() >= best.folder.size() && stat(mount.folder.c_str(), &status) == 0 &&
            status.st_dev == device)
            best = mount;
    }
    return best;
}

bool can_hold_files(const Mount& mount)
{
    return mount.folder == "/" || is_remote(mount) || (mount.device.starts_with("/dev/") && mount.type != "squashfs");
}

} // namespace

int32_t TNxVolume::SetFromFile(const INxFile* file)
{
    TNxStringUTF8 folder;
    file->GetFolderPath(folder);
    return SetFromPath(folder);
}

int32_t TNxVolume::SetFromPath(const TNxStringUTF8& path)
{
    *this = TNxVolume();
    char* resolved = realpath(path.GetUTF8(), nullptr);
    const std::string place = resolved ? resolved : "";
    std::free(resolved);
    struct stat status;
    if (place.empty() || stat(place.c_str(), &status) != 0)
        return kNxCannotOpen;
    struct statvfs sizes;
    if (statvfs(place.c_str(), &sizes) != 0)
        return errno;

    const Mount mount = mount_of(place, status.st_dev);
    isOptical = is_optical(mount);
    isVolumeLocked = isOptical || (sizes.f_flag & ST_RDONLY);
    isRemote = is_remote(mount);
    isEjectable = isOptical || is_removable(status.st_dev);
    isRamDisk = is_ram_disk(mount);
    freeBytes = uint64_t(sizes.f_bavail) * sizes.f_frsize;
    totalBytes = uint64_t(sizes.f_blocks) * sizes.f_frsize;
    usedBytes = totalBytes - uint64_t(sizes.f_bfree) * sizes.f_frsize;
    name = mount.folder.ends_with('/') ? mount.folder : mount.folder + "/";
    return kNxGood;
}

void TNxVolumeIterator::List()
{
    m_restart = false;
    m_next = 0;
    m_volumes.clear();
    std::set<dev_t> listed;
    for (const Mount& mount : mounts()) {
        struct stat status;
        if (!can_hold_files(mount) || stat(mount.folder.c_str(), &status) != 0 || !S_ISDIR(status.st_mode))
            continue;
        TNxVolume volume;
        if (listed.insert(status.st_dev).second && volume.SetFromPath(mount.folder) == kNxGood)
            m_volumes.push_back(volume);
    }
}

int32_t TNxVolumeIterator::First(TNxVolume* out)
{
    m_restart = true;
    return Next(out);
}

int32_t TNxVolumeIterator::Next(TNxVolume* out)
{
    if (!HasMore())
        return kNxEnd;
    *out = m_volumes[m_next++];
    return kNxGood;
}

bool TNxVolumeIterator::HasMore()
{
    if (m_restart)
        List();
    return m_next < m_volumes.size();
}
