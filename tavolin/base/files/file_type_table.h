#pragma once

#include "nxcore/strings/wide_string.h"
#include "platform/toolbox/types.h"
#include "tavolin/base/files/file_types.h"

#include <span>
#include <vector>

// The types of all files that the program knows, by the ends of their names. Letter case makes no difference.
struct FileTypeEntry {
    OSType code;
    const wchar_t* extension; // that new files get
    const wchar_t* second;    // also understood; may be empty
};
std::span<const FileTypeEntry> file_type_table();
inline constexpr OSType sketchbook_type = 0x534B5450; // 'SKTP'

// The type that a file's name or path tells; 0 when it tells none that is known.
OSType type_of_file_name(const TNxStringUTF8& name);

// A type that the table knows stays. False, and nothing changed, when the name tells none.
bool set_type_from_extension(const TNxStringUTF8& name, OSType& type);

// Only documents have a number; see file_types.h.
file_type_id file_format_from_ostype(OSType type);
OSType ostype_of_file_format(file_type_id format);      // 0: none
const char* file_format_extension(file_type_id format); // ".rif"; empty: none

// Documents that this edition reads and writes, in the order in which dialogs offer them.
struct EnabledFileType {
    OSType code;
    file_type_id id;
};
std::vector<EnabledFileType> enabled_file_types();
bool file_type_enabled(file_type_id format);
