#pragma once

#include "platform/toolbox/types.h"

#include <string>

struct WindowRecord;

// Files and folders as the toolbox names them. Volume and folder numbers stand for paths of one
// table that lasts as long as the program; the root of a volume is folder 2. Paths come without a
// final "/" and are taken with one.

struct FSRef {
    char path[2048]; // UTF-8, ends with 0
};

#pragma pack(push, 2)
struct FSSpec {
    int16_t vRefNum;
    int32_t parID;
    uint8_t name[256]; // empty: the folder itself
};
#pragma pack(pop)
static_assert(sizeof(FSSpec) == 262);

enum FileError : Err {
    kFileIOFailed = -36,
    kVolumeNotFound = -35,
    kTooManyFilesOpen = -42,
    kFileNotFound = -43,
    kFileBusy = -47,
    kFileExists = -48,
    kBadFileName = -37,
    kBadFileNumber = -51,
    kFileAccessRefused = -54,
    kFolderNotFound = -120
};

Err FSPathMakeRef(const std::wstring& path, FSRef* file, bool* folder);
Err FSRefMakePath(const FSRef& file, std::wstring* path);
Err FSpMakeFSRef(const FSSpec& spec, FSRef* file);
Err PBMakeFSRefSync(int16_t volume, int32_t folder, ConstPascal name_or_null, FSRef* file);

// Which parts of `CatalogInfo` are wanted; 0 only asks whether the file exists.
enum CatalogPart : uint32_t { kCatalogFlags = 2, kCatalogVolume = 4, kCatalogNode = 0x10 };
enum CatalogFlag : uint16_t { kCatalogIsFolder = 0x10 };

struct CatalogInfo {
    uint16_t flags;
    int16_t volume;
    int32_t node;
};

// The outputs may be null.
Err FSGetCatalogInfo(const FSRef& file, uint32_t which, CatalogInfo* info, std::wstring* name, FSSpec* spec,
                     FSRef* parent);

// -43 for a file that does not exist yet; the record is filled all the same.
Err FSMakeFSSpec(int16_t volume, int32_t folder, ConstPascal name, FSSpec* spec);

Err FSDeleteObject(const FSRef& file);
Err HDelete(int16_t volume, int32_t folder, ConstPascal name);

// 'docs' documents, 'pdoc' pictures, 'temp' temporary files.
Err FSFindFolder(int16_t domain, OSType kind, bool create, FSRef* folder);
Err FindFolder(int16_t domain, OSType kind, bool create, int16_t* volume, int32_t* folder);

Err PBHOpenSync(int16_t volume, int32_t folder, ConstPascal name, int8_t permission, int16_t* file);
Err PBCloseSync(int16_t file);

// The type comes from the extension table that `Qmw_Set_MacWin` was given.
Err PBHGetFInfoSync(int16_t volume, int32_t folder, ConstPascal name, OSType* type, OSType* creator);
Err PBHGetVInfoSync(int16_t volume, PascalBuffer name);

// The folder that volume 0 and folder 0 stand for.
Err HGetVol(PascalBuffer name, int16_t* volume, int32_t* folder);
Err SetVol(ConstPascal name, int16_t volume);
Err PBSetVolSync(ConstPascal name, int16_t volume);
Err GetWDInfo(int16_t volume, int16_t* real_volume, int32_t* folder, OSType* creator);
Err PBGetWDInfoSync(int16_t volume, int16_t* real_volume, int32_t* folder);

// They lead to the program's own file.
void* CFBundleGetMainBundle();
void* CFBundleCopyBundleURL(void* bundle);
void* CFBundleCopyExecutableURL(void* bundle);
bool CFURLGetFSRef(void* url, FSRef* file);

struct SFReply {
    bool good;
    OSType fType;
    int16_t vRefNum;
    uint8_t fName[256];
};

constexpr int16_t kNewFileButton = 1027;

// Told when the "New" button ends a dialog; only dialogs with a hook have one.
using SFHook = int16_t (*)(int16_t item, WindowRecord* dialog);

bool SFPutFile(Point where, ConstPascal prompt, ConstPascal name, SFHook hook, SFReply* reply);
bool SFPPutFile(Point where, ConstPascal prompt, ConstPascal name, SFHook hook, SFReply* reply, int16_t dialog);
bool SFPGetFile(Point where, ConstPascal prompt, int16_t type_count, const OSType* types, SFHook hook, SFReply* reply,
                int16_t dialog);

// Where these dialogs start, and where the last one ended.
void GetSFFolder(int16_t* volume, int32_t* folder);
void SetSFFolder(int16_t volume, int32_t folder);

// A volume and folder number for a path, and back; the path may be missing on disk.
void number_folder(const std::wstring& path, int16_t* volume, int32_t* folder);
std::wstring numbered_path(int16_t volume, int32_t folder, ConstPascal name_or_null);
