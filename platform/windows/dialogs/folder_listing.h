#pragma once

#include <cstdint>
#include <string>
#include <vector>

// What a folder holds, as the file dialog shows it. Folder paths end with "/".

struct FolderEntry {
    std::wstring name;
    bool folder = false;
    uint64_t size = 0;
    int64_t changed = 0; // seconds since 1970
};

// Folders first, then the files that match a pattern, each by name. Hidden ones are left out.
std::vector<FolderEntry> list_folder(const std::wstring& folder, const std::wstring& patterns);

// The one file that has this name but for its extension; `name` itself when there are none or several.
std::wstring only_file_named(const std::vector<FolderEntry>& entries, const std::wstring& name);

// Where sticks, cards and other disks are to be found, by a table of what is mounted.
std::vector<std::wstring> removable_disks(const char* mount_table = "/proc/self/mounts");

bool folder_exists(const std::wstring& path);
bool file_exists(const std::wstring& path);
std::wstring parent_folder(const std::wstring& folder); // "/" is its own
std::wstring with_slash(std::wstring folder);

// A path as a person types it: "~" is the home folder, anything else counts from `folder`.
std::wstring typed_path(const std::wstring& text, const std::wstring& folder);

std::wstring size_text(uint64_t bytes);
std::wstring time_text(int64_t seconds); // local time, the day first
