#pragma once

#include "nxcore/strings/wide_string.h"
#include "platform/toolbox/files.h"

#include <string>

// Files by their path, and by the toolbox's references and specifications.

bool file_path_exists(const TNxStringUTF8& path);    // also of a folder
bool path_is_read_only(const TNxStringUTF8& path);   // or missing
bool delete_file_at_path(const TNxStringUTF8& path); // false: it was not there, or still is

// Where a document goes that has no folder yet.
TNxStringUTF8 make_new_document_path(const TNxStringUTF8& name);

// A new, empty file that goes when the program ends; empty when there can be none.
TNxStringUTF8 make_temp_file_path();

// The same for a folder, which nobody else can look into; it goes with what it holds then.
TNxStringUTF8 make_temp_folder_path();

// Paths of folders end with "/". Empty when nothing has the reference; a specified file may be missing as long as its
// folder is there.
TNxStringUTF8 fsref_to_path(const FSRef& file);
TNxStringUTF8 fsspec_to_path(const FSSpec& file);
TNxStringUTF8 dir_and_name_to_path(int16_t volume, int32_t folder, ConstPascal name_or_null);

// All 0 when there is no such file.
FSSpec path_to_fsspec(const TNxStringUTF8& path);
