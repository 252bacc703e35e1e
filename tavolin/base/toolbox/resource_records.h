#pragma once

#include "platform/toolbox/types.h"

#include <optional>
#include <span>
#include <string>
#include <vector>

// Single records of resource files. The current resource file is the same afterwards, whatever happens.

// Makes a file the current one for as long as it lives.
class ResFileScope
{
public:
    explicit ResFileScope(int16_t file);
    ~ResFileScope();
    ResFileScope(const ResFileScope&) = delete;
    ResFileScope& operator=(const ResFileScope&) = delete;

private:
    const int16_t m_before;
};

// The number of the file, which may be open already; -1: it cannot be opened.
int16_t open_res_file_once(const std::wstring& path, bool writable);

// To be changed, or only read where that is not allowed. -1: it cannot be opened.
int16_t open_res_file_for_change(const std::wstring& path);

// The same file, or -1, with all that other programs have written there meanwhile: it would be gone with a change of
// one's own. Its handles end.
int16_t renewed_res_file(int16_t file);

// Nothing when the file is -1, has no such record, or it is shorter than `least_size`.
std::optional<std::vector<uint8_t>> read_resource_bytes(int16_t file, OSType type, int16_t id, size_t least_size = 0);

// Takes the handle, whatever the answer is. False: it could not be written, or a record of that number exists and is
// not to be replaced. A negative number takes the next free one.
bool write_resource_handle(int16_t file, Handle record, OSType type, int16_t& id, const std::string& name,
                           bool replace);
bool write_resource_bytes(int16_t file, std::span<const uint8_t> record, OSType type, int16_t& id,
                          const std::string& name, bool replace);

// The same in memory alone, for changes that reach the disk together.
bool put_resource_handle(int16_t file, Handle record, OSType type, int16_t& id, const std::string& name, bool replace);
bool put_resource_bytes(int16_t file, std::span<const uint8_t> record, OSType type, int16_t& id,
                        const std::string& name, bool replace);

// Takes a record out of its file and frees it; null: nothing.
void delete_resource(Handle record);

// All that changed in the file goes to the disk. False: nothing of it does, and the file is as it was before, also in
// memory, where its handles have ended.
bool save_resource_file(int16_t file);

int16_t count_resources_in(int16_t file, OSType type);
