#pragma once

#include <cstdint>

#include "tavolin/upcalls/scripted_work.h"
#include <memory>
#include <string>
#include <vector>

class NativeBitmap;

// A look is a way to paint that the painter keeps: the brush with what was changed on it, the paper, the colours and
// the other materials, as a short script, and a picture of what was painted with it. Looks lie in one resource file.

// See README.md for the ways to open a library.
bool open_last_look_library();
bool run_open_look_library();
bool open_look_library(const std::wstring& path);
void open_default_look_library();

std::vector<std::string> look_names();
void look_library_changed();
void look_renamed(const std::string& before, const std::string& now); // empty: it was deleted
int look_library_changes(); // counted: a look may be another one under its name
std::unique_ptr<NativeBitmap> look_picture(const std::string& name);                  // null: it has none
std::unique_ptr<NativeBitmap> look_picture(int16_t library, const std::string& name); // of any resource file

const std::string& current_look();        // empty: none
bool apply_look(const std::string& name); // false: the library does not have it

// --- Commands. A look is saved with what is selected as its picture, which has to be a rectangle.
void save_look_command();
void import_look_command(); // from a text file
void export_look_command(); // the current look, like the next
void edit_look_command();   // as text, in another program
