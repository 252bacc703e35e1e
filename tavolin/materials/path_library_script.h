#pragma once

#include "nxcore/geometry/rect.h"

#include <cstdint>
#include <string>
#include <vector>

struct frisket_list;

// What scripts tell about the library of selections, and what they need of it.

void record_place_path(const std::string& name, TNxPoint offset);
void record_path_body(const std::string& name);
void record_path_library_change(); // its file's name

int16_t path_library_file(); // -1: none is open
std::string path_library_name();
bool use_path_library(const std::string& name); // a file beside the open one, until the program ends

// The words of a path as the library keeps them; empty when it has none of that name.
std::vector<uint32_t> library_path_record(const std::string& name);
bool read_library_path(const std::vector<uint32_t>& record, const std::string& name, frisket_list& paths);
bool add_library_path(const std::string& name,
                      const std::vector<uint32_t>& record); // in place of one of that name; false after a message
void library_path_renamed(const std::string& before, const std::string& now); // empty: it was deleted
bool path_library_changed(); // its file, by others. False, after a message: it could not be written
