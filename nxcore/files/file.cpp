#include "nxcore/files/file.h"

#include "nxcore/files/volume.h"
#include "platform/toolbox/replace_file.h"
#include "platform/windows/services.h"

#include <cerrno>
#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>
#include <unistd.h>

namespace
{

namespace fs = std::filesystem;

TNxSystemTime system_time(const statx_timestamp& time)
{
    return TNxSystemTime::FromTimespec({time_t(time.tv_sec), long(time.tv_nsec)});
}

int32_t answer(bool good, int32_t code)
{
    return good ? int32_t(kNxGood) : code;
}

// Links on both paths are followed, as copying does.
bool is_inside(const std::string& inner, const std::string& outer)
{
    std::error_code error;
    const fs::path path = fs::weakly_canonical(inner, error);
    const fs::path folder = fs::weakly_canonical(outer, error);
    return std::mismatch(folder.begin(), folder.end(), path.begin(), path.end()).first == folder.end();
}

int32_t copy_content(const std::string& from, const std::string& to)
{
    std::error_code error;
    if (fs::equivalent(from, to, error))
        return EINVAL;
    const int source = open(from.c_str(), O_RDONLY | O_CLOEXEC);
    if (source < 0)
        return errno;
    FileReplacement copy(to);
    std::vector<uint8_t> buffer(1 << 18);
    ssize_t count = 0;
    while (copy.Good() && (count = read(source, buffer.data(), buffer.size())) > 0)
        copy.Write({buffer.data(), size_t(count)});
    const int failure = count < 0 ? errno : 0;
    close(source);
    if (failure)
        return failure;
    errno = 0;
    return copy.Finish() ? 0 : errno ? errno : EIO;
}

// Links are copied as links, so that a link to a folder above cannot make the copy endless.
int32_t copy_tree(const fs::path& from, const fs::path& to)
{
    std::error_code error;
    const fs::file_status source = fs::symlink_status(from, error);
    if (fs::is_symlink(source)) {
        if (fs::is_symlink(fs::symlink_status(to, error)))
            fs::remove(to, error);
        fs::copy_symlink(from, to, error);
        return error.value();
    }
    if (!fs::is_directory(source))
        return copy_content(from, to);
    if (!fs::is_directory(to, error))
        fs::create_directory(to, error);
    for (fs::directory_iterator entry(from, error); !error && entry != fs::directory_iterator();
         entry.increment(error)) {
        if (const int32_t failure = copy_tree(entry->path(), to / entry->path().filename()))
            return failure;
    }
    return error.value();
}

// Closes a file for as long as its path is worked on.
class ClosedMeanwhile
{
public:
    explicit ClosedMeanwhile(INxFile* file) : m_file(file->IsOpen() ? file : nullptr) { file->Close(); }
    ~ClosedMeanwhile()
    {
        if (m_file)
            m_file->Open();
    }
    ClosedMeanwhile(const ClosedMeanwhile&) = delete;

private:
    INxFile* m_file;
};

} // namespace

void INxFile::Create(INxFile** out, uint32_t /*unused1*/, uint32_t /*unused2*/)
{
    if (*out)
        (*out)->Release();
    *out = new INxFile;
}

NxRef<INxFile> nx_file(const TNxStringUTF8& path, bool isFolder)
{
    NxRef<INxFile> file(new INxFile);
    file->SetFullPath(path, isFolder);
    return file;
}

int32_t INxFile::GetAppPath(TNxStringUTF8& out, bool /*unused*/)
{
    std::error_code error;
    const fs::path program = fs::read_symlink("/proc/self/exe", error);
    if (!error)
        out = program.string();
    return error.value();
}

int32_t INxFile::GetPreferencesPath(TNxStringUTF8& /*out*/, bool /*unused*/)
{
    return kNxNotSupported;
}

INxFile::INxFile() = default;

INxFile::~INxFile()
{
    Close();
}

std::string INxFile::NativePath() const
{
    std::string path = m_path;
    while (path.size() > 1 && path.ends_with('/'))
        path.pop_back();
    return path;
}

int32_t INxFile::FillCatalogInfo()
{
    struct statx status = {};
    if (statx(AT_FDCWD, NativePath().c_str(), 0, STATX_BASIC_STATS | STATX_BTIME, &status) != 0)
        return errno;
    TNxStringUTF8 name;
    GetName(name);
    m_info.isFolder = S_ISDIR(status.stx_mode);
    m_info.isLocked = !(status.stx_mode & (S_IWUSR | S_IWGRP | S_IWOTH));
    m_info.isInvisible = name.GetChar(0) == L'.';
    m_info.modificationDate = system_time(status.stx_mtime);
    m_info.creationDate = status.stx_mask & STATX_BTIME ? system_time(status.stx_btime) : m_info.modificationDate;
    m_info.dataSize = m_info.isFolder ? 0 : status.stx_size;
    return kNxGood;
}

int32_t INxFile::ReadCatalogInfo(TNxCatalogInfo& out)
{
    const int32_t result = FillCatalogInfo();
    if (result == kNxGood)
        out = m_info;
    return result;
}

int32_t INxFile::SetCatalogInfo(const TNxCatalogInfo& info)
{
    const std::string path = NativePath();
    struct stat status = {};
    if (stat(path.c_str(), &status) != 0)
        return errno;
    if (info.modificationDate != TNxSystemTime()) {
        const timespec times[] = {{0, UTIME_OMIT}, info.modificationDate.ToTimespec()};
        if (utimensat(AT_FDCWD, path.c_str(), times, 0) != 0)
            return errno;
        m_info.modificationDate = info.modificationDate;
    }
    constexpr mode_t kWriting = S_IWUSR | S_IWGRP | S_IWOTH;
    const mode_t mode = info.isLocked ? status.st_mode & ~kWriting : status.st_mode | S_IWUSR;
    if (mode != status.st_mode && chmod(path.c_str(), mode & 07777) != 0)
        return errno;
    m_info.isLocked = info.isLocked;
    return kNxGood;
}

bool INxFile::Exists() const
{
    struct stat status = {};
    if (m_path.Length() == 0 || stat(NativePath().c_str(), &status) != 0)
        return false;
    const bool mustBeFolder = m_info.isFolder || m_path.GetChar(m_path.Length() - 1) == L'/';
    return !mustBeFolder || S_ISDIR(status.st_mode);
}

int32_t INxFile::CreateOnDisk()
{
    const std::string path = NativePath();
    if (m_info.isFolder)
        return answer(mkdir(path.c_str(), 0777) == 0, kNxIoFailure);
    const int created = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
    return answer(created >= 0 && close(created) == 0, kNxIoFailure);
}

int32_t INxFile::Delete(bool recursive)
{
    Close();
    const std::string path = NativePath();
    std::error_code error;
    if (path.empty() || path == "/")
        return kNxIoFailure;
    if (recursive && m_info.isFolder)
        return answer(fs::remove_all(path, error) > 0 && !error, kNxIoFailure);
    return answer(fs::remove(path, error), kNxIoFailure);
}

int32_t INxFile::MoveToTrash()
{
    Close();
    return answer(move_to_trash(TNxStringUTF8(NativePath())), kNxIoFailure);
}

int32_t INxFile::Rename(const TNxStringUTF8& newName)
{
    Close();
    const std::string from = NativePath();
    TNxStringUTF8 folder(from);
    JustPathFromPathName(folder);
    const TNxStringUTF8 newPath = folder + newName;
    const std::string to = newPath;
    int result = renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE);
    if (result != 0 && errno == EINVAL && access(to.c_str(), F_OK) != 0) // not every file system can refuse by itself
        result = rename(from.c_str(), to.c_str());
    if (result != 0)
        return kNxIoFailure;
    SetFullPath(newPath, m_info.isFolder);
    return kNxGood;
}

int32_t INxFile::CopyTo(INxFile* destination, bool /*unused*/)
{
    const ClosedMeanwhile thisOne(this);
    const ClosedMeanwhile otherOne(destination);
    return copy_content(NativePath(), destination->NativePath());
}

int32_t INxFile::MoveTo(INxFile* destination)
{
    Close();
    destination->Close();
    const std::string from = NativePath();
    const std::string to = destination->NativePath();
    if (rename(from.c_str(), to.c_str()) == 0)
        return kNxGood;
    if (errno != EXDEV)
        return errno;
    if (const int32_t failure = copy_tree(from, to))
        return failure;
    std::error_code error;
    fs::remove_all(from, error);
    return error.value();
}

int32_t INxFile::CopyTree(INxFile* destination)
{
    if (!Exists() || m_info.isFolder != destination->m_info.isFolder)
        return kNxTreeMismatch;
    const std::string from = NativePath();
    const std::string to = destination->NativePath();
    if (is_inside(to, from))
        return EINVAL;
    return copy_tree(fs::is_directory(from) ? fs::canonical(from) : fs::path(from), to);
}

int32_t INxFile::GetFreeSpace(uint64_t& out) const
{
    TNxVolume volume;
    const int32_t result = volume.SetFromFile(this);
    if (result == kNxGood)
        out = volume.freeBytes;
    return result;
}

int32_t INxFile::SetPermission(int32_t permission)
{
    if (Exists() && permission >= kNxPermRead && permission <= kNxPermReadWrite) {
        const int wanted = (permission & kNxPermRead ? R_OK : 0) | (permission & kNxPermWrite ? W_OK : 0);
        if (access(NativePath().c_str(), wanted) != 0)
            return errno == ENOENT ? kNxCannotOpen : kNxAccessDenied;
    }
    m_permission = permission;
    m_permission_asked = true;
    return kNxGood;
}

int32_t INxFile::GetPermission(int32_t& out) const
{
    out = m_permission;
    return kNxGood;
}

int32_t INxFile::Open()
{
    if (IsOpen())
        return kNxGood;
    const std::string path = NativePath();
    const int mode = m_permission == kNxPermWrite ? O_WRONLY : m_permission == kNxPermReadWrite ? O_RDWR : O_RDONLY;
    m_handle = open(path.c_str(), mode | O_CLOEXEC);
    if (m_handle < 0 && !m_permission_asked && (errno == EACCES || errno == EROFS))
        m_handle = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    struct stat status = {};
    if (IsOpen() && (fstat(m_handle, &status) != 0 || S_ISDIR(status.st_mode)))
        Close();
    return answer(IsOpen(), kNxCannotOpen);
}

int32_t INxFile::Close()
{
    if (!IsOpen())
        return kNxGood;
    return answer(close(std::exchange(m_handle, -1)) == 0, kNxCannotOpen);
}

int32_t INxFile::Flush()
{
    return kNxGood;
}

int32_t INxFile::Read(void* buffer, uint32_t count, uint32_t* read)
{
    uint32_t done = 0;
    bool good = IsOpen() && (buffer || count == 0);
    while (good && done < count) {
        const ssize_t got = ::read(m_handle, static_cast<uint8_t*>(buffer) + done, count - done);
        good = got >= 0;
        if (got <= 0)
            break;
        done += uint32_t(got);
    }
    if (read)
        *read = done;
    if (!good)
        return kNxIoFailure;
    return answer(done == count, kNxEnd);
}

int32_t INxFile::Write(const void* buffer, uint32_t count, uint32_t* written)
{
    uint32_t done = 0;
    bool good = IsOpen() && buffer;
    while (good && done < count) {
        const ssize_t put = ::write(m_handle, static_cast<const uint8_t*>(buffer) + done, count - done);
        good = put > 0;
        done += good ? uint32_t(put) : 0;
    }
    if (written)
        *written = done;
    return answer(good, kNxIoFailure);
}

int32_t INxFile::Seek(int64_t offset, NxSeekOrigin origin)
{
    const int from = origin == NxSeekOrigin::Start ? SEEK_SET : origin == NxSeekOrigin::Current ? SEEK_CUR : SEEK_END;
    return answer(IsOpen() && lseek(m_handle, offset, from) >= 0, kNxIoFailure);
}

int32_t INxFile::SetEOF(uint32_t size)
{
    return answer(Seek(size, NxSeekOrigin::Start) == kNxGood && ftruncate(m_handle, size) == 0, kNxIoFailure);
}

int32_t INxFile::GetPosition(uint32_t& out) const
{
    const off_t position = IsOpen() ? lseek(m_handle, 0, SEEK_CUR) : -1;
    out = position < 0 ? 0 : uint32_t(position);
    return answer(position >= 0, kNxIoFailure);
}

int32_t INxFile::GetSize(uint32_t& out) const
{
    struct stat status = {};
    const bool good = IsOpen() && fstat(m_handle, &status) == 0;
    out = uint32_t(status.st_size);
    return answer(good, kNxIoFailure);
}
