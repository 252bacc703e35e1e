#pragma once

#include "tavolin/scripts/rect_mapping.h"

#include <memory>
#include <string>
#include <vector>

class NativeBitmap;
struct canvas;
struct frisket_list;

// The library of selections: named paths in one resource file. Names are at most 31 characters long.

// See README.md for the ways to open a library.
bool open_last_path_library();
bool open_path_library_command();
bool open_path_library(const std::wstring& path);

std::vector<std::string> library_path_names();                        // in the order of the library
bool load_library_path(const std::string& name, frisket_list& paths); // as picked paths; false: missing or damaged

// The path becomes the selection, moved by 16.16 pixels: one undo step, recorded in scripts. False: the library does
// not have it, or it is damaged. Scripts that are played in another size say how it grows.
bool place_library_path(canvas* document, const std::string& name, TNxPoint offset, const RectMapping& mapping = {});
void choose_library_path(const std::string& name); // in the middle of what the current document's window shows
const std::string& last_library_path();

// Keeps the selection of the current document under a name that the painter gives.
void save_paths_to_library();
void collect_paths_to_keep(const canvas& document, frisket_list& paths); // the picked ones, or the selection's outline

// 30 by 30 pixels 0x00RRGGBB, the inside black on white; smooth edges if asked.
inline constexpr int path_icon_side = 30;
std::vector<uint32_t> draw_path_icon(const frisket_list& paths, bool smooth);
std::shared_ptr<const NativeBitmap> path_picture(const frisket_list& paths);
