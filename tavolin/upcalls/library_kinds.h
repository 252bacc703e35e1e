#pragma once

#include "platform/toolbox/types.h"

#include <memory>
#include <optional>
#include <span>
#include <string>

class NativeBitmap;

// The libraries of art materials: each kind is a file of its own.
enum class LibraryKind : int16_t {
    Papers = 1,
    Selections = 2,
    Looks = 3,
    Scripts = 4,
    Portfolio = 5,
    Gradients = 6,
    Weaves = 7,
    Lighting = 8,
    Patterns = 9,
    Nozzles = 10,
    BrushLibrary = 11, // only named
    BrushVariant = 12,
};

enum class LibraryStorage {
    Resources,  // each item is a named record
    Attributes, // AttrLibrary
    Scripts,    // ScriptLibrary
};

struct LibraryKindRow {
    LibraryKind kind;
    const wchar_t* name;      // one of its items, in sentences
    const wchar_t* extension; // of new libraries
    OSType type;              // of new libraries
    OSType older_type;        // opened as well; 0: none
    LibraryStorage storage;
    OSType item; // the type of the records that are its items; 0: none
};
const LibraryKindRow& library_kind(LibraryKind kind);

// Asks for a library to open, or for the place of a new, empty one, which is made. Nothing when the painter cancels,
// or after a message.
std::optional<std::wstring> open_library_dialog(LibraryKind kind);
std::optional<std::wstring> create_library_file(LibraryKind kind);

// A script names an item that its library does not have. True: the script goes on without it.
bool confirm_missing_library_item(LibraryKind kind, const std::string& name);

// A white square below the lights of a record; null when that is damaged.
std::shared_ptr<const NativeBitmap> lighting_picture(std::span<const uint8_t> record, int16_t side);
