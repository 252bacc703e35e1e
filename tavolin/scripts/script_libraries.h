#pragma once

#include "tavolin/scripts/script_session.h"

#include <optional>
#include <string>
#include <vector>

// The painter's scripts. One library is open: a ScriptLibrary, or a resource file as older programs kept them.

bool open_last_script_library();                    // start-up step
bool open_script_library(const std::wstring& path); // false, and the present one stays: it cannot be opened
void close_script_library();
const std::wstring& script_library_path();
ScriptStorageKind script_storage_kind(); // of the open library, and so of new scripts

// Names have at most 31 characters.
struct ScriptListItem {
    int32_t id;
    std::string name;
    int32_t size; // bytes
    bool being_written;
    bool automatic; // recorded without being asked for
};
std::vector<ScriptListItem> list_scripts();
std::optional<int32_t> find_script(const std::string& name);

// For reading; null: it is not there. A script that is being written is read up to what was written last.
std::unique_ptr<ScriptSession> open_script(int32_t id);
std::unique_ptr<ScriptSession> open_script_named(const std::string& name);

bool rename_script(int32_t id, const std::string& name);
bool delete_script(int32_t id); // not while it is being written

// Whatever shows scripts looks again.
void refresh_script_selector();

// 64 rows of 64 pixels 0x00RRGGBB. The picture lies in the upper left corner, the rest is white.
inline constexpr int script_thumbnail_side = 64;
using ScriptThumbnail = std::vector<uint32_t>;
std::optional<ScriptThumbnail> read_script_thumbnail(int32_t id);
void write_blank_thumbnail(int32_t id);
void make_script_thumbnail(int32_t id);                         // of the current document
void add_missing_thumbnail(const ScriptSession& played_script); // once it has been played
