#pragma once

#include "nxcore/memory/counted_object.h"
#include "nxcore/memory/result.h"
#include "nxcore/memory/system_time.h"
#include "nxcore/strings/wide_string.h"

#include <cstdint>
#include <string>

class TNxFileTypeList;

struct TNxCatalogInfo {
    bool isFolder = false;
    bool isLocked = false;    // nobody may write
    bool isInvisible = false; // its name begins with a dot
    TNxSystemTime creationDate;
    TNxSystemTime modificationDate;
    uint64_t dataSize = 0; // 0 for folders
    uint64_t resourceSize = 0;
    uint32_t fileType = 0; // four characters of the extension in lower case, the first in the top byte
    uint32_t fileCreator = 0;
};

enum NxPermission : int32_t { kNxPermRead = 1, kNxPermWrite = 2, kNxPermReadWrite = 3 };
enum class NxSeekOrigin : int32_t { Start = 0, Current = 1, End = 2 };

// A file or folder by its path, whether it exists or not. Setting paths and asking for the cached catalog record never
// touches the disk. Operations answer a code of result.h or, where stated, an errno value. One thread at a time.
class INxFile : public TNxCountedObject
{
public:
    // Releases what `out` holds and stores a new object without a path there.
    static void Create(INxFile** out, uint32_t unused1 = 0, uint32_t unused2 = 0);

    static TNxStringUTF8 GetSeparator();
    static void JustPathFromPathName(TNxStringUTF8& path);              // keeps the last separator; empty without one
    static int32_t GetAppPath(TNxStringUTF8& out, bool unused = false); // the program file itself
    static int32_t GetPreferencesPath(TNxStringUTF8& out, bool unused = false); // not supported

    // Path texts as bytes; the form of the path stays the same.
    static void ConvertPOSIXtoHFS(const TNxStringUTF8& path, TNxString& out);
    static void ConvertHFStoPOSIX(const TNxString& path, TNxStringUTF8& out);

    INxFile();
    ~INxFile() override;

    // The path. A folder's path gets a separator at its end.
    void SetPath(const TNxStringUTF8& path, bool isFolder);
    void SetFullPath(const TNxStringUTF8& path, bool isFolder); // relative paths start at the current folder
    // What MakeRelativePath made, with any system's separators.
    void SetRelativePath(const TNxStringUTF8& relative, const TNxStringUTF8& base, bool isFolder);
    void Assign(const INxFile* other); // path, kind and permission
    void GetPath(TNxStringUTF8& out) const;
    void GetFolderPath(TNxStringUTF8& out) const; // up to the last separator; of a folder, the folder itself
    // Below `base`, which ends with a separator, the rest of the path from that separator on; else the whole path.
    void MakeRelativePath(TNxStringUTF8& out, const TNxStringUTF8& base) const;
    void GetName(TNxStringUTF8& out) const;
    void GetBaseName(TNxStringUTF8& out) const; // without the extension
    void SetBaseName(const TNxStringUTF8& name);
    int32_t GetExtension(TNxStringUTF8& out) const; // without the dot
    int32_t SetExtension(const TNxStringUTF8& extension);
    bool IsSameFile(const INxFile* other) const;

    // The catalog record. The cached one follows the last path, read or folder walk.
    void GetCatalogInfo(TNxCatalogInfo& out) const { out = m_info; }
    int32_t ReadCatalogInfo(TNxCatalogInfo& out);       // errno
    int32_t SetCatalogInfo(const TNxCatalogInfo& info); // the modification date, unless 0, and the lock; errno
    bool IsFolder() const { return m_info.isFolder; }
    bool IsBrowsableFolder() const; // any folder but ".svn"
    bool IsListableFolder() const { return IsBrowsableFolder(); }
    int32_t GetTypeCode(uint32_t& out) const;
    int32_t SetTypeCode(uint32_t code); // changes the extension

    // File types by identifier, from the registered list; without one these fail.
    static void RegisterFileTypes(const TNxFileTypeList* types);
    int32_t GetFileTypeID(uint32_t& out) const;
    int32_t SetFileTypeID(uint32_t id);

    // The object on the disk.
    bool Exists() const;
    int32_t CreateOnDisk();         // refuses what exists already
    int32_t Delete(bool recursive); // never follows links
    int32_t MoveToTrash();
    int32_t Rename(const TNxStringUTF8& newName);              // refuses a name that is taken
    int32_t CopyTo(INxFile* destination, bool unused = false); // replaces a file; errno
    int32_t MoveTo(INxFile* destination);                      // replaces a file; errno
    int32_t CopyTree(INxFile* destination);
    int32_t GetFreeSpace(uint64_t& out) const;

    // Content. Opening needs an existing file. A file that nobody may write is opened for reading, unless writing was
    // asked for with SetPermission.
    int32_t SetPermission(int32_t permission);
    int32_t GetPermission(int32_t& out) const;
    int32_t Open();
    int32_t Close();
    int32_t Flush();
    bool IsOpen() const { return m_handle >= 0; }
    int32_t Read(void* buffer, uint32_t count, uint32_t* read = nullptr); // kNxEnd when fewer bytes came
    int32_t Write(const void* buffer, uint32_t count, uint32_t* written = nullptr);
    int32_t Seek(int64_t offset, NxSeekOrigin origin);
    int32_t SetEOF(uint32_t size);
    int32_t GetPosition(uint32_t& out) const;
    int32_t GetSize(uint32_t& out) const; // of the open file, its low 32 bits
    int32_t GetLength(uint32_t& out) const { return GetSize(out); }

    std::string NativePath() const; // without a separator at its end

private:
    int32_t FillCatalogInfo(); // from the disk

    TNxCatalogInfo m_info;
    int32_t m_permission = kNxPermReadWrite;
    bool m_permission_asked = false;
    TNxStringUTF8 m_path;
    int m_handle = -1;
};

using TNxFile = INxFile;

// A new file object for a path; see INxFile::SetFullPath.
NxRef<INxFile> nx_file(const TNxStringUTF8& path, bool isFolder = false);
