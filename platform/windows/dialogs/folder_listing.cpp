#include "platform/windows/dialogs/folder_listing.h"

#include "platform/settings/folders.h"
#include "platform/toolbox/file_names.h"
#include "platform/toolbox/text.h"
#include "platform/windows/services.h"

#include <mntent.h>
#include <sys/stat.h>

#include <algorithm>
#include <ctime>
#include <filesystem>

namespace fs = std::filesystem;

namespace
{
fs::path native(const std::wstring& path)
{
    return wide_to_utf8(path);
}

// Without regard to case; numbers by their value, so that "2" comes before "10".
bool comes_before(const std::wstring& a, const std::wstring& b)
{
    const auto digit = [](wchar_t c) { return c >= L'0' && c <= L'9'; };
    size_t i = 0, j = 0;
    while (i < a.size() && j < b.size()) {
        if (digit(a[i]) && digit(b[j])) {
            size_t end_a = i, end_b = j;
            while (end_a < a.size() && digit(a[end_a]))
                ++end_a;
            while (end_b < b.size() && digit(b[end_b]))
                ++end_b;
            while (i + 1 < end_a && a[i] == L'0')
                ++i;
            while (j + 1 < end_b && b[j] == L'0')
                ++j;
            if (end_a - i != end_b - j)
                return end_a - i < end_b - j;
            for (; i < end_a; ++i, ++j)
                if (a[i] != b[j])
                    return a[i] < b[j];
            continue;
        }
        const wchar_t x = lower_case(a[i++]), y = lower_case(b[j++]);
        if (x != y)
            return x < y;
    }
    return a.size() - i < b.size() - j;
}
} // namespace

std::vector<FolderEntry> list_folder(const std::wstring& folder, const std::wstring& patterns)
{
    std::vector<FolderEntry> entries;
    std::error_code error;
    for (fs::directory_iterator at(native(folder), fs::directory_options::skip_permission_denied, error), end;
         !error && at != end; at.increment(error)) {
        FolderEntry entry;
        entry.name = file_name_to_wide(at->path().filename().string());
        struct stat status;
        if (entry.name.starts_with(L'.') || stat(at->path().c_str(), &status) != 0)
            continue;
        entry.folder = S_ISDIR(status.st_mode);
        if (!entry.folder && (!S_ISREG(status.st_mode) || !PathMatchSpecW(entry.name, patterns)))
            continue;
        entry.size = uint64_t(status.st_size);
        entry.changed = status.st_mtime;
        entries.push_back(std::move(entry));
    }
    std::sort(entries.begin(), entries.end(), [](const FolderEntry& a, const FolderEntry& b) {
        return a.folder != b.folder ? a.folder : comes_before(a.name, b.name);
    });
    return entries;
}

std::wstring only_file_named(const std::vector<FolderEntry>& entries, const std::wstring& name)
{
    const FolderEntry* only = nullptr;
    for (const FolderEntry& entry : entries) {
        const std::wstring stem = entry.name.substr(0, entry.name.rfind(L'.'));
        if (entry.folder || !std::ranges::equal(stem, name, {}, lower_case, lower_case))
            continue;
        if (only)
            return name;
        only = &entry;
    }
    return only ? only->name : name;
}

std::vector<std::wstring> removable_disks(const char* mount_table)
{
    std::vector<std::wstring> disks;
    FILE* const table = setmntent(mount_table, "r");
    if (!table)
        return disks;
    while (const mntent* const entry = getmntent(table))
        if (const std::string path = entry->mnt_dir; path.starts_with("/media/") || path.starts_with("/run/media/"))
            disks.push_back(file_name_to_wide(path));
    endmntent(table);
    return disks;
}

bool folder_exists(const std::wstring& path)
{
    std::error_code error;
    return !path.empty() && fs::is_directory(native(path), error);
}

bool file_exists(const std::wstring& path)
{
    std::error_code error;
    return fs::exists(native(path), error);
}

std::wstring with_slash(std::wstring folder)
{
    if (!folder.ends_with(L'/'))
        folder += L'/';
    return folder;
}

std::wstring parent_folder(const std::wstring& folder)
{
    std::wstring path = folder;
    while (path.size() > 1 && path.ends_with(L'/'))
        path.pop_back();
    return path.substr(0, path.rfind(L'/') + 1);
}

std::wstring typed_path(const std::wstring& text, const std::wstring& folder)
{
    std::wstring path = text;
    if (path == L"~" || path.starts_with(L"~/")) {
        path = utf8_to_wide(home_folder()) + path.substr(1);
    } else if (!path.starts_with(L'/')) {
        path = folder + path;
    }
    const bool is_folder = path.ends_with(L'/');
    path = file_name_to_wide(native(path).lexically_normal().string());
    return is_folder ? with_slash(path) : path;
}

std::wstring size_text(uint64_t bytes)
{
    if (bytes == 1)
        return L"1 byte";
    constexpr const wchar_t* units[] = {L"bytes", L"KB", L"MB", L"GB", L"TB"};
    double amount = double(bytes);
    size_t unit = 0;
    while (amount >= 1000 && unit + 1 < std::size(units)) {
        amount /= 1000;
        ++unit;
    }
    wchar_t text[32];
    std::swprintf(text, std::size(text), unit > 0 && amount < 10 ? L"%.1f %ls" : L"%.0f %ls", amount, units[unit]);
    return text;
}

std::wstring time_text(int64_t seconds)
{
    const time_t time = seconds;
    std::tm parts{};
    localtime_r(&time, &parts);
    wchar_t text[64];
    return {text, std::wcsftime(text, std::size(text), L"%e %b %Y, %H:%M", &parts)};
}
