#pragma once

#include "tavolin/scripts/script_items.h"
#include "tavolin/scripts/script_session.h"
#include "tavolin/scripts/stored_script.h"

#include <optional>
#include <span>
#include <string>
#include <vector>

// The painter's scripts. One library is open: a ScriptLibrary, or a resource file as older programs kept them.

bool open_last_script_library();                         // start-up step
bool open_script_library(const std::wstring& path);      // false, and the present one stays: it cannot be opened
ScriptPlace open_script_place(const std::wstring& path); // beside it; not open: it holds no scripts
void close_script_library();
std::wstring script_library_path();
ScriptStorageKind script_storage_kind(); // of the open library, and so of new scripts

struct ScriptListItem {
    StoredScript script;
    std::string name; // at most 31 characters; empty for a recording that never got one
    int32_t size;     // bytes
    uint32_t time;    // of its beginning, as GetDateTime tells it; 0: not known
    bool being_written;
    bool automatic; // recorded without being asked for
};
std::string script_time_text(uint32_t time); // date and time as the painter reads them
std::string shown_script_name(const ScriptListItem& script);
std::vector<ScriptListItem> list_scripts(const ScriptPlace& place = current_script_place());
std::optional<StoredScript> find_script(const std::string& name, const ScriptPlace& place = current_script_place());

// For reading; null: it is not there. A script that is being written is read as far as it goes now.
std::unique_ptr<ScriptSession> open_script(const StoredScript& script);
std::unique_ptr<ScriptSession> open_script_named(const std::string& name);

bool rename_script(const StoredScript& script, const std::string& name);
bool delete_script(const StoredScript& script); // not while it is being written
bool script_can_be_changed(const StoredScript& script);

// Another content; in a resource file the script may get another number. Nothing: it cannot be written, and stays.
std::optional<StoredScript> rewrite_script(const StoredScript& script, std::span<const uint8_t> bytes);

// All of it, as new scripts are; nothing when it cannot be read.
std::optional<ScriptBytes> read_whole_script(const StoredScript& script);
// Under this name once it is whole; nothing: there is no room.
std::optional<StoredScript> add_script(const ScriptPlace& place, const std::string& name,
                                       std::span<const uint8_t> bytes);

// Without what the program records by itself, which tells all that the painter did lately. False: not all fit in.
bool copy_painters_scripts(const ScriptPlace& from, const ScriptPlace& to);

// Whatever shows scripts looks again.
void refresh_script_selector();

// 64 rows of 64 pixels 0x00RRGGBB. The picture lies in the upper left corner, the rest is white.
inline constexpr int script_thumbnail_side = 64;
using ScriptThumbnail = std::vector<uint32_t>;
std::optional<ScriptThumbnail> read_script_thumbnail(const StoredScript& script);
void write_script_thumbnail(const StoredScript& script, const ScriptThumbnail& pixels);
void write_blank_thumbnail(const StoredScript& script);
void make_script_thumbnail(const StoredScript& script);         // of the current document
void add_missing_thumbnail(const ScriptSession& played_script); // once it has been played
