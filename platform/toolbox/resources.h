#pragma once

#include "platform/toolbox/types.h"

#include <string>

struct FSSpec;

// Resource files: numbered, named records of four-character types. Several files are open at a
// time; look-ups start in the current one and go on through those opened before it.
//
// Records of the types named at the start of the session are converted when they are loaded and
// stored: memory always holds native values. Index order is the order in the file.

int16_t InitResources(const std::wstring& path); // opens the program's own file; 0 = failed

enum ResourcePermission : int8_t { kReadResources = 1, kChangeResources = 3 };

// The opened file becomes the current one; -1 = failed.
int16_t OpenResFileW(const std::wstring& path, int8_t permission);
int16_t HOpenResFile(int16_t volume, int32_t folder, ConstPascal name, int8_t permission);
void CreateResFileW(const std::wstring& path);
void FSpCreateResFile(const FSSpec& file, OSType creator, OSType type, int16_t script);
int16_t ResourceFileAlreadyOpenW(const std::wstring& path); // its number, or -1
int16_t FSpResourceFileAlreadyOpen(const FSSpec& file);
void CloseResFile(int16_t file);  // writes what changed
void UpdateResFile(int16_t file); // writes beside the file and renames
void RevertResFile(int16_t file); // to what was written last; the file's handles end
void RenewResFile(int16_t file);  // the same, to what another program wrote; not with changes of one's own
void UseResFile(int16_t file);
int16_t CurResFile();

// 0 when the last call went well.
Err ResError();

enum ResourceError : Err {
    kResourceNotFound = -192,
    kResourceFileNotFound = -193,
    kAddResourceFailed = -194,
    kRemoveResourceFailed = -196,
    kResourceAttributesRefused = -198,
    kResourceMapDamaged = -199
};

Handle GetResource(OSType type, int16_t id);
Handle GetNamedResource(OSType type, ConstPascal name); // names are compared byte by byte

// The current file alone.
Handle Get1Resource(OSType type, int16_t id);
Handle Get1NamedResource(OSType type, ConstPascal name);
Handle Get1IndResource(OSType type, int16_t index_from_1);
int16_t CountResources(OSType type);

// While loading is off, handles come empty until `MacLoadResource`.
void SetResLoad(bool load);
bool ResLoad();
void MacLoadResource(Handle resource);
int32_t GetResourceSizeOnDisk(Handle resource);

enum ResourceAttributes : int16_t { kResourceChanged = 2, kResourceProtected = 8, kResourcePurgeable = 0x20 };

// Both fail on a handle that is no resource; each output may be null.
void GetResInfo(Handle resource, int16_t* id, OSType* type, PascalBuffer name);
void SetResInfo(Handle resource, int16_t id, ConstPascal name); // a null name leaves the name
int16_t GetResAttrs(Handle resource);
void SetResAttrs(Handle resource, int16_t attributes);

void AddResource(Handle handle, OSType type, int16_t id, ConstPascal name);
void ChangedResource(Handle resource);
void WriteResource(Handle resource);
void RemoveResource(Handle resource);  // leaves a plain handle
void ReleaseResource(Handle resource); // drops the data; the next look-up reads the file anew
void DetachResource(Handle resource);  // the handle outlives its file

// The smallest free number from 1024 up.
int16_t UniqueID(OSType type);
int16_t Unique1ID(OSType type);

void GetIndString(PascalBuffer text, int16_t list, int16_t index_from_1); // empty when missing

// What the session wants done to records of the listed types: `convert` changes one in place, to
// native order after it was read (direction 1), to file order before it is written (0). What is
// written is a copy.
struct ResourceConversion {
    const OSType* types = nullptr; // ends with 0
    int32_t (*convert)(int32_t direction, int16_t type_index, int32_t size, void* record) = nullptr;
};

void set_resource_conversion(const ResourceConversion& conversion);
