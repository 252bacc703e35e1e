#pragma once

#include "platform/toolbox/types.h"
#include "platform/windows/dialogs.h"
#include "tavolin/base/files/dialog_locations.h"

#include <string>
#include <vector>

// The Open and Save dialogs of the program, for files of certain types. The folder that the user chooses is remembered.

inline constexpr OSType any_file_type = 0x3F3F3F3F; // '????'

struct FileChoice {
    std::vector<OSType> types; // see file_type_table.h; empty: any file
    OSType type = 0;           // chosen from the start, and by the user; 0: the first
    std::wstring title;
    std::wstring name; // without its folder; proposed, and chosen
    std::vector<FileDialogOption> options;
    std::vector<FileDialogCheck> checks;     // their choices by the place in `types`
    std::wstring folder;                     // chosen, or shown when an extra button was pressed; ends with "/"
    std::vector<FileDialogPlace> places;     // besides the usual ones
    std::vector<std::wstring> extra_buttons; // beside the others, at most two
    int extra_pressed = -1;                  // it counts as cancelled
};

// False, and nothing changed, when the user cancels.
bool choose_file_to_open(FileChoice& choice, const FileDialogLocation& location);
bool choose_file_to_save(FileChoice& choice, const FileDialogLocation& location);
