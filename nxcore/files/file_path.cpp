// What a file object knows about its path without asking the disk.

#include "nxcore/files/file.h"
#include "nxcore/files/file_type.h"
#include "nxcore/strings/letter_case.h"

#include <algorithm>
#include <unistd.h>

namespace
{

constexpr wchar_t kSeparator = L'/';

const TNxFileTypeList* registered_types = nullptr;

std::wstring without_last_separator(std::wstring path)
{
    if (path.size() > 1 && path.ends_with(kSeparator))
        path.pop_back();
    return path;
}

size_t name_start(std::wstring_view path)
{
    return path.rfind(kSeparator) + 1;
}

// Where the extension's dot is, or the path's end.
size_t extension_start(std::wstring_view path)
{
    const size_t dot = path.rfind(L'.');
    return dot == path.npos || dot < name_start(path) ? path.size() : dot;
}

uint32_t type_code(std::wstring_view path)
{
    const size_t dot = extension_start(path);
    if (dot == path.size() || dot == name_start(path))
        return 0;
    uint32_t code = 0;
    for (size_t i = 1; i <= 4; i++)
        code = code << 8 | (dot + i < path.size() ? uint8_t(lower_letter(path[dot + i])) : 0);
    return code;
}

} // namespace

TNxStringUTF8 INxFile::GetSeparator()
{
    return std::wstring(1, kSeparator);
}

void INxFile::JustPathFromPathName(TNxStringUTF8& path)
{
    path.SetLength(uint32_t(name_start(path.GetWide())));
}

void INxFile::ConvertPOSIXtoHFS(const TNxStringUTF8& path, TNxString& out)
{
    path.ToTNxString(out);
}

void INxFile::ConvertHFStoPOSIX(const TNxString& path, TNxStringUTF8& out)
{
    out.FromTNxString(path);
}

void INxFile::SetPath(const TNxStringUTF8& path, bool isFolder)
{
    m_path = path;
    if (isFolder && !m_path.GetWide()[0])
        m_path = L"./";
    else if (isFolder && m_path.GetChar(m_path.Length() - 1) != kSeparator)
        m_path += kSeparator;
    m_info.isFolder = isFolder;
    m_info.fileType = isFolder ? 0 : type_code(m_path.GetWide());
}

void INxFile::SetFullPath(const TNxStringUTF8& path, bool isFolder)
{
    if (path.GetChar(0) == kSeparator)
        return SetPath(path, isFolder);
    char* current = get_current_dir_name();
    TNxStringUTF8 full(current);
    std::free(current);
    if (full.GetChar(full.Length() - 1) != kSeparator)
        full += kSeparator;
    SetPath(full + path, isFolder);
}

void INxFile::SetRelativePath(const TNxStringUTF8& relative, const TNxStringUTF8& base, bool isFolder)
{
    TNxStringUTF8 path = relative;
    path.Replace(L'\\', kSeparator, 0);
    if (path.GetChar(0) != kSeparator || base.Length() == 0)
        return SetFullPath(path, isFolder);

    // A whole path begins with a separator too.
    SetFullPath(base.SubString(0, base.Length() - 1) + path, isFolder);
    if (!Exists() && access(path.GetUTF8(), F_OK) == 0)
        SetFullPath(path, isFolder);
}

void INxFile::Assign(const INxFile* other)
{
    SetFullPath(other->m_path, other->m_info.isFolder);
    m_permission = other->m_permission;
    m_permission_asked = other->m_permission_asked;
}

void INxFile::GetPath(TNxStringUTF8& out) const
{
    out = m_path;
}

void INxFile::GetFolderPath(TNxStringUTF8& out) const
{
    out = m_path;
    JustPathFromPathName(out);
}

void INxFile::MakeRelativePath(TNxStringUTF8& out, const TNxStringUTF8& base) const
{
    out = m_path;
    if (base.Length() > 0 && upper_case(m_path.GetWide()).starts_with(upper_case(base.GetWide())))
        out.EraseStr(0, base.Length() - 1);
}

void INxFile::GetName(TNxStringUTF8& out) const
{
    const std::wstring path = m_info.isFolder ? without_last_separator(m_path) : std::wstring(m_path);
    out = path.substr(name_start(path));
}

void INxFile::GetBaseName(TNxStringUTF8& out) const
{
    GetName(out);
    out.RemoveExtension();
}

void INxFile::SetBaseName(const TNxStringUTF8& name)
{
    const std::wstring path = m_path;
    m_path = path.substr(0, name_start(path)) + name.GetWide() + path.substr(extension_start(path));
}

int32_t INxFile::GetExtension(TNxStringUTF8& out) const
{
    const std::wstring path = m_path;
    out = path.substr(std::min(extension_start(path) + 1, path.size()));
    return kNxGood;
}

int32_t INxFile::SetExtension(const TNxStringUTF8& extension)
{
    m_path.SetLength(uint32_t(extension_start(m_path.GetWide())));
    m_path += L'.';
    m_path += extension;
    return kNxGood;
}

bool INxFile::IsSameFile(const INxFile* other) const
{
    return m_path == other->m_path;
}

bool INxFile::IsBrowsableFolder() const
{
    TNxStringUTF8 name;
    GetName(name);
    return m_info.isFolder && name != L".svn";
}

int32_t INxFile::GetTypeCode(uint32_t& out) const
{
    out = type_code(m_path.GetWide());
    return kNxGood;
}

int32_t INxFile::SetTypeCode(uint32_t code)
{
    TNxString15 extension;
    extension.FromOSType(code, false);
    return SetExtension(extension);
}

void INxFile::RegisterFileTypes(const TNxFileTypeList* types)
{
    registered_types = types;
}

int32_t INxFile::GetFileTypeID(uint32_t& out) const
{
    const TNxFileType* type = registered_types ? registered_types->FindNxFileType(*this) : nullptr;
    if (!type)
        return kNxIoFailure;
    out = type->GetID();
    return kNxGood;
}

int32_t INxFile::SetFileTypeID(uint32_t id)
{
    const TNxFileType* type = registered_types ? registered_types->FindByID(id) : nullptr;
    if (!type || type->GetPlatformTypes().empty())
        return kNxIoFailure;
    uint32_t code = 0;
    GetTypeCode(code);
    return type->HasPlatformType(code) ? int32_t(kNxGood) : SetTypeCode(type->GetPlatformTypes()[0]);
}
